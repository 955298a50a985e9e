import { chaveDaConversa } from '#main/agents/fila/conversa'
import { criarCorrenteDeEntrega } from '#main/agents/fila/corrente'
import { consumiuTokenDoGestor } from '#main/gestor/token/aprovacoes'
import type { EventoWhatsApp } from '#main/integrations/eventos-do-whatsapp'
import { aplicativoFechando } from '#main/plataforma/ciclo/ciclo'
import { pilotoBloqueia } from '#main/whatsapp/piloto'
import { entregarMensagem } from './entrega'
import { mostrarNoFeed } from './feed'
import { guardarNoHistorico } from './grupo'
import { buscarMidia, type Complemento } from './midia'
import { aindaPodeSeguir, estaComHumano, slotDesconhecido } from './portoes'
import { lerRecebida, type Recebida } from './recebida'
import { mensagemNova } from './vistas'

const correnteDeEntrega = criarCorrenteDeEntrega((erro) =>
  console.error('[entrega] falha ao entregar mensagem às Obrelas:', erro),
)

/** O caminho de toda mensagem que chega, pelo relay ou pelo webhook. Não espera por nada. */
export function onWahaMessage(evento: EventoWhatsApp): void {
  if (slotDesconhecido(evento.slot)) return
  if (!mensagemNova(evento.id)) return
  // Antes do feed: um código do autenticador não fica escrito em lugar nenhum.
  if (consumiuTokenDoGestor(evento)) return
  const recebida = lerRecebida(evento)

  // Antes dos portões: o gestor vê até o que ninguém vai atender.
  mostrarNoFeed(recebida)
  guardarNoHistorico(recebida)

  // Ninguém terminaria o atendimento, e na troca de conta a chave já é a de outra empresa.
  if (aplicativoFechando()) return
  if (estaComHumano(recebida)) return
  if (pilotoBloqueia(recebida.chatId, recebida.slot)) return

  // A mídia é pedida já; só a entrega espera pelas mensagens anteriores da conversa.
  const midia = buscarMidia(recebida)
  correnteDeEntrega.encadear(chaveDaConversa(recebida), () => entregarNaVez(recebida, midia))
}

async function entregarNaVez(recebida: Recebida, midia: Promise<Complemento>): Promise<void> {
  const completa = { ...recebida, ...(await midia) }
  if (aindaPodeSeguir(completa, 'entrega')) await entregarMensagem(completa)
}
