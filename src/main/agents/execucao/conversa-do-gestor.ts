import type { AntRuntime, Fala } from '#main/agents/runtime/runtime'
import { mensagemDoErro } from '#main/base/erros'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import { type Chegada, type HillMessage, O_GESTOR } from '#shared/mensagens'
import { nomeDaObrela } from '#shared/obrelas'

/** `chegada` e `escritaEm` só nas falas dele. */
type FalaNaConversa = Fala & { slot: number; chegada?: Chegada; escritaEm?: string | undefined }

/** Um trabalho por vez, na ordem dos pedidos. Nunca rejeita: o que falha responde a `reserva`. */
export async function emOrdemNaConversa<T>(
  runtime: AntRuntime,
  trabalho: () => T | Promise<T>,
  reserva: T,
): Promise<T> {
  try {
    return await runtime.cadeiaDaConversaDoGestor.entrar(async () => trabalho())
  } catch (erro) {
    console.error('[gestor] não registrei uma fala da conversa dele no canal:', mensagemDoErro(erro))
    return reserva
  }
}

/** A única porta da marca `via`, que deixa uma linha fora das execuções que não são dele. */
export const falaNaConversaDoGestor = (
  { ant }: AntRuntime,
  quem: 'gestor' | 'obrela',
  text: string,
  { slot, ...fala }: FalaNaConversa,
): HillMessage =>
  novaMensagem({
    channelId: ant.id,
    from: quem === 'gestor' ? O_GESTOR : { kind: 'ant', id: ant.id, name: nomeDaObrela(ant) },
    text,
    via: { canal: 'whatsapp', slot },
    ...fala,
  })

/** Só o que saiu de fato. Diz na hora se a fala vai para o canal; se não vai, quem chamou a põe na memória curta. */
export function registrarFalaDelaNaConversaDoGestor(runtime: AntRuntime, fala: HillMessage): boolean {
  if (!fala.text.trim() || !guardaConversaDoGestor(runtime)) return false
  const postar = () => {
    if (!gravacaoDoClienteTravada()) runtime.events.onMessage(fala)
  }
  void emOrdemNaConversa(runtime, postar, undefined)
  return true
}

export function guardaConversaDoGestor({ ant }: AntRuntime): boolean {
  try {
    return store.guardaWhatsAppDoGestor(ant.id)
  } catch (erro) {
    console.error('[gestor] não consegui ler a chave de guardar o WhatsApp dele:', erro)
    return false
  }
}
