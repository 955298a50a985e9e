import { randomUUID } from 'node:crypto'
import type { HillMessage } from '#shared/mensagens'

export type DadosDaMensagem = { [Campo in keyof HillMessage]?: HillMessage[Campo] | false }

/** A única que monta uma mensagem: o que é `false` ou não tem valor fica ausente, como voltaria do disco. */
export function novaMensagem({
  channelId,
  from,
  text,
  arquivos,
  naAgenda,
  ...resto
}: DadosDaMensagem & Pick<HillMessage, 'channelId' | 'from' | 'text'>): HillMessage {
  const dados: DadosDaMensagem = {
    id: randomUUID(),
    channelId,
    from,
    text,
    createdAt: new Date().toISOString(),
    ...resto,
    arquivos: arquivos && arquivos.length > 0 && arquivos,
    naAgenda: naAgenda && naAgenda.length > 0 && naAgenda,
  }
  const presentes = Object.entries(dados).filter(([, valor]) => valor !== undefined && valor !== false)
  return Object.fromEntries(presentes) as HillMessage
}
