import { apara, listaDe, primeirosCaracteres } from '#main/base/texto'
import type { DocumentoDoGestor, TranscricaoDoGestor } from './itens'

type Bruto = Record<string, unknown>

const ID_NO_FEED = /^[A-Za-z0-9-]{1,64}$/
const TETO_DO_NOME = 200

/** A mesma peneira para o que vai ao disco e para o que volta dele. */
export function transcricaoDe({ n, em, slot, duracao, idNoFeed, texto }: Bruto): TranscricaoDoGestor | null {
  if (!inteiroDesde(n, 1) || typeof em !== 'string' || !temTexto(texto)) return null
  return {
    n,
    em,
    slot: inteiroDesde(slot, 0) ? slot : 0,
    ...(finito(duracao) && duracao > 0 && { duracao }),
    ...(typeof idNoFeed === 'string' && ID_NO_FEED.test(idNoFeed) && { idNoFeed }),
    texto,
  }
}

export function documentoDe(bruto: Bruto): DocumentoDoGestor | null {
  const { n, nome, caminho, chegouEm, slot, donas, bytes } = bruto
  if (!inteiroDesde(n, 1) || !temTexto(caminho) || typeof chegouEm !== 'string') return null
  return {
    n,
    nome: primeirosCaracteres(apara(nome), TETO_DO_NOME) || 'arquivo',
    caminho,
    chegouEm,
    slot: inteiroDesde(slot, 0) ? slot : 0,
    donas: [...new Set(listaDe(donas).filter(temTexto))],
    ...(finito(bytes) && bytes >= 0 && { bytes }),
  }
}

export const inteiroDesde = (valor: unknown, minimo: number): valor is number =>
  finito(valor) && Number.isSafeInteger(valor) && valor >= minimo

const finito = (valor: unknown): valor is number => Number.isFinite(valor)

const temTexto = (valor: unknown): valor is string => apara(valor) !== ''
