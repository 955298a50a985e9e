import type { ChildProcess, SpawnOptions } from 'node:child_process'
import { programaDoWindows } from '#main/plataforma/programas'

export type Lancador = (programa: string, argumentos: string[], opcoes: SpawnOptions) => ChildProcess

const VK_LWIN = '0x5B'
const VK_H = '0x48'
const KEYEVENTF_KEYUP = '0x0002'

/** Com `-Command -` ele lê da entrada uma linha por vez, e termina sozinho se o aplicativo morrer. */
const ARGUMENTOS = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command', '-']

/** As credenciais não são da conta dele; e com o `PSModulePath` de um PowerShell 7 ele erraria de módulos. */
const FORA_DO_AMBIENTE = /^(ANTHROPIC_|CLAUDE|TALVIM_|WEBHOOK_|PSModulePath$)/i

const KEYBD_EVENT =
  '[DllImport("user32.dll")] public static extern void keybd_event(byte tecla, byte varredura, uint marcas, UIntPtr extra);'

// Cada comando é uma linha só, e em ASCII: a entrada dele não é UTF-8, e um de várias linhas ficaria à espera do fim.
export const PREPARO = [
  // O andamento sai junto com os erros, e passaria por reclamação.
  "$ProgressPreference = 'SilentlyContinue'",
  // Cada erro em uma linha sem acentos: ele não escreve em UTF-8, e onde é bloqueado nem deixa trocar isso.
  "$ErrorView = 'CategoryView'",
  `Add-Type -Namespace Talvim -Name Teclas -MemberDefinition '${KEYBD_EVENT}'`,
].join('; ')

export const ALTERNAR = [
  [VK_LWIN, '0'],
  [VK_H, '0'],
  [VK_H, KEYEVENTF_KEYUP],
  [VK_LWIN, KEYEVENTF_KEYUP],
]
  .map(([tecla, marcas]) => `[Talvim.Teclas]::keybd_event(${tecla}, 0, ${marcas}, [UIntPtr]::Zero)`)
  .join('; ')

export function abrirAjudante(lancar: Lancador): ChildProcess {
  const ambiente = Object.entries(process.env).filter(([nome]) => !FORA_DO_AMBIENTE.test(nome))
  return lancar(programaDoWindows('powershell'), ARGUMENTOS, {
    env: Object.fromEntries(ambiente),
    stdio: ['pipe', 'ignore', 'pipe'],
    // Uma janela dele tiraria o foco da caixa em que o ditado vai escrever.
    windowsHide: true,
  })
}
