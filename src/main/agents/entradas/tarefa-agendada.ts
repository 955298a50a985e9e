import { runAteTerminar } from '#main/agents/execucao/continuacao'
import { resolverAcesso } from '#main/agents/guarda/acesso'
import { podeResponderNesteNumero } from '#main/agents/guarda/concessoes'
import { enviarTexto } from '#main/agents/kit/whatsapp/saida'
import { lembrarEnvio } from '#main/agents/memoria/conversas'
import { leuDaEmpresa, type MarcasDeFora, marcasDeFora } from '#main/agents/origens/ferrolho'
import { pedidoDaTarefaAgendada } from '#main/agents/prompt/prompt-do-pedido'
import type { ResultadoDaTarefa, TarefaAgendada } from '#main/agents/runtime/contratos'
import { mandaramParar } from '#main/agents/runtime/interrupcoes'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { primeirasFrases } from '#main/base/texto'
import { ehAConversaDoGestor, faltaNoCelular } from '#main/whatsapp/celular-dele'
import { SLOT_PADRAO } from '#shared/numeros'
import { nomeDaObrela } from '#shared/obrelas'
import type { DesfechoDaTarefa } from '#shared/tarefas'
import { CAMINHOS, CONTROLES, TELAS } from '#shared/telas'
import { pedirDecisoes, postar } from './postar'
import { emNomeDela, mandarSemLembrar, porQueNaoSaiu } from './whatsapp/envio'

type QualTarefa = Pick<TarefaAgendada, 'nome' | 'chatDoGestor'>

export const naoChegou = (porque: string): string => `O resultado não chegou ao seu WhatsApp: ${porque}`
const TROCOU = 'o seu celular foi trocado enquanto ela trabalhava.'
const SEM_CONFIRMACAO =
  'Não sei se o resultado chegou ao seu WhatsApp: o serviço não confirmou o envio. Confira no celular.'
const COMO_REPETIR = `Para tentar de novo, clique em "${CONTROLES.executarTarefa}", em ${CAMINHOS.automacoes}.`

/** Fora da raia: a hora combinada não espera a conversa dele no chat. */
export async function rodarTarefaAgendada(
  runtime: AntRuntime,
  {
    nome,
    pedido,
    atrasada,
    faltouInternet = false,
    aPedido = false,
    marcadaPara,
    chatDoGestor,
  }: TarefaAgendada,
): Promise<ResultadoDaTarefa> {
  const agora = new Date().toLocaleTimeString('pt-BR', { hour: '2-digit', minute: '2-digit' })
  const envia = podeResponderNesteNumero(resolverAcesso(runtime.ant))
  const prompt = pedidoDaTarefaAgendada(
    pedido,
    { marcadaPara, agora, atrasada, faltouInternet, aPedido },
    { chatDoGestor, envia },
  )
  const servido = { tipo: 'tarefa-agendada', dito: pedido, chatDoGestor } as const
  const execucao = await runAteTerminar(runtime, prompt, servido)
  const { ok, texto, parou, modeloRespondeu, travaDeSaida, jaFeito, nadaAContar } = execucao
  if (!ok) {
    const nadaFeito = jaFeito?.length === 0
    // A limpeza do WhatsApp interrompe tudo, e quem a pediu não pensava nesta tarefa.
    if (mandaramParar(parou) && parou !== 'limpa') return { ok, texto, nadaFeito, interrompida: true }
    runtime.log('falha', 'ninguem', `Tarefa agendada não concluída: ${primeirasFrases(texto, 140)}`)
    const nemComecou = modeloRespondeu === false
    return { ok, texto, nadaFeito, nemComecou, marcas: marcasDeFora(travaDeSaida, false) }
  }
  const qual = aPedido ? 'a seu pedido, fora da agenda' : marcadaPara
  if (nadaAContar && !execucao.respondeuAoChat) {
    pedirDecisoes(runtime, execucao, { servido })
    runtime.log('tarefa-concluida', 'ninguem', `Tarefa agendada (${qual}) concluída, sem nada a contar.`)
    return { ok, texto: texto || 'Não havia nada a contar.', semNovidade: true }
  }
  // O resultado chega no meio de outras conversas, horas depois de ele a ter marcado.
  const entregue = `${titulo(runtime, nome)}\n\n${texto}`
  postar(runtime, execucao, entregue)
  let semEntrega: string | undefined
  if (chatDoGestor && !execucao.respondeuAoChat) {
    semEntrega = await porQueNaoChegou(runtime, chatDoGestor, entregue)
    if (semEntrega) runtime.log('falha', 'ninguem', semEntrega)
    else if (!travaDeSaida || !leuDaEmpresa(travaDeSaida)) {
      const conversa = { chatId: chatDoGestor, slot: SLOT_PADRAO }
      const { deContato, deFora } = marcasDeFora(travaDeSaida, undefined)
      lembrarEnvio(runtime.conversas, conversa, texto, { deContato, deFora })
    }
  }
  // Ao celular, também: primeiro o resultado, e só depois o que espera por ele.
  pedirDecisoes(runtime, execucao, { servido })
  const sufixo = atrasada ? ' — com atraso, e a mensagem diz isso' : ''
  runtime.log('tarefa-concluida', 'ninguem', `Tarefa agendada (${qual}) concluída${sufixo}.`)
  return { ok, texto, ...(semEntrega && { semEntrega }) }
}

