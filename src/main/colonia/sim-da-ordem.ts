import type { Colonia } from '#main/agents/runtime/contratos'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { paraQuemVale } from '#main/store/equipe/para-quem-vale'
import { store } from '#main/store/store'
import { publicarMensagem } from '#main/tela/mensagens'
import { normalizarParaComparar } from '#shared/comparar'
import { O_TALVIM } from '#shared/mensagens'
import { nomeDaObrela } from '#shared/obrelas'

type Pergunta = { ordens: readonly string[]; clara: boolean }

/** Ninguém lê uma ordem em menos do que isto: era outro clique, ou a resposta a outra coisa. */
const TEMPO_DE_LER_MS = 1_000

const SIM = new Set([
  ...['sim', 's', 'ok', 'okay', 'claro', 'certo', 'isso', 'isso mesmo', 'sim isso mesmo', 'confirmo'],
  ...['confirmado', 'pode', 'pode sim', 'sim pode', 'pode gravar', 'sim pode gravar', 'grave', 'sim grave'],
])
const NAO = new Set(['nao', 'n', 'nao grave', 'nao pode', 'nao quero', 'nao gravar'])

const EM_DUVIDA = 'Não deu para saber se o seu “sim” era para esta pergunta, então pergunto de novo.\n\n'

const pergunta = (nome: string, ordem: string): string =>
  `${nome} pediu para gravar esta ordem permanente, que passa a valer sempre:

«${ordem}»

Ela tinha à vista o que outras pessoas escreveram: confira se a regra é mesmo sua. Só gravo se a sua próxima mensagem aqui for um “sim”.`

const gravei = (obrelaId: string, ordem: string): string =>
  `Gravei esta ordem permanente de ${store.nomeDe(obrelaId)}:

«${ordem}»

${paraQuemVale(obrelaId, store.listAnts())}`

/** A pergunta fica guardada na própria mensagem: quem fecha o aplicativo ainda a encontra, com o mesmo texto. */
export function perguntarPelasOrdens(obrelaId: string, novas: readonly string[], abertura = ''): void {
  const ordens = [...new Set([...(perguntaAberta(obrelaId)?.ordens ?? []), ...novas])]
  const [primeira] = ordens
  const ant = store.getAnt(obrelaId)
  if (!ant?.hired || !primeira) return
  falar(obrelaId, abertura + pergunta(nomeDaObrela(ant), primeira), ordens)
}

/** O que fazer com uma mensagem dele que só responde à pergunta; a que diz outra coisa é para a Obrela, e a larga. */
export function respostaDaPergunta(
  canal: string,
  texto: string,
  salvarOrdem: Colonia['salvarOrdem'],
): (() => void) | undefined {
  const aberta = perguntaAberta(canal)
  const dita = texto.includes('?') ? '' : normalizarParaComparar(texto)
  if (!aberta || !(SIM.has(dita) || NAO.has(dita))) return undefined

  const [ordem = '', ...outras] = aberta.ordens
  return () => {
    if (SIM.has(dita) && !aberta.clara) return perguntarPelasOrdens(canal, aberta.ordens, EM_DUVIDA)
    falar(canal, SIM.has(dita) ? gravar(canal, ordem, salvarOrdem) : 'Está bem: não gravei essa ordem.')
    perguntarPelasOrdens(canal, outras)
  }
}

function gravar(canal: string, ordem: string, salvarOrdem: Colonia['salvarOrdem']): string {
  if (salvarOrdem(canal, ordem) === 'gravada') return gravei(canal, ordem)
  return `${store.nomeDe(canal)} já tinha essa ordem, e nada mudou.`
}

/** Vale até a próxima mensagem dele. Um "sim" só é claro quando nada chegou depois dela. */
function perguntaAberta(canal: string): Pergunta | undefined {
  if (!store.getAnt(canal)?.hired) return undefined
  const mensagens = store.listMessages(canal)
  const ultimaDele = mensagens.findLastIndex(({ from, via }) => from.kind === 'gestor' && !via)
  const feita = mensagens.findLast(({ ordensPedidas }, i) => i > ultimaDele && ordensPedidas)
  if (!feita?.ordensPedidas) return undefined
  const foiLida = Date.now() - Date.parse(feita.createdAt) >= TEMPO_DE_LER_MS
  return { ordens: feita.ordensPedidas, clara: feita === mensagens.at(-1) && foiLida }
}

/** Fora da memória dela: o texto de um estranho não pode voltar por aqui. */
function falar(canal: string, text: string, ordensPedidas?: string[]): void {
  publicarMensagem(novaMensagem({ channelId: canal, from: O_TALVIM, text, semMemoria: true, ordensPedidas }))
}
