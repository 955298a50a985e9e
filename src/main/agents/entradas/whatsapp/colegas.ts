import type { Colega, Equipe } from '#main/agents/prompt/whatsapp/colegas'
import { store } from '#main/store/store'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { numerosDaObrela } from '#shared/acessos'
import { type Ant, comoEstaAgora, nomeDaObrela, temOrdens } from '#shared/obrelas'

export type NaVez = {
  /** As que respondem a esta mensagem; a primeira, também ao que cabe a mais de uma. */
  juntas: readonly Ant[]
  /** Em um grupo, a que já a responde com o que foi dito ali. */
  doHistorico?: Ant | undefined
  /** Como terminou a leitura de cada uma, quando esta não é a primeira. */
  leram?: ReadonlyMap<string, PorQueParou | undefined>
}

const ORDENS_DO_HISTORICO = 'Responda o que já foi respondido neste grupo.'

/** Também quem saiu: quem escreve não sabe disso, e a chama pelo nome. A que nunca entrou não tem ordens. */
export function equipeDiante(ela: Ant, slot: number, naVez: NaVez): Equipe {
  const { juntas, doHistorico } = naVez
  const outras = store.listAnts().filter((ant) => ant.id !== ela.id && (ant.hired || temOrdens(ant)))
  const primeira = doHistorico ?? juntas[0]
  return {
    colegas: outras.map((ant) => colegaDiante(ant, slot, naVez)),
    desempata: !primeira || primeira.id === ela.id ? undefined : nomeDaObrela(primeira),
  }
}

function colegaDiante(ant: Ant, slot: number, naVez: NaVez): Colega {
  const nome = nomeDaObrela(ant)
  if (ant.id === naVez.doHistorico?.id) return { nome, faz: 'responde', ordens: ORDENS_DO_HISTORICO }
  const faz = oQueElaFaz(ant, slot, naVez)
  // O gestor não escreveu para clientes as ordens de quem não lê o que eles mandam.
  const ordens = faz === 'saiu' || faz === 'nao-recebe' ? '' : (ant.instrucoes ?? '')
  return { nome, faz, ordens }
}

function oQueElaFaz(ant: Ant, slot: number, { juntas, leram }: NaVez): Colega['faz'] {
  if (juntas.some(({ id }) => id === ant.id)) return 'responde'
  if (!ant.hired) return 'saiu'
  if (!temOrdens(ant) || !numerosDaObrela(ant).some((numero) => numero.slot === slot && numero.ler))
    return 'nao-recebe'
  const parou = leram?.get(ant.id)
  if (parou) return parou === 'ignorada' ? 'deixou' : 'falhou'
  return comoEstaAgora(ant) ? 'parada' : 'acompanha'
}
