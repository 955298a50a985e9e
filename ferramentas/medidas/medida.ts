import { readFileSync } from 'node:fs'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as esperar } from 'node:timers/promises'

/** Uma linha da tabela: o que se mediu ao lado de uma referência da mesma hora e da mesma máquina. */
export type Medida = {
  nome: string
  valor: string
  referencia: string
  /** Quantas vezes a referência. */
  razao: number
  /** A maior `razao` que serve. */
  meta?: number
}

/** Só pega o que travou: em uma máquina ocupada, quem está na fila espera mais de um minuto. */
export const PRAZO = 180_000

export const emMs = (tempo: number): string => `${numero(tempo, tempo < 100 ? 2 : 0)} ms`

export const emMB = (bytes: number): string => `${numero(bytes / 2 ** 20, 0)} MB`

export const numero = (valor: number, casas: number): string =>
  valor.toLocaleString('pt-BR', { minimumFractionDigits: casas, maximumFractionDigits: casas })

export const mediana = (valores: number[]): number =>
  valores.toSorted((a, b) => a - b)[Math.floor(valores.length / 2)] ?? 0

/** Em bytes, a que o sistema conta para o processo. */
export function memoriaDe(pid: number | undefined): number {
  const [, kilobytes] = /VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8')) ?? []
  return Number(kilobytes) * 1024
}

export const contraOTeto = (nome: string, tempo: number, teto: number): Medida => ({
  nome,
  valor: emMs(tempo),
  referencia: emMs(teto),
  razao: tempo / teto,
  meta: 1,
})

export async function maiorPausa(fazer: () => Promise<unknown>): Promise<number> {
  const vigia = monitorEventLoopDelay({ resolution: 1 })
  vigia.enable()
  // O vigia só conta entre duas batidas suas.
  await esperar(10)
  await fazer()
  await esperar(10)
  vigia.disable()
  return vigia.max / 1e6
}

export async function ate(aconteceu: () => unknown, passo = 2): Promise<void> {
  const limite = Date.now() + PRAZO
  while (!(await aconteceu())) {
    if (Date.now() > limite) throw new Error(`Passou o prazo esperando por: ${aconteceu}`)
    await esperar(passo)
  }
}
