/*
 * Writes the prompt block that lists, by number, what the gestor sent. The newest items get a line
 * each, and the older ones are folded into a single closing line that still gives their numbers,
 * since they can be opened too. Items are expected oldest first: both slices and the ends of the
 * folded range rely on it.
 */
import { entreAspas } from '#main/agents/terceiros/citacao'
import { quandoCurto } from '#main/base/tempo'
import type { ItemDoGestor } from '#main/gestor/mandou/itens'
import { duracaoEntreParenteses } from '#main/gestor/mandou/marcadores'
import { diasValidos } from '#main/store/equipe/equipe'
import { emDias } from '#shared/memoria'
import { bloco } from './memoria'

const TETO_ITENS_NO_CATALOGO = 20
/**
 * Up to 30 folded numbers are written out; from 31 on just the first and last are, which keeps the
 * line short.
 */
const TETO_NUMEROS_NA_FAIXA = 30

/** A lista do que ela reabre pelo número, sem conteúdo nem caminho. Vazia ela também entra: o prompt a cita. */
export function blocoDoCatalogo(itens: ItemDoGestor[], dias: number, agora: number): string {
  const titulo = `O que o gestor te mandou pelo WhatsApp ${emDias(diasValidos(dias))}`
  if (itens.length === 0) return `${titulo}: nada guardado.\n\n---\n`
  // The two slices split the list with no overlap: of 22 items, 3 to 22 get lines and 1 and 2 are
  // folded. With 20 or fewer the second slice is empty.
  return bloco(
    `${titulo} (guardado com você; o CONTEÚDO não está aqui — abra pelo número com abrir_o_que_ele_mandou):`,
    [
      ...itens.slice(-TETO_ITENS_NO_CATALOGO).map((item) => linhaDoCatalogo(item, agora)),
      ...linhaDosAntigos(itens.slice(0, -TETO_ITENS_NO_CATALOGO), agora),
    ],
  )
}

function linhaDoCatalogo(item: ItemDoGestor, agora: number): string {
  const oQue =
    item.tipo === 'audio'
      ? `🎤 áudio${duracaoEntreParenteses(item.duracao)}`
      : `📎 documento ${entreAspas(item.nome)}`
  // The text of an audio and the path of a document are left out here; the name, chosen by the
  // sender, goes through entreAspas so it can't forge a line.
  return `- nº ${item.n} · ${quandoCurto(item.em, agora)} · ${oQue}`
}

function linhaDosAntigos(antigos: ItemDoGestor[], agora: number): string[] {
  const [primeiro, ultimo] = [antigos[0], antigos.at(-1)]
  // Returns an empty list, not an empty string, so that spreading it above adds no blank line.
  if (!primeiro || !ultimo) return []
  const numeros =
    antigos.length > TETO_NUMEROS_NA_FAIXA
      ? `${primeiro.n} a ${ultimo.n}`
      : antigos.map(({ n }) => n).join(', ')
  const [de, ate] = [quandoCurto(primeiro.em, agora), quandoCurto(ultimo.em, agora)]
  return [`(+${antigos.length} mais antigo(s), nº ${numeros}, de ${de} a ${ate} — também abrem pelo número)`]
}
