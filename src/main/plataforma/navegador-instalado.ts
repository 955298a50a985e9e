import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { sistema } from './aplicativo'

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

/** O navegador da família do Chromium que o computador já tem. */
export function acharNavegador(): string | undefined {
  return lugaresDoNavegador().find((caminho) => existsSync(caminho))
}

function lugaresDoNavegador(): string[] {
  if (sistema === 'windows') return emCada(pastasDeProgramas(), NO_WINDOWS)
  if (sistema === 'mac')
    return emCada(['/Applications', join(process.env.HOME ?? '', 'Applications')], NO_MAC)
  return emCada((process.env.PATH ?? '').split(delimiter), NO_LINUX)
}

function pastasDeProgramas(): string[] {
  const pastas = [process.env['ProgramFiles(x86)'], process.env.ProgramFiles, process.env.LOCALAPPDATA]
  return pastas.filter((pasta) => pasta !== undefined)
}

// O programa preferido ganha em qualquer pasta, antes de se olhar o seguinte.
function emCada(pastas: string[], programas: string[]): string[] {
  return programas.flatMap((programa) => pastas.filter(Boolean).map((pasta) => join(pasta, programa)))
}
