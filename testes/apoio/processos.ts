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

/** São netos dele: quem os abre é o lançador. */
export function agentesDesteProcesso(): Processo[] {
  const processos = listarProcessos()
  const filhos = processos.filter(({ pai }) => pai === process.pid).map(({ pid }) => pid)
  return processos.filter(({ pai, comando }) => filhos.includes(pai) && comando.includes('--session-id='))
}
