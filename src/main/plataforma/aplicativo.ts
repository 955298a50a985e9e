import { execFile, execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import pacote from '../../../package.json' with { type: 'json' }
import { programaDoWindows } from './programas'

// Só o empacotamento define esta marca: uma variável de ambiente não pode trocar o endereço do serviço.
declare const __EMPACOTADO__: boolean | undefined

export type Sistema = 'windows' | 'mac' | 'linux'

export const sistema: Sistema =
  process.platform === 'win32' ? 'windows' : process.platform === 'darwin' ? 'mac' : 'linux'
export const appEmpacotado = typeof __EMPACOTADO__ !== 'undefined' && __EMPACOTADO__
export const versao: string = pacote.version

const NOME_DA_PASTA = 'Talvim'
/** O primeiro PowerShell do dia leva segundos. */
const ESCONDIDO = { encoding: 'utf8', timeout: 10_000, windowsHide: true } as const

const SHELL_FOLDERS = 'HKCU:\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders'

// O gestor, ou o OneDrive, pode ter levado cada uma para outro lugar. Sem `DoNotVerify`, o Windows iria até lá
// conferir se ela existe: com o servidor desligado, a resposta demoraria e viria vazia.
const PASTAS_DO_GESTOR = {
  documentos: {
    noWindows: "[Environment]::GetFolderPath('MyDocuments', 'DoNotVerify')",
    noLinux: 'XDG_DOCUMENTS_DIR',
    deCostume: 'Documents',
  },
  areaDeTrabalho: {
    noWindows: "[Environment]::GetFolderPath('Desktop', 'DoNotVerify')",
    noLinux: 'XDG_DESKTOP_DIR',
    deCostume: 'Desktop',
  },
  downloads: {
    // A única das três que o .NET não conhece.
    noWindows: `(Get-ItemProperty '${SHELL_FOLDERS}').'{374DE290-123F-4565-9164-39C4925E467B}'`,
    noLinux: 'XDG_DOWNLOAD_DIR',
    deCostume: 'Downloads',
  },
}

type PastasDoGestor = Record<keyof typeof PASTAS_DO_GESTOR, string>

export function pastaDeDados(): string {
  if (sistema === 'windows')
    return join(process.env.APPDATA || join(homedir(), 'AppData/Roaming'), NOME_DA_PASTA)
  if (sistema === 'mac') return join(homedir(), 'Library/Application Support', NOME_DA_PASTA)
  return join(pastaDeConfiguracaoDoLinux(), NOME_DA_PASTA)
}

let pastas: PastasDoGestor | undefined
let noRegistro = ''

/**
 * Na abertura, enquanto a janela nasce, para que ninguém espere pelo Windows depois; e de novo com o aplicativo
 * aberto, porque o OneDrive leva Documentos e a devolve. Só com o registro mudado a pergunta custa um PowerShell.
 */
export async function procurarPastasDoGestor(): Promise<void> {
  if (sistema !== 'windows') return
  const registro = await respostaDe(programaDoWindows('reg'), ['query', SHELL_FOLDERS.replace(':', '')])
  if (pastas && registro === noRegistro) return
  const achadas = pastasNaResposta(await respostaDe(...perguntaAoWindows()))
  // Sem Documentos, pergunta-se de novo no primeiro uso: com outra pasta, o que já foi entregue pareceria perdido.
  if (!achadas[0]) return
  pastas = comAsDeCostume(achadas)
  noRegistro = registro
}

const respostaDe = (programa: string, argumentos: readonly string[]): Promise<string> =>
  promisify(execFile)(programa, argumentos, ESCONDIDO).then(
    ({ stdout }) => stdout,
    () => '',
  )

/** Sem a resposta de `procurarPastasDoGestor`, o aplicativo inteiro para à espera do Windows. */
export function pastasDoGestor(): PastasDoGestor {
  pastas ??= comAsDeCostume(pastasDoSistema())
  return pastas
}

export const pastaDeDocumentos = (): string => pastasDoGestor().documentos

function comAsDeCostume(achadas: (string | undefined)[]): PastasDoGestor {
  const lugares = Object.entries(PASTAS_DO_GESTOR).map(([nome, { deCostume }], i) => [
    nome,
    achadas[i] || join(homedir(), deCostume),
  ])
  return Object.fromEntries(lugares) as PastasDoGestor
}

function pastasDoSistema(): (string | undefined)[] {
  try {
    if (sistema === 'windows') return pastasNaResposta(execFileSync(...perguntaAoWindows(), ESCONDIDO))
    if (sistema === 'linux') return pastasDoLinux()
  } catch {
    // Sem a configuração do sistema valem as pastas de costume.
  }
  return []
}

function perguntaAoWindows() {
  const caminhos = Object.values(PASTAS_DO_GESTOR).map(({ noWindows }) => `(${noWindows})`)
  // Em base64: o console do Windows não escreve em UTF-8, e "João" viraria outra pasta.
  const pergunta = `[Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes((${caminhos.join(', ')}) -join '|'))`
  return [programaDoWindows('powershell'), ['-NoProfile', '-NonInteractive', '-Command', pergunta]] as const
}

const pastasNaResposta = (resposta: string): string[] =>
  Buffer.from(resposta, 'base64').toString('utf8').split('|')

function pastasDoLinux(): (string | undefined)[] {
  const texto = readFileSync(join(pastaDeConfiguracaoDoLinux(), 'user-dirs.dirs'), 'utf8')
  return Object.values(PASTAS_DO_GESTOR).map(({ noLinux }) =>
    new RegExp(`^${noLinux}="(.+)"$`, 'm').exec(texto)?.[1]?.replace(/^\$HOME/, homedir()),
  )
}

function pastaDeConfiguracaoDoLinux(): string {
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
}
