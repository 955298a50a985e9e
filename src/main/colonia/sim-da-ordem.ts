import type { Colonia } from '#main/agents/runtime/contratos'
import { lerSimOuNao } from '#main/base/sim-ou-nao'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { paraQuemVale } from '#main/store/equipe/para-quem-vale'
import { store } from '#main/store/store'
import { publicarMensagem } from '#main/tela/mensagens'
import { O_TALVIM } from '#shared/mensagens'
import { type Ant, nomeDaObrela, nomesDaObrela } from '#shared/obrelas'

type Pergunta = { ant: Ant; ordens: readonly string[]; clara: boolean }

/** Ninguém lê uma ordem em menos do que isto: era outro clique, ou a resposta a outra coisa. */
const TEMPO_DE_LER_MS = 1_000

const EM_DUVIDA = 'Não deu para saber se o seu “sim” era para esta pergunta, então pergunto de novo.\n\n'

const pergunta = (nome: string, ordem: string): string =>
  `${nome} pediu para gravar esta ordem permanente, que passa a valer sempre:

«${ordem}»

Ela tinha à vista o que outras pessoas escreveram: confira se a regra é mesmo sua. Só gravo se a sua próxima mensagem aqui for um “sim”.`

const gravei = (obrelaId: string, ordem: string): string =>
  `Gravei esta ordem permanente de ${store.nomeDe(obrelaId)}:

«${ordem}»

${paraQuemVale(obrelaId, store.listAnts(), ordem)}`

const larguei = (obrelaId: string, ordens: readonly string[]): string =>
  `Não gravei esta ordem permanente, porque a sua mensagem não foi só um “sim”:

${ordens.map((ordem) => `«${ordem}»`).join('\n\n')}

Se ainda a quer, peça a ${store.nomeDe(obrelaId)} que a anote de novo.`

/** A pergunta fica guardada na própria mensagem: quem fecha o aplicativo ainda a encontra, com o mesmo texto. */
export function perguntarPelasOrdens(obrelaId: string, novas: readonly string[], abertura = ''): void {
  const ordens = [...new Set([...(perguntaAberta(obrelaId)?.ordens ?? []), ...novas])]
  const [primeira] = ordens
  const ant = store.getAnt(obrelaId)
  if (!ant?.hired || !primeira) return
  falar(obrelaId, abertura + pergunta(nomeDaObrela(ant), primeira), ordens)
}

/** `resto` é o que ele pede à Obrela na mesma mensagem; vazio quando ele só responde à pergunta. */
type RespostaDaOrdem = { responder: () => void; resto: string }

/** O que fazer com uma mensagem dele enquanto uma ordem espera o sim; a que diz outra coisa a larga, e ele lê isso. */
export function respostaDaPergunta(
  canal: string,
  texto: string,
  salvarOrdem: Colonia['salvarOrdem'],
): RespostaDaOrdem | undefined {
  const aberta = perguntaAberta(canal)
  if (!aberta) return undefined
  const [ordem = '', ...outras] = aberta.ordens
  const resposta = lerSimOuNao(texto, 'ordem', nomesDaObrela(aberta.ant))
  if (!resposta) return { responder: () => falar(canal, larguei(canal, aberta.ordens)), resto: texto }

  const { sim, resto } = resposta
  if (sim && !aberta.clara)
    return { responder: () => perguntarPelasOrdens(canal, aberta.ordens, EM_DUVIDA), resto: resto && texto }
  const responder = () => {
    falar(canal, sim ? gravar(canal, ordem, salvarOrdem) : 'Está bem: não gravei essa ordem.')
    perguntarPelasOrdens(canal, outras)
  }
  return { responder, resto }
}

function gravar(canal: string, ordem: string, salvarOrdem: Colonia['salvarOrdem']): string {
  if (salvarOrdem(canal, ordem) === 'gravada') return gravei(canal, ordem)
  return `${store.nomeDe(canal)} já tinha essa ordem, e nada mudou.`
}

/** Vale até a próxima mensagem dele. Um "sim" só é claro quando nada chegou depois dela. */
function perguntaAberta(canal: string): Pergunta | undefined {
  const ant = store.getAnt(canal)
  if (!ant?.hired) return undefined
  const mensagens = store.listMessages(canal)
  const ultimaDele = mensagens.findLastIndex(({ from, via }) => from.kind === 'gestor' && !via)
  const feita = mensagens.findLast(({ ordensPedidas }, i) => i > ultimaDele && ordensPedidas)
  if (!feita?.ordensPedidas) return undefined
  const foiLida = Date.now() - Date.parse(feita.createdAt) >= TEMPO_DE_LER_MS
  return { ant, ordens: feita.ordensPedidas, clara: feita === mensagens.at(-1) && foiLida }
}

/** Fora da memória dela: o texto de um estranho não pode voltar por aqui. */
function falar(canal: string, text: string, ordensPedidas?: string[]): void {
  publicarMensagem(novaMensagem({ channelId: canal, from: O_TALVIM, text, semMemoria: true, ordensPedidas }))
}
