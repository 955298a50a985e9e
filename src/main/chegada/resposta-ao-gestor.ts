import { paradaParaOGestor } from '#main/agents/execucao/parada'
import { pedeAprovacao } from '#main/agents/memoria/recados'
import { avisoEspacado } from '#main/base/aviso-espacado'
import { semEsperar } from '#main/base/sem-esperar'
import { store } from '#main/store/store'
import { comoChamar } from '#shared/chamada'
import { ehRecado, type HillMessage } from '#shared/mensagens'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { oQueFaltaNoWhatsApp } from './acesso'
import { avisarQuemEscreveu } from './aviso-do-aplicativo'
import type { Recebida } from './recebida'

const NAO_RESPONDI = '[gestor] não consegui dizer a ele, no WhatsApp, por que ninguém respondeu:'

const deVezEmQuando = avisoEspacado()

/** Longe do computador ele não vê os avisos, e esperaria uma resposta que não vem. Sem motivo, faltou chamar alguém. */
export function responderPeloAplicativo(recebida: Recebida, motivo?: string): void {
  const texto = motivo ?? quemChamar()
  if (texto)
    deVezEmQuando(() => semEsperar(avisarQuemEscreveu(recebida, texto, NAO_RESPONDI), NAO_RESPONDI), texto)
}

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
function quemEsperaPorEle(ants: Ant[], conta: (mensagem: HillMessage) => boolean): Ant | undefined {
  const esperas = ants.flatMap((ant) => {
    const conversa = store.listMessages(ant.id)
    const ultimaDele = conversa.findLastIndex(({ from }) => from.kind === 'gestor')
    const recado = conversa.findLast((mensagem, i) => i > ultimaDele && conta(mensagem))
    return recado ? [{ ant, desde: recado.createdAt }] : []
  })
  return esperas.toSorted((a, b) => b.desde.localeCompare(a.desde))[0]?.ant
}
