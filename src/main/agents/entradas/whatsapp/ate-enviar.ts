import { run } from '#main/agents/execucao/execucao'
import { recadosSobre } from '#main/agents/memoria/recados'
import type { Servido } from '#main/agents/origens/servido'
import { pedidoAQuemNaoEnviou } from '#main/agents/prompt/whatsapp/nada-foi-enviado'
import type { DetalhesDaExecucao, Execucao } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { podeResponderWhatsApp } from '#shared/acessos'
import { donoDaConversa } from './reconferencia'

type ServidoNaConversa = Extract<Servido, { tipo: 'contato' | 'chamada-no-grupo' }>

const COMECA_COM_IGNORAR = /^\s*(?:ignorar|encerrada)(?![\p{L}\p{N}_])/iu
const COMECA_COM_ENCERRADA = /^\s*encerrada/i

export const deixouDeLado = ({ texto }: Execucao): boolean => COMECA_COM_IGNORAR.test(texto)

/** Um "ok" pode ser um pedido ou o fim da conversa: só quem a leu inteira sabe. */
export const nadaMaisASerDito = ({ texto }: Execucao): boolean => COMECA_COM_ENCERRADA.test(texto)

/**
 * O texto final só o aplicativo lê, e às vezes era a resposta. Ele nunca sai sozinho, porque também pode ser uma
 * anotação: quem não fez nada lê que nada foi enviado, e tem mais uma vez.
 */
export async function runAteEnviar(
  runtime: AntRuntime,
  pedido: string,
  servido: ServidoNaConversa,
  detalhes: DetalhesDaExecucao = {},
): Promise<Execucao> {
  const comecouEm = new Date().toISOString()
  const primeira = await run(runtime, pedido, servido, detalhes)
  if (!soEscreveu(primeira) || !podeResponderWhatsApp(runtime.ant, servido.slot)) return primeira
  const avisouOGestor = recadosSobre(servido.chatId, comecouEm).some(({ from }) => from.id === runtime.ant.id)
  if (avisouOGestor || donoDaConversa(runtime, servido) !== 'obrela') return primeira

  const continua = { jaFeito: [], trava: primeira.travaDeSaida }
  return run(runtime, pedidoAQuemNaoEnviou(pedido, primeira.texto), servido, { ...detalhes, continua })
}

const soEscreveu = (execucao: Execucao): boolean =>
  execucao.ok &&
  !execucao.jaFeito?.length &&
  !execucao.envioSemSucesso &&
  !execucao.respostaPresa &&
  !deixouDeLado(execucao)
