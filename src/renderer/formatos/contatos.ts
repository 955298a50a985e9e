import { formatarNumero } from './digitos'

const ENDERECO_DE_CHAT = /\b\d[\w-]{4,31}@(?:c\.us|g\.us|s\.whatsapp\.net|lid)\b/g

type Contato = { chatId: string; nome?: string | undefined; conhecido?: string | undefined }

/**
 * O nome quem escreve escolhe: antes dele vai o telefone ou, de quem o WhatsApp o esconde, o fim do endereço. `conhecido`
 * é como o gestor o cadastrou, já com o telefone.
 */
export function identificarContato({ chatId, nome = '', conhecido }: Contato): string {
  if (conhecido) return conhecido
  const [local = ''] = chatId.split('@')
  if (!local) return nome
  const numero = chatId.endsWith('@c.us') ? formatarNumero(local) : `contato …${local.slice(-4)}`
  return nome && nome !== local ? `${numero} · ${nome}` : numero
}

/** As Obrelas conhecem as pessoas pelo endereço do chat, e o repetem no que escrevem. */
export const comTelefones = (texto: string): string =>
  texto.replace(ENDERECO_DE_CHAT, (chatId) => identificarContato({ chatId }))
