import {
  emOrdemNaConversa,
  falaNaConversaDoGestor,
  guardaConversaDoGestor,
} from '#main/agents/execucao/conversa-do-gestor'
import { lembrarAudioNaTabela } from '#main/agents/memoria/audios-do-gestor'
import { lembrarChegada } from '#main/agents/memoria/conversas'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { guardarTranscricao, indexarDocumento } from '#main/gestor/mandou/guardar'
import {
  marcadorDeArquivoNaoGuardado,
  marcadorDeAudio,
  temTextoDele,
  textoComDocumento,
} from '#main/gestor/mandou/marcadores'
import type { Chegada } from '#shared/mensagens'
import { SLOT_PADRAO } from '#shared/numeros'
import { aindaVale, type MensagemDoGestor } from './mensagem'

export type ChegadaRegistrada = {
  em: string
  /** Ela guarda o que ele manda. */
  guarda: boolean
  /** Só quando a mensagem ficou no canal. */
  idNoCanal?: string
  numeroDoAudio?: number | undefined
}

type LinhaDele = { texto: string; chegada: Chegada }

/** Toda mensagem passa pela cadeia, mesmo sem nada a gravar: o texto não pode ultrapassar o áudio que veio antes. */
export function registrarChegadaDoGestor(
  runtime: AntRuntime,
  mensagem: MensagemDoGestor,
): Promise<ChegadaRegistrada> {
  const em = new Date().toISOString()
  const reserva = { em, guarda: guardaConversaDoGestor(runtime) }
  return emOrdemNaConversa(runtime, () => gravarChegada(runtime, mensagem, em), reserva)
}

/** O que está no canal já é memória; dos áudios, lá só fica o número. */
export function lembrarForaDoCanal(
  runtime: AntRuntime,
  mensagem: MensagemDoGestor,
  { em, guarda, idNoCanal, numeroDoAudio }: ChegadaRegistrada,
): void {
  const { chatId, slot, texto, escritaEm, audioTranscrito = false, encaminhada: deFora } = mensagem
  if (audioTranscrito && guarda) {
    lembrarAudioNaTabela(runtime, { ...(numeroDoAudio && { n: numeroDoAudio }), em, slot, texto, deFora })
  } else if (!idNoCanal) {
    const { curta: quem, nomeExibido: nome } = quemEscreveu(runtime, '', chatId)
    const dele = { origem: 'do gestor', autor: chatId, quem, nome, doGestor: { slot } }
    const chegada = { ...dele, texto, escritaEm, audio: audioTranscrito, deFora }
    // A conversa dele é uma só, por qualquer número que ele escreva: a resposta sai pelo principal.
    lembrarChegada(runtime.conversas, { chatId, slot: SLOT_PADRAO }, chegada)
  }
}

async function gravarChegada(
  runtime: AntRuntime,
  mensagem: MensagemDoGestor,
  em: string,
): Promise<ChegadaRegistrada> {
  const foraDoCanal = { em, guarda: guardaConversaDoGestor(runtime) }
  if (!foraDoCanal.guarda || gravacaoDoClienteTravada() || !aindaVale(runtime, mensagem)) return foraDoCanal

  // Primeiro o item, depois a linha que cita o número dele.
  const linha = await (mensagem.audioTranscrito ? guardarAudio : guardarOQueVeio)(runtime, mensagem, em)
  if (!linha?.texto.trim()) return foraDoCanal
  const { texto, chegada } = linha
  const { slot, escritaEm, encaminhada } = mensagem
  // De um áudio, a linha só tem o número.
  const deFora = encaminhada && !chegada.audio ? true : undefined
  const dele = falaNaConversaDoGestor(runtime, 'gestor', texto, { slot, chegada, escritaEm, deFora })
  runtime.events.onMessage(dele)
  return { ...foraDoCanal, idNoCanal: dele.id, numeroDoAudio: chegada.audio }
}

/** Sem o texto guardado não há linha: a marca prometeria o que ela não tem. */
async function guardarAudio(
  { ant }: AntRuntime,
  { texto, slot, audioSegundos: duracao, idNoFeed }: MensagemDoGestor,
  em: string,
): Promise<LinhaDele | null> {
  const n = guardarTranscricao(ant.id, { em, slot, duracao, idNoFeed, texto })
  return n ? { texto: marcadorDeAudio(n, duracao), chegada: { audio: n, digitada: false } } : null
}

async function guardarOQueVeio(
  { ant }: AntRuntime,
  { texto, tipo, slot, arquivo, nomeDaMidia }: MensagemDoGestor,
  em: string,
): Promise<LinhaDele> {
  if (!arquivo && !tipo) return { texto, chegada: { digitada: true } }
  const digitada = temTextoDele(texto, arquivo?.nome ?? nomeDaMidia)
  const n = arquivo && indexarDocumento(ant.id, { ...arquivo, em, slot })
  if (n) return { texto: textoComDocumento(texto, n, arquivo.nome), chegada: { documento: n, digitada } }
  return { texto: marcadorDeArquivoNaoGuardado(texto, tipo ?? 'arquivo') ?? texto, chegada: { digitada } }
}
