import { execFileSync } from 'node:child_process'

type Processo = { pid: number; pai: number; grupo: number; comando: string }

/** Sem os zumbis: já terminaram, e em um contêiner ninguém os recolhe. */
export function listarProcessos(): Processo[] {
  const lista = execFileSync('ps', ['-A', '-ww', '-o', 'pid=,ppid=,pgid=,stat=,args='], {
    encoding: 'utf8',
    maxBuffer: Number.POSITIVE_INFINITY,
  })
  return [...lista.matchAll(/^ *(\d+) +(\d+) +(\d+) +[^Z ]\S* +(.*)$/gm)].map(
    ([, pid, pai, grupo, comando = '']) => ({
      pid: Number(pid),
      pai: Number(pai),
      grupo: Number(grupo),
      comando,
    }),
  )
}

export const agentesDesteProcesso = (): Processo[] =>
  listarProcessos().filter(({ pai, comando }) => pai === process.pid && comando.includes('--session-id='))
