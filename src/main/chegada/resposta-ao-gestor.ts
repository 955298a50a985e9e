import { paradaParaOGestor } from '#main/agents/execucao/parada'
import { avisoEspacado } from '#main/base/aviso-espacado'
import { semEsperar } from '#main/base/sem-esperar'
import { palavrasDe } from '#main/base/texto'
import { store } from '#main/store/store'
import { roteiroDoNumero } from '#shared/atendimento'
import { comoChamar } from '#shared/chamada'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { oQueFaltaNoWhatsApp } from './acesso'
import { avisarQuemEscreveu } from './aviso-do-aplicativo'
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

function quemEleDeveChamar(): Ant | undefined {
  const podem = store.listAnts().filter((ant) => ant.hired && !oQueFaltaNoWhatsApp(ant))
  return podem.find(trabalha) ?? podem[0]
}

const trabalha = ({ status }: Ant): boolean => status === 'trabalhando'
