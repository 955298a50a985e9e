import type { QuemEscreveu } from '#shared/contatos'
import type { PasseNaTela } from '#shared/passes'
import type { ConfigPiloto, ContatoDoPiloto } from '#shared/piloto'
import { formatarNumero } from '../formatos/digitos'
import type { Passes } from '../pecas/usePasses'

/** O que cada parte do cartão recebe, depois de lido o registro. */
export type DoPiloto = {
  config: ConfigPiloto
  ocupado: boolean
  salvar: (config: ConfigPiloto) => unknown
  passes: Passes
}

export type Endereco = Pick<QuemEscreveu, 'numero' | 'chatId'>

/** O contato que o WhatsApp mostra sem telefone só tem o chat. */
export const identidade = ({ numero, chatId }: Endereco): string => numero || chatId

export const identidadeNaTela = ({ numero, chatId }: Endereco): string =>
  numero ? formatarNumero(numero) : chatId

export const ligadoNo = ({ ligadoEm }: ConfigPiloto, slot: number): boolean => ligadoEm.includes(slot)

export function comOModoNo(config: ConfigPiloto, slot: number, ligado: boolean): ConfigPiloto {
  const slots = new Set(config.ligadoEm)
  if (ligado) slots.add(slot)
  else slots.delete(slot)
  return { ...config, ligadoEm: [...slots].sort((a, b) => a - b) }
}

/** As que o piloto reservou em um número em que ele já está desligado. */
export const aindaReservadas = ({ ligadoEm }: ConfigPiloto, passes: PasseNaTela[]): PasseNaTela[] =>
  passes.filter(({ origem, slot }) => origem === 'piloto' && !ligadoEm.includes(slot))

export const comContato = (config: ConfigPiloto, contato: ContatoDoPiloto): ConfigPiloto => ({
  ...config,
  contatos: [...config.contatos, contato],
})

export const semContato = (config: ConfigPiloto, quem: Endereco): ConfigPiloto => ({
  ...config,
  contatos: config.contatos.filter((contato) => identidade(contato) !== identidade(quem)),
})
