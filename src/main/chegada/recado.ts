import { lembrarDaChegada } from '#main/agents/entradas/whatsapp/execucao-do-contato'
import { falaParaOGestor, juntarLote } from '#main/agents/entradas/whatsapp/lote'
import { comQuemContinua } from '#main/agents/entradas/whatsapp/passe'
import { apresentarRemetente } from '#main/agents/terceiros/remetente'
import { semEsperar } from '#main/base/sem-esperar'
import { deixarRecado } from '#main/colonia/colonia'
import { getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { passarConversaParaHumano } from '#main/whatsapp/passes'
import { TELAS } from '#shared/telas'
import { atendenteDoMenu } from './atendente'
import { avisarQuemEscreveu } from './aviso-do-aplicativo'
import type { Recebida } from './recebida'

const NAO_CONFIRMEI = '[recado] não consegui dizer ao contato que o recado foi registrado:'

/** O que o cliente escreve depois de lhe pedirem um recado, mesmo que o menu tenha sido desligado. */
export function receberRecado(recebida: Recebida): boolean {
  return store.recolherRecado(recebida, recebida.texto) && entregarRecado(recebida)
}

/** Ele vai a uma pessoa, com o que escreveu, e lê isso. Falso quando não deu para reservar a conversa. */
export function entregarRecado(recebida: Recebida): boolean {
  const { chatId, slot } = recebida
  const obrela = atendenteDoMenu(slot) ?? store.obrelaDoAtendimento()
  const motivo = 'Deixou um recado.'
  const pedido = { chatId, slot, por: 'obrela', obrelaId: obrela?.id, motivo } as const
  if (!passarConversaParaHumano(pedido).ok) return false
  if (obrela) {
    deixarRecado(obrela.id, 'Recado de um cliente', textoDoRecado(recebida), { citaContatos: true })
    // Devolvida a conversa, é deste pedido que ele vai falar com ela.
    lembrarDaChegada(getRuntime(obrela.id), recebida)
  }
  const texto = comQuemContinua('Registrei o seu recado.')
  semEsperar(avisarQuemEscreveu(recebida, texto, NAO_CONFIRMEI, 'aviso-da-passagem'), NAO_CONFIRMEI)
  return true
}

function textoDoRecado(recebida: Recebida): string {
  const { quem, chatId, texto, escritaEm, tipo, audioTranscrito } = recebida
  // Sem legenda, o texto de uma mídia já é o rótulo dela.
  const rotulo = tipo && !audioTranscrito && texto !== `[${tipo}]` ? [`[${tipo}]`] : []
  const remetente = apresentarRemetente({ nomeExibido: quem, chatId })
  const fala = { texto: [...rotulo, juntarLote([recebida])].join('\n'), escritaEm }
  return `${falaParaOGestor(remetente, chatId, fala)}

A conversa está com você: responda pelo WhatsApp da empresa no seu celular. Para as Obrelas voltarem a atender este contato, devolva a conversa no canal WhatsApp do ${TELAS.obreleiro}.`
}
