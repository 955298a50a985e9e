import type { Conversa } from '#main/base/conversa'
import type { ArquivoRecebido } from '#main/entregas/recebidos'
import type { Formato } from '#main/integrations/eventos-do-whatsapp'
import type { ComEspera } from './fila'

/** O que toda mensagem do WhatsApp traz, seja de quem for. */
export type MensagemEscrita = Conversa & {
  /** Em um áudio transcrito, o que foi falado. */
  texto: string
  /** O formato da mídia, como quem lê o diria; ausente em uma mensagem de texto. */
  tipo?: Formato | undefined
  arquivo?: ArquivoRecebido
  /** O que a mídia tinha no celular, mesmo quando ela não foi baixada. */
  nomeDaMidia?: string | undefined
  audioTranscrito?: boolean
  audioSegundos?: number
  /** O que ela diz, outra pessoa disse antes. */
  encaminhada?: boolean
  /** Só da que chegou atrasada. */
  escritaEm?: string | undefined
}

export type MensagemDoContato = MensagemEscrita &
  ComEspera & {
    /** O nome que a pessoa escolheu mostrar; em um grupo, seguido de " (grupo)". */
    de: string
    /** O chat dela, também em um grupo; vazio quando o serviço não diz. */
    autor?: string
    chegouEm?: string
  }
