import { createRequire } from 'node:module'
import { join } from 'node:path'
import { pastaDeDados, sistema } from '#main/plataforma/aplicativo'
import { programaDoWindows } from '#main/plataforma/programas'
import { gravarCygpath, VARIAVEL_DO_EXECUTAVEL } from './cygpath'

type Ambiente = Record<string, string | undefined>

let cliPathCache: string | null | undefined

/** Procurado uma vez: o que faltou nesta abertura do aplicativo falta até a próxima. */
export function resolveCliPath(): string | null {
  if (cliPathCache === undefined) cliPathCache = procurarPrograma()
  return cliPathCache
}

export function garantirCygpath(): void {
  if (sistema !== 'windows') return
  try {
    gravarCygpath(pastaBin())
  } catch (erro) {
    console.error('[runtime] não consegui preparar o cygpath:', erro)
  }
}

export const ambienteDoInterpretador = (): Ambiente =>
  sistema === 'windows' ? bashParaOCliJs(process.env) : {}

/** Sem o Git para Windows, o agente usa o interpretador de comandos do sistema. */
export function bashParaOCliJs(ambiente: Ambiente): Ambiente {
  if (ambiente.CLAUDE_CODE_GIT_BASH_PATH?.trim()) return {}
  return {
    CLAUDE_CODE_GIT_BASH_PATH: programaDoWindows('cmd', ambiente),
    PATH: `${pastaBin()};${ambiente.PATH ?? ''}`,
    [VARIAVEL_DO_EXECUTAVEL]: process.execPath,
  }
}

function procurarPrograma(): string | null {
  const pacote = `@anthropic-ai/claude-agent-sdk-${process.platform}-${process.arch}`
  const arquivo = sistema === 'windows' ? 'claude.exe' : 'claude'
  const { resolve } = createRequire(import.meta.url)
  for (const variante of [pacote, `${pacote}-musl`]) {
    try {
      return resolve(`${variante}/${arquivo}`)
    } catch {
      // A instalação traz só o pacote deste computador.
    }
  }
  return null
}

const pastaBin = (): string => join(pastaDeDados(), 'bin')
