import { paradaParaOGestor } from '#main/agents/execucao/parada'
import { foiAoCelularDele, pedeAprovacao } from '#main/agents/memoria/recados'
import { avisoEspacado } from '#main/base/aviso-espacado'
import { semEsperar } from '#main/base/sem-esperar'
import { palavrasDe } from '#main/base/texto'
import { ehFalaDele, perguntaAlgo } from '#main/colonia/sim-do-envio'
import { store } from '#main/store/store'
import { roteiroDoNumero } from '#shared/atendimento'
import { comoChamar } from '#shared/chamada'
import { MINUTOS_DA_CONVERSA_DO_GESTOR } from '#shared/gestor'
import { ehRecado, type HillMessage } from '#shared/mensagens'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { oQueFaltaNoWhatsApp } from './acesso'
import { avisarQuemEscreveu } from './aviso-do-aplicativo'
import type { Recebida } from './recebida'

const NAO_RESPONDI = '[gestor] não consegui dizer a ele, no WhatsApp, por que ninguém respondeu:'

/** Depois disto, o "pode" dele já é de outro assunto. */
const PRAZO_DA_PERGUNTA_MS = 2 * 86_400_000

/** O último recado de uma Obrela a que ele não respondeu. */
export type PerguntaAberta = { ant: Ant; pergunta: HillMessage; noCelular: boolean }

const deVezEmQuando = avisoEspacado()

/** Longe do computador ele não vê os avisos, e esperaria uma resposta que não vem. Sem motivo, faltou chamar alguém. */
export function responderPeloAplicativo(recebida: Recebida, motivo?: string): void {
  const texto = motivo ?? [oMenuNaoResponde(recebida), quemChamar()].filter(Boolean).join(' ')
  if (texto)
    deVezEmQuando(() => semEsperar(avisarQuemEscreveu(recebida, texto, NAO_RESPONDI), NAO_RESPONDI), texto)
}

/** Ele experimenta o menu que montou, e do próprio número não o vê. */
const oMenuNaoResponde = ({ texto, slot }: Recebida): string | undefined =>
  palavrasDe(texto).includes('menu') && roteiroDoNumero(store.getConfigAtendimento(), slot).ativo
    ? 'O menu só responde aos clientes, e este número é o seu: para experimentar, escreva de outro.'
    : undefined

function quemChamar(): string | undefined {
  const ant = quemEleDeveChamar()
  if (!ant) return undefined
  return trabalha(ant)
    ? `Para falar com a ${nomeDaObrela(ant)} por aqui, comece a mensagem com o nome dela: "${comoChamar(ant, store.listAnts())}, …".`
    : paradaParaOGestor(ant)
}

/** Um "pode" sem nome é, quase sempre, para quem lhe perguntou algo. */
function quemEleDeveChamar(): Ant | undefined {
  const podem = store.listAnts().filter((ant) => ant.hired && !oQueFaltaNoWhatsApp(ant))
  const trabalhando = podem.filter(trabalha)
  return (
    quemEsperaPorEle(podem, pedeAprovacao) ??
    quemEsperaPorEle(trabalhando, ehRecado) ??
    trabalhando[0] ??
    podem[0]
  )
}

const trabalha = ({ status }: Ant): boolean => status === 'trabalhando'

/** A do recado mais novo a que ele ainda não respondeu. */
const quemEsperaPorEle = (ants: Ant[], conta: (mensagem: HillMessage) => boolean): Ant | undefined =>
  quaisEsperamPorEle(ants, conta)[0]?.ant

/** As que lhe perguntaram algo e ainda não ouviram dele nada, da última à primeira. */
export function quemLhePerguntou(): PerguntaAberta[] {
  const desde = (prazo: number) => new Date(Date.now() - prazo).toISOString()
  const [doRecado, daConversa] = [desde(PRAZO_DA_PERGUNTA_MS), desde(MINUTOS_DA_CONVERSA_DO_GESTOR * 60_000)]
  const podem = store.listAnts().filter((ant) => ant.hired && !oQueFaltaNoWhatsApp(ant))
  return quaisEsperamPorEle(podem, (mensagem) => {
    // "Posso ajudar em mais alguma coisa?" não espera resposta por dias.
    const espera = ehRecado(mensagem) || mensagem.envioPedido !== undefined
    return mensagem.createdAt > (espera ? doRecado : daConversa) && perguntaAlgo(mensagem)
  })
}

function quaisEsperamPorEle(ants: Ant[], conta: (mensagem: HillMessage) => boolean): PerguntaAberta[] {
  const esperas = ants.flatMap((ant) => {
    const conversa = store.listMessages(ant.id)
    const ultimaDele = conversa.findLastIndex(ehFalaDele)
    const pergunta = conversa.findLast((uma, i) => i > ultimaDele && !uma.resolvida && conta(uma))
    return pergunta ? [{ ant, pergunta, noCelular: foiAoCelularDele(pergunta) }] : []
  })
  return esperas.toSorted((a, b) => b.pergunta.createdAt.localeCompare(a.pergunta.createdAt))
}
