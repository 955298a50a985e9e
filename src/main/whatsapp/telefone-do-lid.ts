import { chatDoNumero, formasDoMesmoNumero, numeroDoChatDireto } from '#main/base/chats'
import { destinoDeEnvio } from '#main/base/destinatario'

/** Pelo que o WhatsApp contou com o aplicativo aberto. */
const telefones = new Map<string, string>()
const donos = new Map<string, string>()

const DE_NINGUEM = ''

/** Dito para dois `@lid`, o telefone não é de nenhum: dois clientes leriam a conversa um do outro. */
export function lembrarTelefoneDoLid(lid: string, telefone: string): void {
  telefones.delete(lid)
  const chat = chatPeloTelefone(telefone)
  if (!chat) return
  telefones.set(lid, chat)
  donos.set(chat, (donos.get(chat) ?? lid) === lid ? lid : DE_NINGUEM)
}

export function esquecerTelefonesDosLids(): void {
  telefones.clear()
  donos.clear()
}

/** Um endereço só para cada pessoa, que se escreve de muitos jeitos; o que não é um destino fica como veio. */
export function chatDaPessoa(escrito: string): string {
  const chat = destinoDeEnvio(escrito) || escrito.trim().toLowerCase()
  const telefone = telefones.get(chat)
  if (telefone && donos.get(telefone) === chat) return telefone
  return chatPeloTelefone(chat) || chat
}

/** Com o nono dígito, quando o número pode tê-lo; vazio no que não traz um telefone. */
function chatPeloTelefone(chat: string): string {
  const numero = chat.includes('@') ? numeroDoChatDireto(chat) : destinoDeEnvio(chat)
  const [forma] = formasDoMesmoNumero(numero).sort((a, b) => b.length - a.length)
  return forma ? chatDoNumero(forma) : ''
}
