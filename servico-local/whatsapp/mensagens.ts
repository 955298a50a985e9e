export type Arquivo = { nome: string; tipo: string; conteudo: Buffer }

/** Sem `transcricao`, o serviço responde que não tem quem transcreva. */
export type Midia = Arquivo & { transcricao?: string; segundos?: number }

/** O que um celular manda a um número da empresa; `midia` é o nome do arquivo no serviço. */
export type Recebida = {
  id: string
  slot: number
  de: string
  nome: string
  grupo?: string
  texto: string
  /** Antes de agora, ela chega atrasada. */
  escritaEm?: number
  encaminhada?: boolean
  midia?: string
  arquivo?: Midia
}

/** O que a empresa mandou; em um arquivo, `texto` é a legenda. */
export type Enviada = { slot: number; para: string; texto: string; midia?: string; arquivo?: Midia }

export type Evento = { event: string; session: string; payload: Record<string, unknown> }

const TIPO_DA_MENSAGEM: Record<string, string> = { image: 'image', video: 'video', audio: 'ptt' }

/** Um telefone vira o chat dele; o que já é um chat fica como está. */
export const chatDe = (numero: string): string =>
  numero.includes('@') ? numero : `${numero.replace(/\D/g, '')}@c.us`

/** Não há som: o que importa é o que foi dito. */
export const audioFalado = (transcricao: string, segundos = 4): Midia => ({
  nome: 'audio.ogg',
  tipo: 'audio/ogg',
  conteudo: Buffer.from('OggS'),
  transcricao,
  segundos,
})

export function eventoDaMensagem(
  { id, slot, de, nome, grupo, texto, escritaEm, encaminhada, midia, arquivo }: Recebida,
  fromMe = false,
): Evento {
  const type = arquivo ? (TIPO_DA_MENSAGEM[arquivo.tipo.split('/')[0] ?? ''] ?? 'document') : 'chat'
  const payload = {
    id,
    timestamp: escritaEm && Math.floor(escritaEm / 1000),
    from: grupo ?? de,
    participant: grupo && de,
    fromMe,
    body: texto,
    type,
    hasMedia: Boolean(arquivo),
    media: arquivo && {
      url: `/whatsapp/midia/${midia}`,
      // No WhatsApp, só um documento leva o nome que tinha no celular.
      filename: type === 'document' ? arquivo.nome : null,
      mimetype: arquivo.tipo,
    },
    _data: { notifyName: nome || undefined, isForwarded: encaminhada },
  }
  return { event: 'message', session: sessaoDe(slot), payload }
}

export const eventoDeStatus = (slot: number, status: string): Evento => ({
  event: 'session.status',
  session: sessaoDe(slot),
  payload: { status },
})

const sessaoDe = (slot: number): string => `numero-${slot}`
