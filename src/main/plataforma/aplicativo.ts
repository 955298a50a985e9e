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
const PRAZO_DOS_DOCUMENTOS = 10_000

export function pastaDeDados(): string {
  if (sistema === 'windows')
    return join(process.env.APPDATA || join(homedir(), 'AppData/Roaming'), NOME_DA_PASTA)
  if (sistema === 'mac') return join(homedir(), 'Library/Application Support', NOME_DA_PASTA)
  return join(pastaDeConfiguracaoDoLinux(), NOME_DA_PASTA)
}

let documentos: string | undefined

/** Na abertura, enquanto a janela nasce: no Windows a resposta custa um processo, e depois ninguém espera por ele. */
export async function procurarDocumentos(): Promise<void> {
  if (sistema !== 'windows') return
  const { stdout } = await promisify(execFile)(...perguntaAoWindows()).catch(() => ({ stdout: '' }))
  // Sem resposta, pergunta-se de novo no primeiro uso: com outra pasta, o que já foi entregue pareceria perdido.
  documentos ??= documentosNaResposta(stdout)
}

/** Sem a resposta de `procurarDocumentos`, o aplicativo inteiro para à espera do Windows. */
export function pastaDeDocumentos(): string {
  documentos ??= documentosDoSistema() ?? join(homedir(), 'Documents')
  return documentos
}

function documentosDoSistema(): string | undefined {
  try {
    if (sistema === 'windows') return documentosNaResposta(execFileSync(...perguntaAoWindows()))
    if (sistema === 'linux') return documentosDoLinux()
  } catch {
    // Sem a configuração do sistema vale a pasta de costume.
  }
  return undefined
}

// O gestor pode ter levado Documentos para outro disco ou para a nuvem.
function perguntaAoWindows() {
  // Em base64: o console do Windows não escreve em UTF-8, e "João" viraria outra pasta.
  const caminho = "[Environment]::GetFolderPath('MyDocuments')"
  const pergunta = `[Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes(${caminho}))`
  return [
    programaDoWindows('powershell'),
    ['-NoProfile', '-NonInteractive', '-Command', pergunta],
    { encoding: 'utf8', timeout: PRAZO_DOS_DOCUMENTOS, windowsHide: true },
  ] as const
}

const documentosNaResposta = (resposta: string): string | undefined =>
  Buffer.from(resposta, 'base64').toString('utf8') || undefined

function documentosDoLinux(): string | undefined {
  const texto = readFileSync(join(pastaDeConfiguracaoDoLinux(), 'user-dirs.dirs'), 'utf8')
  const caminho = /^XDG_DOCUMENTS_DIR="(.+)"$/m.exec(texto)?.[1]
  return caminho?.replace(/^\$HOME/, homedir())
}

function pastaDeConfiguracaoDoLinux(): string {
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
}
