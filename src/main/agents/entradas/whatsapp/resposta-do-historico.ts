import { registrarQueNaoAtendeu } from '#main/agents/entradas/no-relatorio'
import { run } from '#main/agents/execucao/execucao'
import { porQueEstaParada } from '#main/agents/execucao/parada'
import { type PedidoDoHistorico, pedidoDoHistorico } from '#main/agents/prompt/whatsapp/resposta-do-historico'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { limparNomeExibido } from '#main/agents/terceiros/remetente'
import type { Conversa } from '#main/base/conversa'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { nomeLimpoDoGrupo } from './onde'

/** Fora da fila. Os trechos são conversa alheia: a execução já começa presa a este grupo. */
export async function responderDoHistorico(
  runtime: AntRuntime,
  pergunta: Omit<PedidoDoHistorico, 'grupo'> & Conversa,
): Promise<PorQueParou | undefined> {
  const { chatId, slot, trechos } = pergunta
  if (trechos.length === 0) return undefined
  if (!runtime.isRunning()) return porQueEstaParada(runtime.ant)

  const grupo = nomeLimpoDoGrupo(chatId)
  const de = limparNomeExibido(pergunta.de) || 'alguém'
  const pedido = pedidoDoHistorico({ ...pergunta, grupo, de })
  const execucao = await run(runtime, pedido, { tipo: 'historico-do-grupo', chatId, slot })
  if (!execucao.ok) {
    registrarQueNaoAtendeu(runtime, 'falha', `Não consegui responder no grupo "${grupo}"`, execucao)
    return execucao.parou
  }
  runtime.log(
    'whatsapp-recebido',
    'contato',
    execucao.respondeuAoChat
      ? `Grupo "${grupo}": respondi do histórico (${trechos.length} trecho(s) consultado(s)).`
      : `Grupo "${grupo}": achei ${trechos.length} trecho(s) parecido(s) no histórico, mas nada respondia a pergunta — não respondi.`,
  )
  return undefined
}
