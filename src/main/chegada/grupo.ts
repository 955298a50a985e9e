import { atenderChamadaNoGrupo } from '#main/agents/entradas/whatsapp/chamada-no-grupo'
import { atende } from '#main/agents/entradas/whatsapp/comecadas'
import { ondeFoiEscrita } from '#main/agents/entradas/whatsapp/onde'
import { responderDoHistorico } from '#main/agents/entradas/whatsapp/resposta-do-historico'
import { resolverAcesso } from '#main/agents/guarda/acesso'
import { semEsperar } from '#main/base/sem-esperar'
import { getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { parecePergunta, procurar } from '#main/whatsapp/historico-grupo/busca'
import { grupoVigiado } from '#main/whatsapp/historico-grupo/indice'
import { type LinhaDoHistoricoDoGrupo, lerHistorico, registrar } from '#main/whatsapp/historico-grupo/linhas'
import { procurarONomeDoGrupo } from '#main/whatsapp/nome-do-grupo'
import { dizerPorQueParou, type PorQueParou } from '#main/whatsapp/por-que-parou'
import { type Ant, nomeDaObrela, temOrdens } from '#shared/obrelas'
import { oQueFaltaNoNumero } from './acesso'
import { avisarQueNinguemRespondeOGestor, chamouQuemNaoPodeNoGrupo } from './avisos-ao-gestor'
import { deixarEmAberto, fecharMensagem } from './em-aberto'
import { voltasDoNumero } from './ficou-fechado'
import type { Recebida } from './recebida'
import { contarDesfecho } from './sem-resposta'
import { cabeA } from './vistas'

const FALHA_DO_HISTORICO = '[historico-grupo] falha ao responder do histórico'

export function guardarNoHistorico(recebida: Recebida): void {
  const dona = recebida.emGrupo && donaDoGrupo(recebida)
  // Demitida, ela não guarda mais nada: o gestor só vê e para o que ela guarda na linha dela.
  if (!dona || !store.getAnt(dona)?.hired || !cabeA('historico', recebida.evento)) return
  semEsperar(registrar(recebida.chatId, linhaDoHistorico(recebida)), '[historico-grupo] falha ao gravar')
  // O nome dele aparece na linha dela, mesmo que ela nunca responda ali.
  semEsperar(procurarONomeDoGrupo(recebida), '[historico-grupo] não procurei o nome do grupo')
}

/** O id da Obrela que guarda o histórico deste grupo. */
export const donaDoGrupo = ({ chatId }: Recebida): string | undefined => grupoVigiado(chatId)?.obrelaId

/** As chamadas pelo nome que vão atender, por este número ou por outro. */
export const quemFoiChamada = (recebida: Recebida, porOutroNumero: Set<string>): Ant[] =>
  store
    .obrelasChamadasNoTexto(recebida.texto)
    .filter((ant) => porOutroNumero.has(ant.id) || oQueFaltaNoNumero(ant, recebida.slot) === null)
    .filter((ant) => podeChamar(recebida, ant))
    .filter(({ id }) => atende(getRuntime(id), recebida))

/** Sem ordens ela não age sozinha: só o gestor a chama, e quem está no grupo que ele a mandou guardar. */
const podeChamar = (recebida: Recebida, ant: Ant): boolean =>
  recebida.doGestor || temOrdens(ant) || donaDoGrupo(recebida) === ant.id

/** Responde os ids das que foram chamadas pelo nome e podem atender. */
export function atenderChamadas(
  recebida: Recebida,
  porOutroNumero: Set<string>,
  vaoAtender: Ant[],
): Set<string> {
  const chamadas = store.obrelasChamadasNoTexto(recebida.texto).filter(({ id }) => !porOutroNumero.has(id))
  return new Set(chamadas.filter((ant) => atenderChamada(ant, recebida, vaoAtender)).map(({ id }) => id))
}

function atenderChamada(ant: Ant, recebida: Recebida, chamadas: Ant[]): boolean {
  if (!podeChamar(recebida, ant)) {
    dizerPorQueParou('sem-ordens', ant.id)
    return false
  }
  const falta = oQueFaltaNoNumero(ant, recebida.slot)
  if (falta) {
    dizerPorQueParou(`sem-${falta}`, ant.id)
    if (recebida.doGestor)
      avisarQueNinguemRespondeOGestor(ant.id, chamouQuemNaoPodeNoGrupo(nomeDaObrela(ant), falta))
    return false
  }
  if (!cabeA(ant.id, recebida.evento)) return false
  const quem = `${recebida.quem} · ${ondeFoiEscrita(recebida.chatId)}`
  const chamada = { ...recebida, quem, esperaResposta: !recebida.doGestor && chamadas.includes(ant) }
  deixarEmAberto(chamada)
  const atendimento = atenderChamadaNoGrupo(getRuntime(ant.id), { ...recebida, chamadas })
  semEsperar(
    atendimento.then((parou) => contarChamada(chamada, parou, ant)),
    `[whatsapp] falha ao acionar ${ant.id}`,
  )
  return true
}

function contarChamada(chamada: Recebida, parou: PorQueParou | undefined, ant: Ant): void {
  if (!parou) fecharMensagem(chamada)
  // A que ela leu e deixou não espera por mais ninguém; a que outras chamadas empurraram para fora da fila, sim.
  const esperaResposta = chamada.esperaResposta && parou !== 'terminou-sem-enviar'
  contarDesfecho({ ...chamada, esperaResposta }, parou === 'rajada' ? 'fila-cheia' : parou, ant)
}

/** Diz se ela ficou com a pergunta. Espera a busca, e não a resposta. */
export async function responderDoHistoricoDoGrupo(dona: string, recebida: Recebida): Promise<boolean> {
  const { chatId, slot, quem, texto, escritaEm } = recebida
  try {
    if (!respondeDoHistorico(dona, slot) || !parecePergunta(texto) || !cabeA(dona, recebida.evento))
      return false
    const historico = await lerHistorico(chatId, linhaDoHistorico(recebida))
    const trechos = await procurar(historico, texto)
    // Durante a busca o gestor pode ter limpado o WhatsApp, largado o grupo ou tirado o acesso dela.
    const guardado = grupoVigiado(chatId)
    if (trechos.length === 0 || recebida.foiLimpa() || !guardado || !respondeDoHistorico(dona, slot))
      return false
    // De cada vez que o grupo voltou a ser ouvido, ou guardado, ela não leu o que se disse desde a última linha.
    const voltas = [...voltasDoNumero(slot), guardado.desde].filter((em) => trechos.some(({ at }) => at < em))
    const ultimaAntesDe = (em: string) => historico.findLast(({ at }) => at < em)?.at ?? em
    const lacunas = Object.fromEntries(voltas.sort().map((em) => [ultimaAntesDe(em), em]))
    const pergunta = { chatId, slot, de: quem, texto, escritaEm, trechos, lacunas: Object.entries(lacunas) }
    const resposta = responderDoHistorico(getRuntime(dona), pergunta)
    semEsperar(
      resposta.then((parou) => dizerPorQueParou(parou, dona)),
      FALHA_DO_HISTORICO,
    )
    return true
  } catch (erro) {
    console.error(FALHA_DO_HISTORICO, erro)
    return false
  }
}

/** Do corpo com que ela chegou: a busca só deixa a pergunta de fora se receber a mesma linha. */
const linhaDoHistorico = ({
  chegouEm,
  escritaEm = chegouEm,
  quem,
  evento,
  doGestor,
}: Recebida): LinhaDoHistoricoDoGrupo => ({
  at: escritaEm,
  quem,
  texto: evento.body,
  doPatrao: doGestor,
})

function respondeDoHistorico(obrelaId: string, slot: number): boolean {
  const ant = store.getAnt(obrelaId)
  return ant?.hired === true && oQueFaltaNoNumero(ant, slot) === null && resolverAcesso(ant).historicoGrupo
}
