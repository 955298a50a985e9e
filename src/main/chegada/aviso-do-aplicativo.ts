import { type Autoria, porQueNaoSaiu } from '#main/agents/entradas/whatsapp/envio'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import { colonia } from '#main/equipe/runtimes'
import type { Recebida } from './recebida'

/** O que o aplicativo diz a quem escreveu, sem nenhuma Obrela. Responde se saiu. */
export async function avisarQuemEscreveu(
  { chatId, slot }: Recebida,
  texto: string,
  etiquetaDaFalha: string,
  de: Autoria = 'aplicativo',
): Promise<boolean> {
  const saida = await enviarTexto({ de, para: chatId, slot }, texto)
  if (saida.desfecho === 'enviado') {
    colonia.contarEnvioAEquipe({ chatId, slot }, texto)
    return true
  }
  console.error(etiquetaDaFalha, porQueNaoSaiu(saida))
  return false
}
