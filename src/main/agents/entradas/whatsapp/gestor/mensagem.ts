import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { Conversa } from '#main/base/conversa'
import type { ArquivoRecebido } from '#main/entregas/recebidos'
import type { Formato } from '#main/integrations/eventos-do-whatsapp'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'

/** `slot` é o número da empresa para o qual ele escreveu. */
export type MensagemDoGestor = Conversa & {
  /** Em um áudio transcrito, o que foi falado. */
  texto: string
  comoChegou: 'chamada' | 'conversa-em-curso'
  /** O formato da mídia, como quem lê o diria; ausente em uma mensagem de texto. */
  tipo: Formato | undefined
  arquivo?: ArquivoRecebido
  /** As que trouxeram um arquivo logo antes desta, sem dizer a quem. */
  antes?: MensagemDoGestor[]
  /** O nome que a mídia tinha no celular, mesmo quando ela não foi baixada. */
  nomeDaMidia: string | undefined
  audioTranscrito?: boolean
  /** Ausente quando o serviço não o diz. */
  encaminhada?: boolean | undefined
  audioSegundos?: number
  /** Só da que chegou atrasada. */
  escritaEm?: string | undefined
  idNoFeed: string
  /** Depois de ela chegar, o que veio por este número foi apagado. */
  foiLimpa(): boolean
}

/** O que ele encaminha, outra pessoa disse; um áudio, só quando o serviço diz que não foi encaminhado é a voz dele. */
export const palavrasDele = ({ audioTranscrito, encaminhada }: MensagemDoGestor): boolean =>
  audioTranscrito ? encaminhada === false : !encaminhada

/** Depois de uma espera: ela pode ter sido demitida, o WhatsApp limpo, e o número pode já não ser o do gestor. */
export const aindaVale = (runtime: AntRuntime, { chatId, foiLimpa }: MensagemDoGestor): boolean =>
  runtime.ant.hired && !runtime.descartado && !foiLimpa() && ehAConversaDoGestor(chatId)