/** Ele espera um relatório: o que houve com ele chega por onde ele o leria. Responde se o celular dele soube. */
export function contarQueNaoFicouPronta(
  runtime: AntRuntime,
  tarefa: QualTarefa,
  porque: string,
  marcas: MarcasDeFora = {},
): Promise<boolean> {
  runtime.say(naoFicouPronta(runtime, tarefa, porque), marcas)
  return contarNoCelular(runtime, tarefa, { ok: false, resumo: porque })
}

/** Só o que houve: o resultado que não chegou está na conversa dela. */
export async function contarNoCelular(
  runtime: AntRuntime,
  tarefa: QualTarefa,
  { ok, resumo }: Pick<DesfechoDaTarefa, 'ok' | 'resumo'>,
): Promise<boolean> {
  const { nome, chatDoGestor } = tarefa
  if (!ehAConversaDoGestor(chatDoGestor)) return false
  const aviso = ok
    ? `${titulo(runtime, nome)} ficou pronta, e faltou internet para mandar o resultado. Ele está na nossa conversa, no ${TELAS.obreleiro}.`
    : naoFicouPronta(runtime, tarefa, resumo)
  return !(await mandarSemLembrar(runtime, { chatId: chatDoGestor, slot: SLOT_PADRAO }, aviso))
}

/** No celular, todas escrevem na mesma conversa. */
const titulo = ({ ant }: AntRuntime, nome: string): string =>
  `**${nome}** (tarefa agendada de ${nomeDaObrela(ant)})`

const naoFicouPronta = (runtime: AntRuntime, { nome }: QualTarefa, porque: string): string =>
  `${titulo(runtime, nome)} não ficou pronta.\n\n${porque}\n\n${COMO_REPETIR}`

/** O ferrolho não segura esta entrega: o destino é o que ele escolheu no computador, e não o modelo. */
async function porQueNaoChegou(
  runtime: AntRuntime,
  chatDoGestor: string,
  texto: string,
): Promise<string | undefined> {
  if (!ehAConversaDoGestor(chatDoGestor)) return naoChegou(faltaNoCelular()?.porque ?? TROCOU)
  const saida = await enviarTexto({ ...emNomeDela(runtime), para: chatDoGestor, slot: SLOT_PADRAO }, texto)
  if (saida.desfecho === 'enviado') return undefined
  if (saida.desfecho === 'nao-confirmado') return SEM_CONFIRMACAO
  return naoChegou(faltaNoCelular()?.porque ?? porQueNaoSaiu(saida))
}
