import type { ZodType } from 'zod'
import type { Atendentes, Canais } from '#shared/canais'
import { ARGUMENTOS } from './argumentos'

type CanaisDe<Tabela> = Tabela extends unknown ? keyof Tabela & keyof Canais : never
type Atendente = (...argumentos: unknown[]) => unknown

/** Espalhadas em um objeto, a tabela de depois tomaria calada o canal de outra. */
export function juntarTabelas<Tabelas extends Atendentes[]>(
  ...tabelas: Tabelas
): Pick<Required<Atendentes>, CanaisDe<Tabelas[number]>> {
  const juntas = new Map<string, unknown>()
  for (const [canal, atendente] of tabelas.flatMap(Object.entries)) {
    if (juntas.has(canal)) throw new Error(`O canal ${canal} está em duas tabelas.`)
    juntas.set(canal, atendente)
  }
  return Object.fromEntries(juntas) as Required<Atendentes>
}

/** Daqui para dentro os tipos valem: quem atende só recebe os argumentos do seu canal, já conferidos. */
export function comArgumentosConferidos(tabela: Atendentes): Atendentes {
  const conferidos = Object.entries(tabela).map(([canal, atendente]) => [
    canal,
    (...brutos: unknown[]) => (atendente as Atendente)(...conferirArgumentos(canal, brutos)),
  ])
  return Object.fromEntries(conferidos)
}

export function formasDoCanal(canal: string): readonly ZodType[] {
  const formas: Record<string, readonly ZodType[]> = ARGUMENTOS
  return formas[canal] ?? []
}

function conferirArgumentos(canal: string, brutos: unknown[]): unknown[] {
  return formasDoCanal(canal).map((forma, posicao) => {
    const lido = forma.safeParse(brutos[posicao])
    if (lido.success) return lido.data
    // Só onde, nunca o valor: ele pode ser uma senha.
    const onde = [`argumento ${posicao + 1}`, ...(lido.error.issues[0]?.path ?? [])].join(' › ')
    throw new Error(`Não atendi o pedido ${canal}: veio um valor que não serve (${onde}).`)
  })
}
