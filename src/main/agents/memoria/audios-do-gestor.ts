/*
 * Keeps the short table of audios the gestor sent, and forgets them on request. New audios enter
 * the table as one-line excerpts, an execution sees just those its catalogue still holds, and
 * forgetting clears both the table and the marked lines in the conversations.
 */
import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { diaEHora } from '#main/base/tempo'
import type { AudioDaTabela, ItemDoGestor } from '#main/gestor/mandou/itens'
import { audioDoGestor, type Conversas } from './conversas'

export type ItemDoCatalogo = Pick<ItemDoGestor, 'tipo' | 'n'>

/** Sem nenhum dos dois, todos; com os dois, basta um. */
export type AudiosAEsquecer = { n?: number; slot?: number }

export type ComAudios = { conversas: Conversas; tabelaDoGestor: AudioDaTabela[] }

const LINHAS_DA_TABELA = 12

export function lembrarAudioNaTabela(
  runtime: ComAudios,
  { texto, ...audio }: Omit<AudioDaTabela, 'trecho'> & { texto: string },
): void {
  // Just the quoted excerpt is stored, on one line; the full text is split off from the other
  // fields and doesn't reach the table.
  const linha = { ...audio, trecho: citarEmUmaLinha(texto) }
  // Order of arrival is kept, so the 13th audio pushes out the first. A new array replaces the old
  // one, and whoever holds the earlier table sees no change.
  runtime.tabelaDoGestor = [...runtime.tabelaDoGestor, linha].slice(-LINHAS_DA_TABELA)
}

/** O que ele apagou, ou que venceu, sai do catálogo: ninguém precisa limpar a tabela. */
export function tabelaDaExecucao(tabela: AudioDaTabela[], catalogo: ItemDoCatalogo[]): AudioDaTabela[] {
  const aoAlcance = audiosDoCatalogo(catalogo)
  // An audio without a number can't be looked up in the catalogue, so it stays.
  return tabela.filter(({ n }) => n === undefined || aoAlcance.includes(n))
}

export const audiosDoCatalogo = (catalogo: ItemDoCatalogo[]): number[] =>
  catalogo.filter(({ tipo }) => tipo === 'audio').map(({ n }) => n)

export function textoDoAudio({ n, em, trecho }: AudioDaTabela): string {
  const data = new Date(em)
  // An unreadable date drops the whole parenthesis, leaving for instance "sem nº «solto»".
  const quando = Number.isNaN(data.getTime()) ? '' : ` (${diaEHora(data)})`
  return `${n === undefined ? 'sem nº' : `nº ${n}`}${quando} ${trecho}`
}

/** Vai pela marca da linha, e não pelo número dele, que pode ter mudado. */
export function esquecerAudiosDoGestor(runtime: ComAudios, alvo: AudiosAEsquecer = {}): void {
  const { conversas, tabelaDoGestor } = runtime
  runtime.tabelaDoGestor = tabelaDoGestor.filter((audio) => !ehOAlvo(audio, alvo))
  for (const [chave, linhas] of conversas) {
    const restantes = linhas.filter((linha) => {
      const dele = audioDoGestor(linha)
      // A line that carries no gestor mark belongs to somebody else and survives even when
      // everything is being forgotten.
      return !dele || !ehOAlvo(dele, alvo)
    })
    // A conversation left without lines loses its key too, instead of staying as an empty list.
    if (restantes.length > 0) conversas.set(chave, restantes)
    else conversas.delete(chave)
  }
}

function ehOAlvo(audio: AudiosAEsquecer, { n, slot }: AudiosAEsquecer): boolean {
  if (n === undefined && slot === undefined) return true
  // With { n: 7, slot: 1 }, number 7 goes from whichever slot and so does everything on slot 1; an
  // unnumbered audio on slot 0 stays.
  return (n !== undefined && audio.n === n) || audio.slot === slot
}
