import { reiniciarBuscaGrupo } from '#main/chegada/busca-do-grupo'
import { largarDecisoes } from '#main/decisoes/validade'
import { getSessionStatus, startSession } from '#main/integrations/whatsapp'
import { perguntar } from '#main/plataforma/perguntas/perguntas'
import { win } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { desvincular } from '#main/whatsapp/saidas'
import { lerVinculo } from '#main/whatsapp/vinculo'
import type { Atendentes } from '#shared/canais'
import { numeroLegivel, SLOT_PADRAO } from '#shared/numeros'
import { limparFeedLocalDoWhatsApp, limparNumeroExtra, limparRelatoriosAntigos } from './limpeza'
import { esquecerNumeroVinculado, vigiarPareamento } from './numero-vinculado'
import { O_QUE_A_TROCA_LEVA } from './textos'

export const canaisDaConexao = {
  'whatsapp:connect': conectar,
  'whatsapp:disconnect': desconectar,
} satisfies Atendentes

async function conectar(slot: number): Promise<string> {
  const vinculado = slot === SLOT_PADRAO ? lerVinculo() : null
  if (vinculado && !(await confirmarTrocaDeNumero(vinculado))) return getSessionStatus(slot)
  // Pode entrar outro celular, e o que esperava sairia por ele; o do principal é conferido.
  if (slot !== SLOT_PADRAO) largarDecisoes('sem-numero', slot)
  try {
    await startSession(slot)
  } finally {
    // O pedido que não teve resposta também pode ter aberto um QR.
    if (slot === SLOT_PADRAO) vigiarPareamento()
  }
  return getSessionStatus(slot)
}

async function confirmarTrocaDeNumero(numero: string): Promise<boolean> {
  const escolha = await perguntar({
    titulo: 'Conectar WhatsApp',
    mensagem: `Você já tem um WhatsApp vinculado (${numeroLegivel(numero)}).`,
    detalhe: O_QUE_A_TROCA_LEVA,
    tipo: 'aviso',
    botoes: ['Continuar', 'Cancelar'],
    padrao: 0,
    cancelar: 1,
    dona: win,
  })
  return escolha === 0
}

/** O que veio pelo número sai deste computador mesmo quando o serviço não o desconecta. */
async function desconectar(slot: number): Promise<string> {
  const [saida] = await Promise.allSettled([desvincular(slot)])
  if (slot === SLOT_PADRAO) limparFeedLocalDoWhatsApp('desconexao', 'feed-e-copias')
  else limparNumeroExtra(slot)
  if (slot === SLOT_PADRAO && saida.status === 'fulfilled') {
    esquecerNumeroVinculado()
    reiniciarBuscaGrupo()
  }
  await limparRelatoriosAntigos()

  if (saida.status === 'rejected') {
    // Depois da limpeza, que recolhe os avisos já mostrados.
    notify(
      'O WhatsApp continua vinculado',
      'Apaguei deste computador o que veio dele, mas as mensagens continuam chegando. Tente desconectar de novo.',
    )
    throw saida.reason
  }
  return getSessionStatus(slot)
}
