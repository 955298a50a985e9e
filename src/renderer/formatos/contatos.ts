import { formatarNumero } from './digitos'

/** O nome quem escreve escolhe: ao lado dele vai o telefone ou, de quem o WhatsApp o esconde, o fim do endereço. */
export function identificarContato(chatId: string, nome = ''): string {
  const [local = ''] = chatId.split('@')
  if (!local) return nome
  const numero = chatId.endsWith('@c.us') ? formatarNumero(local) : `contato …${local.slice(-4)}`
  return nome && nome !== local ? `${nome} · ${numero}` : numero
}
