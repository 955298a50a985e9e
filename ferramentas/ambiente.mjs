import { spawn } from 'node:child_process'
import { fileURLToPath } from 'node:url'

export const RAIZ = fileURLToPath(new URL('..', import.meta.url))

// As chaves e os ajustes desta máquina não podem chegar aos agentes do aplicativo.
const DE_OUTRO_PROGRAMA = /^(ANTHROPIC|CLAUDE)/i

export function ambienteLimpo(extra = {}) {
  const proprio = Object.entries(process.env).filter(([nome]) => !DE_OUTRO_PROGRAMA.test(nome))
  return { ...Object.fromEntries(proprio), ...extra }
}

export const semTela = () =>
  process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY

/** Abre uma tela virtual em um número livre; quem chama encerra o processo. */
export async function abrirTelaVirtual() {
  const processo = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1440x900x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const numero = await new Promise((resolver, rejeitar) => {
    processo.once('error', rejeitar)
    processo.once('exit', () => rejeitar(new Error('A tela virtual não abriu.')))
    processo.stdio[3].once('data', (dados) => resolver(String(dados).trim()))
  })
  return { tela: `:${numero}`, fechar: () => processo.kill() }
}
