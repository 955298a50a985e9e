import { descreverExpediente } from '#shared/expediente'
import { store } from '../store/store'
import { primeirosCaracteres } from '../store/texto'
import type {
  DetalhesDaExecucao,
  Execucao,
  RespostaDaColega,
  ResultadoDaTarefa,
  TarefaAgendada,
} from './contratos'
import { explicarFalha } from './execucao/falhas'
import { MODELO_DE_LEITURA_PADRAO, modeloLeDocumentos, SEM_LEITURA } from './execucao/modelos'
import { conferirAfirmacaoDaAgenda } from './execucao/relato'
import type { Ferrolho } from './guarda/ferrolho'
import { promptDeApresentacao } from './prompt/apresentacao'
import { fichaDaEmpresa } from './prompt/fichas'
import {
  pedidoComAnexos,
  pedidoDaColega,
  pedidoDaTarefaAgendada,
  pedidoDoGestorNoGrupo,
} from './prompt/prompt-do-pedido'
import { LIMITE_FILA_DO_GESTOR } from './raia'
import type { AntRuntime } from './runtime'

/** O gestor no chat dela: todo pedido termina com uma mensagem dela no canal. */
export async function handleManagerMessage(
  runtime: AntRuntime,
  texto: string,
  anexos: string[],
  turno?: string,
): Promise<void> {
  const raia = runtime.raiaDoGestor
  if (raia.cheia()) {
    runtime.say(
      `Estou com ${raia.naFila} pedidos seus na fila e não vou pegar este agora — senão eu atropelo o que já está andando. Assim que eu vencer a fila, mande de novo.`,
    )
    runtime.log('erro', `Fila do gestor cheia (${LIMITE_FILA_DO_GESTOR}): recusei o pedido novo.`)
    return
  }
  if (raia.ocupada) runtime.events.onAtividade(runtime.ant.id, avisoDeEspera(raia.naFila))
  await raia.entrar(() => atenderOGestorNoChat(runtime, texto, anexos, turno))
}

const avisoDeEspera = (naFila: number): string =>
  naFila === 0
    ? 'terminando a tarefa de agora — o seu pedido é o próximo'
    : `na fila: ${naFila + 1} pedidos seus esperando a vez`

async function atenderOGestorNoChat(
  runtime: AntRuntime,
  texto: string,
  anexos: string[],
  turno?: string,
): Promise<void> {
  try {
    if (anexos.length > 0 && !abreAnexos(runtime)) {
      recusarAnexos(runtime, anexos.length)
      return
    }
    const detalhes: DetalhesDaExecucao = { leArquivo: anexos.length > 0, ...(turno && { turno }) }
    const execucao = await runtime.runAteTerminar(pedidoComAnexos(texto, anexos), 'gestor', detalhes)
    postar(runtime, execucao, conferirAfirmacaoDaAgenda(runtime, execucao))
  } catch (erro) {
    const { paraOGestor, resumo, tecnico } = explicarFalha(erro)
    runtime.log('erro', resumo, tecnico)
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
    `Recebi ${oQue}, mas não consigo abrir arquivo: a **leitura de documento está desligada** para mim no painel (*modelo de leitura: nenhum*).

Se quiser que eu analise documento, escolha um modelo de leitura para mim no painel. Se preferir não gastar com isso, cole o conteúdo aqui como texto que eu trabalho nele agora.`,
  )
  runtime.log('erro', `Anexo recusado: o modelo ${modelo} não aceita documento nem imagem.`)
}

/** Uma colega, ou o gestor em um grupo do aplicativo. Só o pedido dele espera a vez na raia. */
export async function receberDeObrela(
  runtime: AntRuntime,
  origemNome: string,
  mensagem: string,
  doGestor: boolean,
  travaDeQuemChamou?: Ferrolho,
  audiosDeQuemChamou?: number[],
): Promise<RespostaDaColega> {
  const { name } = runtime.ant
  const raia = runtime.raiaDoGestor
  if (!runtime.isRunning()) return recusa(`${name} está fora do expediente agora e não pôde responder.`)
  if (doGestor) {
    if (raia.cheia())
      return recusa(`${name} está com ${raia.naFila} pedidos do gestor na fila e não pegou este agora.`)
    const pedido = pedidoDoGestorNoGrupo(mensagem)
    return respostaDela(name, await raia.entrar(() => runtime.run(pedido, 'gestor')))
  }
  const herdados = audiosDeQuemChamou && audiosValidos(audiosDeQuemChamou)
  const execucao = await runtime.run(pedidoDaColega(origemNome, mensagem), 'colega', {
    ...(travaDeQuemChamou?.motivo && {
      travaDeQuemChamou: { trava: { ...travaDeQuemChamou }, quem: origemNome },
    }),
    ...(herdados && { audiosDoGestor: herdados }),
  })
  return respostaDela(name, execucao, herdados)
}

