import { paradaParaOGestor } from '#main/agents/execucao/parada'
import { pedeAprovacao } from '#main/agents/memoria/recados'
import { avisoEspacado } from '#main/base/aviso-espacado'
import { semEsperar } from '#main/base/sem-esperar'
import { palavrasDe } from '#main/base/texto'
import { store } from '#main/store/store'
import { roteiroDoNumero } from '#shared/atendimento'
import { comoChamar } from '#shared/chamada'
import { ehRecado, type HillMessage } from '#shared/mensagens'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { avisarQuemEscreveu } from './aviso-do-aplicativo'
import { quaisEsperamPorEle, quaisRespondemAEle } from './perguntas-abertas'
import type { Recebida } from './recebida'

const NAO_RESPONDI = '[gestor] não consegui dizer a ele, no WhatsApp, por que ninguém respondeu:'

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
  const podem = quaisRespondemAEle()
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
