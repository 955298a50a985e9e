import { runAteTerminar } from '#main/agents/execucao/continuacao'
import { explicarFalha } from '#main/agents/execucao/explicacao-da-falha'
import { MODELO_DE_LEITURA_PADRAO, modeloLeDocumentos, SEM_LEITURA } from '#main/agents/execucao/modelos'
import { conferirAfirmacaoDaAgenda } from '#main/agents/execucao/relato'
import type { Servido } from '#main/agents/origens/servido'
import { pedidoComAnexos } from '#main/agents/prompt/prompt-do-pedido'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { LIMITE_FILA_DO_GESTOR } from '#main/agents/runtime/runtime'
import { store } from '#main/store/store'
import { pedirDecisoes, postar } from './postar'

type VezDoGestor = {
  anexos?: readonly string[]
  turno?: string
  /** A mensagem dele, já guardada. */
  mensagem?: string
}

/** O gestor no chat dela: todo pedido termina com uma mensagem dela no canal. */
export async function handleManagerMessage(
  runtime: AntRuntime,
  texto: string,
  vez: VezDoGestor = {},
): Promise<void> {
  const raia = runtime.raiaDoGestor
  if (raia.cheia()) {
    runtime.say(
      `Estou com ${raia.naFila} pedidos seus na fila e não vou pegar este agora — senão eu atropelo o que já está andando. Assim que eu vencer a fila, mande de novo.`,
    )
    runtime.log('falha', 'ninguem', `Fila do gestor cheia (${LIMITE_FILA_DO_GESTOR}): recusei o pedido novo.`)
    return
  }
  if (raia.ocupada) runtime.events.onAtividade(runtime.ant.id, avisoDeEspera(raia.naFila))
  await raia.entrar(() => atenderOGestorNoChat(runtime, texto, vez))
}

const avisoDeEspera = (naFila: number): string =>
  naFila === 0
    ? 'terminando a tarefa de agora — o seu pedido é o próximo'
    : `na fila: ${naFila + 1} pedidos seus esperando a vez`

async function atenderOGestorNoChat(
  runtime: AntRuntime,
  dito: string,
  { anexos = [], turno, mensagem }: VezDoGestor,
): Promise<void> {
  try {
    if (anexos.length > 0 && !abreAnexos(runtime)) {
      recusarAnexos(runtime, anexos.length)
      return
    }
    const servido: Servido = { tipo: 'gestor-na-tela', dito, celular: store.chatDoGestor(), mensagem, turno }
    const leArquivo = anexos.length > 0
    const execucao = await runAteTerminar(runtime, pedidoComAnexos(dito, anexos), servido, { leArquivo })
    postar(runtime, conferirAfirmacaoDaAgenda(runtime, execucao), execucao.texto, mensagem)
    // Depois da resposta dela: o "sim" dele responde à última coisa que ele leu.
    pedirDecisoes(runtime, execucao, { servido })
  } catch (erro) {
    const { paraOGestor, resumo, tecnico } = explicarFalha(erro)
    runtime.log('falha', 'ninguem', resumo, tecnico)
    runtime.say(paraOGestor)
  }
}

function abreAnexos({ ant }: AntRuntime): boolean {
  return modeloLeDocumentos(ant.modelo ?? '') || ant.modeloLeitura?.trim() !== SEM_LEITURA
}

function recusarAnexos(runtime: AntRuntime, quantos: number): void {
  const oQue = quantos === 1 ? 'o arquivo' : `os ${quantos} arquivos`
  const modelo = runtime.ant.modelo?.trim() || MODELO_DE_LEITURA_PADRAO
  runtime.say(
    `Recebi ${oQue}, mas não consigo abrir arquivo: a **leitura de documento está desligada** para mim.

Se quiser que eu analise documento, peça ao suporte do Talvim para ligá-la. Se preferir não gastar com isso, cole o conteúdo aqui como texto que eu trabalho nele agora.`,
  )
  runtime.log('falha', 'ninguem', `Anexo recusado: o modelo ${modelo} não aceita documento nem imagem.`)
}
