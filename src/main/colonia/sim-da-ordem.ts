import type { Colonia } from '#main/agents/runtime/contratos'
import { lerSimOuNao } from '#main/base/sim-ou-nao'
import { arquivoDaOrdem } from '#main/entregas/anexos-dos-clientes'
import { paraQuemVale } from '#main/store/equipe/para-quem-vale'
import { store } from '#main/store/store'
import { type Ant, nomeDaObrela, nomesDaObrela } from '#shared/obrelas'
import { deuParaLer, falar } from './pergunta-do-aplicativo'
import { perguntaAlgo } from './sim-do-envio'

type Pergunta = {
  ant: Ant
  ordens: readonly string[]
  deuTempo: boolean
  clara: boolean
  antesDeUmEnvio: boolean
}

const EM_DUVIDA = 'Não deu para saber se o seu “sim” era para esta pergunta, então pergunto de novo.\n\n'
const COM_OUTRA_FRASE =
  'Você disse que sim e mais uma coisa, que pode mudar a ordem: confira se ela vale como está.\n\n'
/** Assim ele fala só dela, ainda que outra coisa tenha chegado depois. */
const FALA_DA_ORDEM = /\b(?:grav|anot|ordem)/i
/** "Sim, mas troca o preço" já a muda. */
const SIM_E_MAIS = /^(.+?)[,.!\n]+\s*(?!(?:mas|só|so|porém|porem|menos|não|nao)(?!\p{L}))(\S.*)$/isu

const pergunta = (nome: string, ordem: string): string =>
  `${nome} pediu para gravar esta ordem permanente, que passa a valer sempre:

«${ordem}»

Ela tinha à vista o que outras pessoas escreveram: confira se a regra é mesmo sua. Só gravo se a sua próxima mensagem aqui for um “sim”.`

const gravei = (obrelaId: string, ordem: string): string =>
  `Gravei esta ordem permanente de ${store.nomeDe(obrelaId)}:

«${ordem}»

${[paraQuemVale(obrelaId, store.listAnts()), arquivoDaOrdem(obrelaId, ordem)].filter(Boolean).join('\n\n')}`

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
  falar(obrelaId, abertura + pergunta(nomeDaObrela(ant), primeira), {
    semMemoria: true,
    ordensPedidas: ordens,
  })
}

type RespostaDaOrdem = {
  responder: () => void
  /** O que ele pede à Obrela na mesma mensagem; vazio quando ele só responde à pergunta. */
  resto: string
  /** Quando ele respondeu a outra pergunta do aplicativo, e esta continua aberta. */
  repetir: () => void
  /** Depois desta, ele leu a de uma mensagem à espera: o "sim" é dela. */
  antesDeUmEnvio: boolean
}

/** O que fazer com uma mensagem dele enquanto uma ordem espera o sim; a que diz outra coisa a larga, e ele lê isso. */
export function respostaDaPergunta(
  canal: string,
  texto: string,
  salvarOrdem: Colonia['salvarOrdem'],
): RespostaDaOrdem | undefined {
  const aberta = perguntaAberta(canal)
  if (!aberta) return undefined
  const { ant, ordens, clara, deuTempo, antesDeUmEnvio } = aberta
  const [ordem = '', ...outras] = ordens
  const repetir = () => perguntarPelasOrdens(canal, ordens)
  const responderCom = (responder: () => void, resto: string) => ({
    responder,
    resto,
    repetir,
    antesDeUmEnvio,
  })
  const ler = (dito: string) => lerSimOuNao(dito, 'ordem', nomesDaObrela(ant))
  const resposta = ler(texto)
  if (!resposta) {
    const [, primeira = '', seguinte = ''] = SIM_E_MAIS.exec(texto) ?? []
    return ler(primeira)?.sim
      ? responderCom(() => perguntarPelasOrdens(canal, ordens, COM_OUTRA_FRASE), seguinte)
      : responderCom(() => falar(canal, larguei(canal, ordens)), texto)
  }

  const { sim, resto } = resposta
  if (sim && !clara && !(deuTempo && FALA_DA_ORDEM.test(texto)))
    return responderCom(() => perguntarPelasOrdens(canal, ordens, EM_DUVIDA), resto && texto)
  return responderCom(() => {
    falar(canal, sim ? gravar(canal, ordem, salvarOrdem) : 'Está bem: não gravei essa ordem.')
    perguntarPelasOrdens(canal, outras)
  }, resto)
}

function gravar(canal: string, ordem: string, salvarOrdem: Colonia['salvarOrdem']): string {
  if (salvarOrdem(canal, ordem) === 'gravada') return gravei(canal, ordem)
  return `${store.nomeDe(canal)} já tinha essa ordem, e nada mudou.`
}

/** Vale até a próxima mensagem dele. Um "sim" só é claro quando ninguém lhe perguntou nada depois dela. */
function perguntaAberta(canal: string): Pergunta | undefined {
  const ant = store.getAnt(canal)
  if (!ant?.hired) return undefined
  const mensagens = store.listMessages(canal)
  const ultimaDele = mensagens.findLastIndex(({ from, via }) => from.kind === 'gestor' && !via)
  const feita = mensagens.findLast(({ ordensPedidas }, i) => i > ultimaDele && ordensPedidas)
  if (!feita?.ordensPedidas) return undefined
  const depois = mensagens.slice(mensagens.indexOf(feita) + 1)
  const deuTempo = deuParaLer(feita)
  return {
    ant,
    ordens: feita.ordensPedidas,
    deuTempo,
    clara: deuTempo && !depois.some(perguntaAlgo),
    antesDeUmEnvio: depois.some(({ envioPedido }) => envioPedido),
  }
}