const recusa = (texto: string): RespostaDaColega => ({ texto, leuDeSistema: false })

export const audiosValidos = (numeros: number[]): number[] => [
  ...new Set(numeros.filter((numero) => Number.isInteger(numero) && numero >= 1)),
]

function respostaDela(nome: string, execucao: Execucao, herdados?: number[]): RespostaDaColega {
  const { ok, texto, leuDeSistema, travaDeSaida, conteudoDeAudio } = execucao
  const audios = new Set([...(conteudoDeAudio ?? []), ...(herdados ?? [])])
  return {
    texto: ok ? texto : `${nome} não conseguiu concluir e mandou este recado: "${texto}"`,
    leuDeSistema: leuDeSistema === true,
    ...(travaDeSaida && { trava: travaDeSaida }),
    ...((conteudoDeAudio || herdados) && { conteudoDeAudio: [...audios].sort((a, b) => a - b) }),
  }
}

/** Fora da raia: a hora combinada não espera a conversa dele no chat. */
export async function rodarTarefaAgendada(
  runtime: AntRuntime,
  { pedido, atrasada, marcadaPara, chatDoGestor }: TarefaAgendada,
): Promise<ResultadoDaTarefa> {
  const agora = new Date().toLocaleTimeString('pt-BR', { hour: '2-digit', minute: '2-digit' })
  const prompt = pedidoDaTarefaAgendada(pedido, { marcadaPara, agora, atrasada })
  const execucao = await runtime.runAteTerminar(prompt, 'gestor', {
    semHumano: true,
    ehDoGestor: chatDoGestor !== '',
    ...(chatDoGestor && { chatId: chatDoGestor }),
  })
  const { ok, texto } = execucao
  if (!ok) {
    runtime.log('erro', `Tarefa agendada não concluída: ${primeirosCaracteres(texto, 140)}`)
    return { ok, texto }
  }
  postar(runtime, execucao)
  const sufixo = atrasada ? ' — com atraso, e a mensagem diz isso' : ''
  runtime.log('tarefa-concluida', `Tarefa agendada (${marcadaPara}) concluída${sufixo}.`)
  return { ok, texto }
}

/** Quem chama confere e grava antes se ela já se apresentou. */
export async function apresentar(runtime: AntRuntime): Promise<void> {
  if (runtime.apresentando) return
  if (!runtime.isRunning()) {
    runtime.apresentacaoPendente = true
    runtime.log(
      'tarefa-concluida',
      `Contratada fora do expediente (${descreverExpediente(runtime.ant.schedule)}) — vou me apresentar quando começar a trabalhar.`,
    )
    return
  }
  runtime.apresentacaoPendente = false
  runtime.apresentando = true
  try {
    const { id, name } = runtime.ant
    const execucao = await runtime.run(promptDeApresentacao(name, fichaDaEmpresa(runtime)), 'gestor')
    if (!execucao.ok) {
      runtime.log('erro', `Não consegui me apresentar: ${primeirosCaracteres(execucao.texto, 120)}`)
      return
    }
    runtime.say(execucao.texto)
    store.marcarApresentada(id)
    runtime.atualizarAnt({ ...runtime.ant, apresentou: true })
  } finally {
    runtime.apresentando = false
  }
}

function postar(runtime: AntRuntime, execucao: Execucao, texto = execucao.texto): void {
  const { leuDeSistema, arquivos, conteudoDeAudio } = execucao
  runtime.say(texto, {
    semMemoria: leuDeSistema === true,
    ...(arquivos && { arquivos }),
    ...(conteudoDeAudio && { conteudoDeAudio }),
  })
}
