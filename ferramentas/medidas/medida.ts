import { readFileSync } from 'node:fs'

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
