import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { sistema } from './aplicativo'
import { programaDoPosix, programaDoWindows } from './programas'

const TETO_DA_LISTA = 64 * 2 ** 20
const PRAZO_DA_LISTA = 20_000

/** Encerra, sem aviso, os processos em cuja linha de comando há uma das marcas. */
export async function encerrarProcessosCom(marcas: readonly string[]): Promise<void> {
  const [programa, argumentos] = comandoDeListar()
  const opcoes = { maxBuffer: TETO_DA_LISTA, timeout: PRAZO_DA_LISTA, windowsHide: true }
  const { stdout } = await promisify(execFile)(programa, argumentos, opcoes)
  for (const linha of stdout.split('\n')) {
    if (marcas.some((marca) => linha.includes(marca))) encerrar(Number.parseInt(linha, 10))
  }
}

/** Uma linha por processo: o número e o comando inteiro. */
function comandoDeListar(): [programa: string, argumentos: string[]] {
  if (sistema !== 'windows') return [programaDoPosix('ps'), ['-A', '-ww', '-o', 'pid=,args=']]
  const listar = 'Get-CimInstance Win32_Process | ForEach-Object { "$($_.ProcessId) $($_.CommandLine)" }'
  return [programaDoWindows('powershell'), ['-NoProfile', '-Command', listar]]
}

function encerrar(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL')
  } catch {
    // Terminou sozinho enquanto a lista era lida.
  }
}
