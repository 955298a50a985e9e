import { TRECHO } from '#shared/chat'
import { aindaEspera } from '#shared/decisoes'
import { type ComDecisao, type HillMessage, temDecisao } from '#shared/mensagens'

/** O que a tela tem de uma conversa: uma parte dela, sem falta no meio, e as marcadas das outras. */
export type Historico = {
  mensagens: HillMessage[]
  marcadasDeFora: HillMessage[]
  haAnteriores: boolean
  /** Ele foi até uma mensagem antiga, e as mais novas não estão na lista. */
  noPassado: boolean
  /** A da primeira, contada da que era a primeira na leitura: as anteriores não mudam a das outras. */
  posicao: number
}

export const HISTORICO_VAZIO: Historico = {
  mensagens: [],
  marcadasDeFora: [],
  haAnteriores: false,
  noPassado: false,
  posicao: 0,
}

/** Antes da primeira leitura, o que chega espera por ela. */
export const POR_LER: Historico = { ...HISTORICO_VAZIO, noPassado: true }

/** `perto` é a mensagem que se foi procurar; sem ela, são as mais novas. */
export function historicoCom(lidas: HillMessage[], marcadas: HillMessage[], perto?: string): Historico {
  const antes = perto === undefined ? lidas.length : lidas.findIndex(({ id }) => id === perto)
  return {
    mensagens: lidas,
    marcadasDeFora: semAsDe(lidas, marcadas),
    haAnteriores: antes >= TRECHO,
    noPassado: lidas.length - antes >= TRECHO,
    posicao: 0,
  }
}

export const comAnteriores = (historico: Historico, lidas: HillMessage[]): Historico => ({
  ...historico,
  mensagens: [...lidas, ...historico.mensagens],
  marcadasDeFora: semAsDe(lidas, historico.marcadasDeFora),
  haAnteriores: lidas.length >= TRECHO,
  posicao: historico.posicao - lidas.length,
})

export const comSeguintes = (historico: Historico, lidas: HillMessage[]): Historico => ({
  ...historico,
  mensagens: [...historico.mensagens, ...lidas],
  marcadasDeFora: semAsDe(lidas, historico.marcadasDeFora),
  noPassado: lidas.length >= TRECHO,
})

/** Na ordem da conversa. */
export const marcadasDe = ({ mensagens, marcadasDeFora }: Historico): HillMessage[] =>
  [...marcadasDeFora, ...mensagens]
    .filter(({ favorite, pinned }) => favorite || pinned)
    .sort((uma, outra) => Number(uma.createdAt > outra.createdAt) - Number(uma.createdAt < outra.createdAt))

/** Um áudio transcrito depois volta com o mesmo id: troca a linha em vez de repetir. */
export function comChegada(lista: HillMessage[], mensagem: HillMessage): HillMessage[] {
  const trocada = comTroca(lista, mensagem)
  return trocada === lista ? [...lista, mensagem] : trocada
}

/** O que muda em uma mensagem antiga chega como as novas, e não vai para o fim da conversa. */
export function comMensagem(historico: Historico, mensagem: HillMessage): Partial<Historico> {
  const { mensagens, marcadasDeFora, haAnteriores, noPassado } = historico
  const deFora = comTroca(marcadasDeFora, mensagem)
  const [primeira] = mensagens
  const deAntes = haAnteriores && primeira !== undefined && mensagem.createdAt < primeira.createdAt
  if (noPassado || deAntes) return { mensagens: comTroca(mensagens, mensagem), marcadasDeFora: deFora }
  return { mensagens: comChegada(mensagens, mensagem), marcadasDeFora: deFora }
}

/** Na ordem da conversa, as que só ele decide. */
export const aEspera = ({ marcadasDeFora, mensagens }: Historico): ComDecisao[] =>
  [...marcadasDeFora, ...mensagens].filter(temDecisao).filter(({ decisao }) => aindaEspera(decisao))

/** A resposta da Obrela pode chegar antes do pedido a que ela responde. */
export function comEnvio(lista: HillMessage[], mensagem: HillMessage): HillMessage[] {
  if (lista.some(({ id }) => id === mensagem.id)) return lista
  const lugar = lista.findLastIndex(({ createdAt }) => createdAt < mensagem.createdAt) + 1
  return lista.toSpliced(lugar, 0, mensagem)
}

/** A própria lista quando ela não está ali: nada se desenha de novo. */
export function comTroca(lista: HillMessage[], mensagem: HillMessage): HillMessage[] {
  const lugar = lista.findIndex(({ id }) => id === mensagem.id)
  return lugar < 0 ? lista : lista.with(lugar, mensagem)
}

export function jaRespondida(lista: HillMessage[], { id }: HillMessage): boolean {
  const depois = lista.findIndex((outra) => outra.id === id) + 1
  return lista.slice(depois).some(({ from }) => from.kind !== 'gestor')
}

function semAsDe(lidas: HillMessage[], marcadas: HillMessage[]): HillMessage[] {
  const ids = new Set(lidas.map(({ id }) => id))
  return marcadas.filter(({ id }) => !ids.has(id))
}
