import { rotuloDoContato } from '#shared/contatos'
import type { Autor } from '#shared/mensagens'
import { formatarNumero } from '../formatos/digitos'

export const chaveDoChat = (chatId: string): string => chatId.trim().toLowerCase()

/** Quem não tem nome no WhatsApp chega com os dígitos do telefone no lugar dele. */
export function nomeDoAutor({ id, name, conhecido }: Autor): string {
  return conhecido ?? (chaveDoChat(id) === `${name}@c.us` ? formatarNumero(name) : name)
}

/** Em um grupo, a conversa não é com quem escreveu. */
export function comQuemE({ id, name, conhecido }: Autor): string {
  const chave = chaveDoChat(id)
  return (!chave.endsWith('@g.us') && conhecido) || rotuloDoContato(chave, name)
}
