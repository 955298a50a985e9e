import { existsSync, realpathSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { sistema } from '#main/plataforma/aplicativo'
import { acharPrograma } from '#main/plataforma/programas'

const NO_WINDOWS = ['Microsoft/Edge/Application/msedge.exe', 'Google/Chrome/Application/chrome.exe']
const NO_MAC = [
  'Google Chrome.app/Contents/MacOS/Google Chrome',
  'Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  'Chromium.app/Contents/MacOS/Chromium',
]
const NO_LINUX = [
  'google-chrome-stable',
  'google-chrome',
  'chromium',
  'chromium-browser',
  'microsoft-edge-stable',
]

/** Os navegadores da família do Chromium que o computador já tem, do preferido ao último recurso. */
export function navegadoresInstalados(): string[] {
  const achados = lugaresDoNavegador().filter((caminho) => existsSync(caminho))
  // Dois nomes do mesmo programa falhariam do mesmo jeito, cada um no seu prazo.
  const reais = achados.map((caminho) => realpathSync(caminho))
  return achados.filter((_, i) => reais.indexOf(reais[i] as string) === i)
}

export const acharNavegador = (): string | undefined => navegadoresInstalados()[0]

function lugaresDoNavegador(): string[] {
  if (sistema === 'windows') return emCada(pastasDeProgramas(), NO_WINDOWS)
  if (sistema === 'mac') return emCada(['/Applications', join(homedir(), 'Applications')], NO_MAC)
  return NO_LINUX.flatMap((nome) => acharPrograma(nome) ?? [])
}

function pastasDeProgramas(): string[] {
  const pastas = [process.env['ProgramFiles(x86)'], process.env.ProgramFiles, process.env.LOCALAPPDATA]
  return pastas.flatMap((pasta) => pasta || [])
}

// O programa preferido ganha em qualquer pasta, antes de se olhar o seguinte.
function emCada(pastas: string[], programas: string[]): string[] {
  return programas.flatMap((programa) => pastas.map((pasta) => join(pasta, programa)))
}
