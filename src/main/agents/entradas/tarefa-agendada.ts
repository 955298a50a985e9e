import { runAteTerminar } from '#main/agents/execucao/continuacao'
import { ehAConversaDoGestor } from '#main/agents/execucao/conversa-do-gestor'
import { resolverAcesso } from '#main/agents/guarda/acesso'
import { podeResponderNesteNumero } from '#main/agents/guarda/concessoes'
import { lembrarEnvio } from '#main/agents/memoria/conversas'
import { temConteudoDeContato } from '#main/agents/origens/ferrolho'
import { pedidoDaTarefaAgendada } from '#main/agents/prompt/prompt-do-pedido'
import type { ResultadoDaTarefa, TarefaAgendada } from '#main/agents/runtime/contratos'
import { mandaramParar } from '#main/agents/runtime/interrupcoes'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { primeirosCaracteres } from '#main/base/texto'
import { SLOT_PADRAO } from '#shared/numeros'
import { perguntarPelosEnvios, postar } from './postar'
import { enviarSemLembrar } from './whatsapp/envio'

/** Fora da raia: a hora combinada não espera a conversa dele no chat. */
export async function rodarTarefaAgendada(
  runtime: AntRuntime,
  { nome, pedido, atrasada, aPedido = false, marcadaPara, chatDoGestor }: TarefaAgendada,
): Promise<ResultadoDaTarefa> {
  const agora = new Date().toLocaleTimeString('pt-BR', { hour: '2-digit', minute: '2-digit' })
  const envia = podeResponderNesteNumero(resolverAcesso(runtime.ant), SLOT_PADRAO)
  const prompt = pedidoDaTarefaAgendada(
    pedido,
    { marcadaPara, agora, atrasada, aPedido },
    { chatDoGestor, envia },
  )
  const servido = { tipo: 'tarefa-agendada', dito: pedido, chatDoGestor } as const
  const execucao = await runAteTerminar(runtime, prompt, servido)
  const { ok, texto, parou } = execucao
  if (!ok) {
    if (mandaramParar(parou)) return { ok, texto, interrompida: true }
    runtime.log('erro', `Tarefa agendada não concluída: ${primeirosCaracteres(texto, 140)}`)
    return { ok, texto }
  }
  // O resultado chega no meio de outras conversas, horas depois de ele a ter marcado.
  const entregue = `**${nome}** (tarefa agendada)\n\n${texto}`
  postar(runtime, execucao, entregue)
  perguntarPelosEnvios(runtime, execucao, { servido })
  if (!execucao.respondeuAoChat && ehAConversaDoGestor(chatDoGestor)) {
    // O ferrolho não segura esta entrega: o destino é o que ele escolheu no computador, e não o modelo.
    const { travaDeSaida } = execucao
    const conversa = { chatId: chatDoGestor, slot: SLOT_PADRAO }
    if ((await enviarSemLembrar(runtime, conversa, entregue)) && !travaDeSaida?.sistema)
      lembrarEnvio(runtime.conversas, conversa, texto, { deContato: temConteudoDeContato(travaDeSaida) })
  }
  const sufixo = atrasada ? ' — com atraso, e a mensagem diz isso' : ''
  const qual = aPedido ? 'a seu pedido, fora da agenda' : marcadaPara
  runtime.log('tarefa-concluida', `Tarefa agendada (${qual}) concluída${sufixo}.`)
  return { ok, texto }
}
