import { existsSync } from 'node:fs'
import { delimiter, isAbsolute, join, win32 } from 'node:path'

type Variaveis = Record<string, string | undefined>

// Só pelo nome, o Windows procuraria primeiro na pasta de trabalho, onde outro pode ter deixado um igual.
const DO_WINDOWS = {
  explorer: 'explorer.exe',
  powershell: 'System32\\WindowsPowerShell\\v1.0\\powershell.exe',
  reg: 'System32\\reg.exe',
  net: 'System32\\net.exe',
  rundll32: 'System32\\rundll32.exe',
  tasklist: 'System32\\tasklist.exe',
  cmd: 'System32\\cmd.exe',
}

export function pastaDoSistema(variaveis: Variaveis): string {
  return variaveis.SystemRoot?.trim() || variaveis.windir?.trim() || 'C:\\Windows'
}

export function programaDoWindows(nome: keyof typeof DO_WINDOWS, variaveis: Variaveis = process.env): string {
  return win32.join(pastaDoSistema(variaveis), DO_WINDOWS[nome])
}

/** Fora do Windows. Uma entrada vazia ou relativa do PATH quer dizer a pasta de trabalho, e não vale. */
export function acharPrograma(nome: string): string | undefined {
  return (process.env.PATH ?? '')
    .split(delimiter)
    .filter((pasta) => isAbsolute(pasta))
    .map((pasta) => join(pasta, nome))
    .find((caminho) => existsSync(caminho))
}

/** Para o que todo sistema traz: se faltar, quem falha é a chamada. */
export const programaDoPosix = (nome: string): string => acharPrograma(nome) ?? `/usr/bin/${nome}`
