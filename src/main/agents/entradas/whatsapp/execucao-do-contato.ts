/*
 * Takes a batch of messages from one conversation through a single execution, and turns the
 * outcome into a log line plus, when there is one, a reason for having stopped. Arrivals are
 * recorded separately, in her short memory and, if she has orders, in her log. Answering first
 * checks that the conversation is still hers, then builds the request from the utterances, the
 * files kept for that contact and the team around her. Once the execution ends, the step against
 * leaving the contact in silence runs, and its result decides whether some failures still report a
 * reason to the caller.
 */
import { oQueFoiDito, registrarQueNaoAtendeu } from '#main/agents/entradas/no-relatorio'
import { run } from '#main/agents/execucao/execucao'
import { podeLerArquivo } from '#main/agents/execucao/modelos'
import type { Lote } from '#main/agents/fila/fila'
import { resolverAcesso } from '#main/agents/guarda/acesso'
import { arquivosSoDele } from '#main/agents/guarda/arquivos-dos-contatos'
import { jaTemResposta, lembrarChegada } from '#main/agents/memoria/conversas'
import { contadoDaPessoa } from '#main/agents/memoria/recados'
import { arquivosDestaConversa } from '#main/agents/prompt/acessos/arquivos'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import { type FalaComAnexos, pedidoDoContato } from '#main/agents/prompt/whatsapp/contato'
import type { Execucao } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import type { ApresentacaoDoRemetente } from '#main/agents/terceiros/remetente'
import { ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { primeirosCaracteres } from '#main/base/texto'
import { procurarONomeDoGrupo } from '#main/whatsapp/nome-do-grupo'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { podeResponderWhatsApp } from '#shared/acessos'
import type { TipoDeRegistro } from '#shared/mensagens'
import { nomeDaObrela, temOrdens } from '#shared/obrelas'
import { deixouDeLado, nadaMaisASerDito, runAteEnviar } from './ate-enviar'
import { equipeDiante, type NaVez } from './colegas'
import { comecar } from './comecadas'
import { comTelefone, falasDoLote, nomeEntreAspas, quemFalou, temAudio } from './lote'
import type { MensagemDoContato } from './mensagem'
import { ondeFoiEscrita } from './onde'
import { conversaSaiuDeMim, donoDaConversa } from './reconferencia'
import { semDeixarEmSilencio } from './sem-silencio'

/** Na memória curta dela. Responde quem escreveu, como ela o vê. */
export function lembrarDaChegada(runtime: AntRuntime, recebida: MensagemDoContato): ApresentacaoDoRemetente {
  const { chatId, de, texto, escritaEm, audioTranscrito: audio } = recebida
  // In a group the chat id identifies the group, so a missing author becomes an empty string
  // instead of passing the group off as the writer. In a direct chat the chat id is the writer.
  const { autor = ehGrupo(chatId) ? '' : chatId } = recebida
  const remetente = quemEscreveu(runtime, de, chatId)
  const { curta: quem, nomeExibido: nome } = remetente
  const chegada = { origem: ondeFoiEscrita(chatId), autor, quem, nome, audio }
  lembrarChegada(runtime.conversas, recebida, { ...chegada, texto, escritaEm })
  return remetente
}

/** Na memória curta e no relatório dela, atenda ou não. */
export function anotarChegada(runtime: AntRuntime, recebida: MensagemDoContato): void {
  const { chatId, texto, chegouEm = new Date().toISOString() } = recebida
  runtime.colonia.aprenderComAsColegas(runtime, recebida, chegouEm)
  // Memory is written before the check for orders, so an attendant without orders still remembers
  // the message and only the log line is skipped.
  const remetente = lembrarDaChegada(runtime, recebida)
  if (!temOrdens(runtime.ant)) return
  const conflito = remetente.conflitoDeNome ? ' (nome ligado a OUTRO número nas suas ordens)' : ''
  // Third-party text is cleaned before being cut to 60 characters, so the limit applies to what
  // the log will actually show.
  const trecho = primeirosCaracteres(limparTextoDeTerceiro(texto, true), 60)
  const chegou = remetente.grupo ? `No ${ondeFoiEscrita(chatId)}, chegou` : 'Chegou'
  runtime.log(
    'whatsapp-recebido',
    'contato',
    `${chegou} uma mensagem de ${nomeEntreAspas(remetente)}${conflito}: "${trecho}"`,
  )
}

/** Daqui nada é enviado: ela responde pela ferramenta, dentro da execução. */
export async function responderAoContato(
  runtime: AntRuntime,
  lote: Lote<MensagemDoContato>,
  naVez: NaVez,
): Promise<PorQueParou | undefined> {
  const [{ chatId, slot }] = lote
  await procurarONomeDoGrupo({ chatId, slot })
  // Checked after the awaited group name lookup, because the conversation may change hands during
  // that wait. Nothing has run yet, so the reason goes straight back to the caller.
  const parou = conversaSaiuDeMim(runtime, { chatId, slot })
  if (parou) return parou

  const contexto = ondeFoiEscrita(chatId)
  const equipe = equipeDiante(runtime.ant, slot, naVez)
  // Ela pode ter lido esta enquanto respondia à anterior, e aí não sobra nada a dizer; menos o que é de quem não está.
  const respondida =
    equipe.colegas.every(({ faz }) => faz !== 'parada') && jaTemResposta(runtime.conversas, { chatId, slot })
  const falas = falasComAnexos(runtime, lote)
  const servido = { tipo: 'contato', chatId, slot, temAudio: temAudio(lote), quem: quemFalou(falas) } as const
  // Em uma tarde cheia, uma colega que só lê pode ter lido antes.
  const jaAvisado = contadoDaPessoa(lote[0])
  const gravados = await arquivosSoDele({ servido }, resolverAcesso(runtime.ant).pastasEntrega)
  const pedido =
    arquivosDestaConversa(gravados) + pedidoDoContato({ chatId, contexto, falas, equipe, jaAvisado })
  // A batch that already has an answer still gets an execution, but through plain run, because
  // ending without a new message is a valid result there. It counts as answered only if no
  // colleague in the team is stopped.
  const rodar = respondida ? run : runAteEnviar
  const execucao = await rodar(runtime, pedido, servido, { leArquivo: trouxeArquivo(falas) })
  if (execucao.respondeuAoChat) comecar(runtime, { chatId, slot }, true)
  // Runs before the outcome is recorded because ouviu changes the returned reason: a contact who
  // has already heard something is not reported as left without an answer when the execution fails
  // or the reply is held back.
  const ouviu = await semDeixarEmSilencio(runtime, { chatId, slot }, falas, execucao)
  return registrarDesfecho(
    runtime,
    { quem: comTelefone(quemFalou(falas), chatId), chatId, slot, ouviu, respondida },
    execucao,
  )
}

export function falasComAnexos(runtime: AntRuntime, lote: Lote<MensagemDoContato>): FalaComAnexos[] {
  const abreArquivos = podeLerArquivo(runtime.ant)
  // When her model cannot open files, the arquivo key is left out altogether: spreading false or
  // undefined adds nothing. The attachment's type stays, so the request can still mention that
  // something came.
  return falasDoLote(runtime, lote).map(({ mensagens, ...fala }) => ({
    ...fala,
    anexos: mensagens.map(({ tipo = '', arquivo, audioTranscrito = false }) => ({
      tipo,
      audioTranscrito,
      ...(abreArquivos && arquivo && { arquivo }),
    })),
  }))
}

/**
 * Relies on falasComAnexos having dropped the files she cannot open: a PDF sent to an attendant
 * without file reading gives false here, and leArquivo stays off.
 */
export const trouxeArquivo = (falas: FalaComAnexos[]): boolean =>
  falas.some(({ anexos }) => anexos.some(({ arquivo }) => arquivo))

type Atendida = Conversa & { quem: string; ouviu: boolean; respondida: boolean }

function registrarDesfecho(
  runtime: AntRuntime,
  atendida: Atendida,
  execucao: Execucao,
): PorQueParou | undefined {
  // A failed execution ends here unless its send went unconfirmed; that case goes on to
  // oQueEleRecebeu, where the doubt gets its own wording.
  const { ok, parou, envioSemSucesso } = execucao
  // Depois de um envio sem confirmação, a falha não prova que ninguém respondeu.
  if (!ok && envioSemSucesso !== 'sem-confirmacao') {
    registrarQueNaoAtendeu(runtime, 'erro', `Não consegui atender a mensagem de ${atendida.quem}`, execucao)
    return atendida.ouviu ? undefined : parou
  }
  const [tipo, oQueHouve, porque] = oQueEleRecebeu(runtime, atendida, execucao)
  runtime.log(tipo, 'contato', oQueHouve)
  return porque
}

/** Pode não ser o que o texto final diz. */
function oQueEleRecebeu(
  runtime: AntRuntime,
  { quem, ouviu, respondida, ...conversa }: Atendida,
  execucao: Execucao,
): [tipo: TipoDeRegistro, oQueHouve: string, porque?: PorQueParou] {
  // The first matching case wins, so the order carries meaning. A delivered reply counts as done
  // even if a person took the conversation afterwards, and a handover explains the silence before
  // any held, unconfirmed or barred reply does. A missing third element means the caller has no
  // reason to act on.
  const { texto, respondeuAoChat, ditoAoChat, envioSemSucesso, porQueBarrado, respostaPresa } = execucao
  if (respondeuAoChat)
    return ['tarefa-concluida', `Respondeu a mensagem de ${quem}${oQueFoiDito(ditoAoChat)}`]
  // Ela a passou, ou o gestor a assumiu enquanto ela escrevia.
  if (donoDaConversa(runtime, conversa) === 'humano') {
    const comUmaPessoa = `Leu a mensagem de ${quem}, e a conversa ficou com uma pessoa da empresa.`
    return ['whatsapp-recebido', comUmaPessoa, 'passou-para-humano']
  }
  if (respostaPresa) {
    const presa = `Não respondi a mensagem de ${quem}: a resposta dependia de dados da empresa. A pergunta está na sua conversa com ${nomeDaObrela(runtime.ant)}.`
    return ouviu ? ['erro', presa] : ['erro', presa, 'envio-barrado']
  }
  if (envioSemSucesso === 'sem-confirmacao') {
    const duvida = `Não sei se a resposta chegou a ${quem}: o serviço não confirmou o envio. Confira no celular da empresa.`
    return ['erro', duvida, 'sem-confirmacao']
  }
  if (envioSemSucesso === 'barrado') {
    const barrada = `Não respondi a mensagem de ${quem}: a resposta não saiu — ${porQueBarrado}.`
    return ['erro', barrada, 'envio-barrado']
  }
  if (respondida || envioSemSucesso === 'ja-respondido')
    return ['whatsapp-recebido', `A mensagem de ${quem} já tinha resposta.`]
  if (nadaMaisASerDito(execucao))
    return ['whatsapp-recebido', `Leu a mensagem de ${quem}, que não esperava mais nada.`, 'despedida']
  // Being set aside counts as ignored only if she did nothing else: jaFeito undefined or empty
  // gives 'ignorada', while a list with two entries gives 'terminou-sem-enviar' and logs the start
  // of her final text.
  const ignorou = deixouDeLado(execucao) && !execucao.jaFeito?.length
  const leu = ignorou
    ? `Ignorou mensagem de ${quem} (fora das ordens)`
    : `Leu a mensagem de ${quem} e terminou sem responder: ${primeirosCaracteres(texto, 120)}`
  // Mudar as ordens dela não faria ninguém responder neste número.
  if (!podeResponderWhatsApp(runtime.ant, conversa.slot)) return ['whatsapp-recebido', leu, 'sem-responder']
  return ['whatsapp-recebido', leu, ignorou ? 'ignorada' : 'terminou-sem-enviar']
}
