import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { sistema } from './aplicativo'
import { programaDoPosix, programaDoWindows } from './programas'

const TETO_DA_LISTA = 64 * 2 ** 20
const PRAZO_DA_LISTA = 20_000

/** Encerra, sem aviso, os processos em cuja linha de comando há uma das marcas. */
export async function encerrarProcessosCom(marcas: readonly string[]): Promise<void> {
  for (const linha of await linhasDe(...comandoDeListar())) {
    if (marcas.some((marca) => linha.includes(marca))) encerrar(Number.parseInt(linha, 10))
  }
}

/** Quantos bytes cada processo ocupa na memória, pelo número dele. */
export async function memoriaDosProcessos(): Promise<Map<number, number>> {
  // Não pelo PowerShell, que leva segundos para abrir.
  const linhas = await (sistema === 'windows'
    ? linhasDe(programaDoWindows('tasklist'), ['/fo', 'csv', '/nh'])
    : linhasDe(programaDoPosix('ps'), ['-A', '-o', 'pid=,rss=']))
  return new Map(linhas.map(memoriaNaLinha))
}

/** Os dois dizem kilobytes; o Windows, entre aspas e com o separador de milhar da língua dele. */
export function memoriaNaLinha(linha: string): [pid: number, bytes: number] {
  const campos = linha.startsWith('"') ? linha.split('","').slice(1) : linha.trim().split(/ +/)
  const numero = (campo = '') => Number(campo.replace(/\D/g, ''))
  return [numero(campos[0]), numero(campos.at(-1)) * 1024]
}

async function linhasDe(programa: string, argumentos: string[]): Promise<string[]> {
  const opcoes = { maxBuffer: TETO_DA_LISTA, timeout: PRAZO_DA_LISTA, windowsHide: true }
  const { stdout } = await promisify(execFile)(programa, argumentos, opcoes)
  return stdout.split('\n')
}

/** Uma linha por processo: o número e o comando inteiro. */
function comandoDeListar(): [programa: string, argumentos: string[]] {
  if (sistema !== 'windows') return [programaDoPosix('ps'), ['-A', '-ww', '-o', 'pid=,args=']]
  const listar = 'Get-CimInstance Win32_Process | ForEach-Object { "$($_.ProcessId) $($_.CommandLine)" }'
  return [programaDoWindows('powershell'), ['-NoProfile', '-Command', listar]]
}

/** Sem aviso, e sem se importar se ele já tinha terminado. */
export function encerrar(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL')
  } catch {
    // Terminou sozinho.
  }
}
