import type { MensagemEscrita } from '#main/agents/entradas/whatsapp/mensagem'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { temTextoDele } from '#main/gestor/mandou/marcadores'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'

/** `slot` é o número da empresa para o qual ele escreveu. */
export type MensagemDoGestor = MensagemEscrita & {
  comoChegou: 'chamada' | 'conversa-em-curso'
  idNoFeed: string
  /** Depois de ela chegar, o que veio por este número foi apagado. */
  foiLimpa(): boolean
}

/** Depois de uma espera: ela pode ter sido demitida, o WhatsApp limpo, e o número pode já não ser o do gestor. */
export const aindaVale = (runtime: AntRuntime, { chatId, foiLimpa }: MensagemDoGestor): boolean =>
  runtime.ant.hired && !runtime.descartado && !foiLimpa() && ehAConversaDoGestor(chatId)

/** O nome de um arquivo, outra pessoa pode ter escolhido. */
export const ditaPorEle = (uma: MensagemEscrita): boolean =>
  !uma.encaminhada && temTextoDele(uma.texto, uma.arquivo?.nome ?? uma.nomeDaMidia)
