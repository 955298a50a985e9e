import { rotuloDoContato } from '#shared/contatos'

const ENDERECO_DE_CHAT = /\b\d[\w-]{4,31}@(?:c\.us|g\.us|s\.whatsapp\.net|lid)\b/g

/** As Obrelas conhecem as pessoas pelo endereço do chat, e o repetem no que escrevem. */
export const comTelefones = (texto: string): string =>
  texto.replace(ENDERECO_DE_CHAT, (chatId) => rotuloDoContato(chatId))
