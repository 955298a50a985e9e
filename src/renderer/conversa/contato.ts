import type { Autor } from '#shared/mensagens'
import { identificarContato } from '../formatos/contatos'
import { formatarNumero } from '../formatos/digitos'

export const chaveDoChat = (chatId: string): string => chatId.trim().toLowerCase()

/** Quem não tem nome no WhatsApp chega com os dígitos do telefone no lugar dele. */
export function nomeDoAutor({ id, name, conhecido }: Autor): string {
  return conhecido ?? (chaveDoChat(id) === `${name}@c.us` ? formatarNumero(name) : name)
}

export function rotuloDoContato(chatId: string, nome?: string, conhecido?: string): string {
  const chave = chaveDoChat(chatId)
  const [local = ''] = chave.split('@')
  return chave.endsWith('@g.us')
    ? `Grupo do WhatsApp · …${local.slice(-4)}`
    : identificarContato({ chatId: chave, nome: nome?.trim(), conhecido })
}
