import { falaParaOGestor, juntarLote } from '#main/agents/entradas/whatsapp/lote'
import { ondeFoiEscrita } from '#main/agents/entradas/whatsapp/onde'
import { comQuemContinua } from '#main/agents/entradas/whatsapp/passe'
import { lembrarChegada } from '#main/agents/memoria/conversas'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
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
  const pedido = { chatId, slot, por: 'obrela', obrelaId: obrela?.id, motivo, prometido: true } as const
  if (!passarConversaParaHumano(pedido).ok) return false
  if (obrela) {
    deixarRecado(obrela.id, 'Recado de um cliente', textoDoRecado(recebida), {
      deFora: true,
      deContato: true,
      citaContatos: true,
    })
    lembrarDoPedido(getRuntime(obrela.id), recebida)
  }
  const texto = comQuemContinua('Registrei o seu recado.')
  semEsperar(avisarQuemEscreveu(recebida, texto, NAO_CONFIRMEI, 'aviso-da-passagem'), NAO_CONFIRMEI)
  return true
}

/** Devolvida a conversa, é deste pedido que ele vai falar com ela. */
function lembrarDoPedido(runtime: AntRuntime, recebida: Recebida): void {
  const { de, chatId, texto, escritaEm, audioTranscrito = false } = recebida
  const quemCurta = quemEscreveu(runtime, de, chatId).curta
  lembrarChegada(runtime.conversas, recebida, {
    origem: ondeFoiEscrita(chatId),
    quemCurta,
    texto,
    escritaEm,
    audioTranscrito,
  })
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
