import { chaveDeChat } from '#main/base/chats'
import { chaveTexto } from '#main/caminhos/caminhos'

/** De qual conversa veio cada arquivo recebido; só na memória, como a vida curta deles. */
const conversas = new Map<string, string>()

/** Chamada quando o arquivo acaba de ser guardado na pasta de recebidos. */
export function anotarRecebido(caminho: string, chat: string): void {
  conversas.set(chaveTexto(caminho), chaveDeChat(chat))
}

/** Vazio quando ninguém sabe; para um contato, isso é uma recusa. */
export function conversaDoRecebido(caminho: string): string {
  return conversas.get(chaveTexto(caminho)) ?? ''
}

export function esquecerRecebido(caminho: string): void {
  conversas.delete(chaveTexto(caminho))
}
