import { chaveDeChat, digitosDoContato, formasDoMesmoNumero, numeroDoChatDireto } from '#main/base/chats'

/** `lid` é o chat dele para quem não vê o telefone; vazio até o WhatsApp dizer qual é. */
type Vinculado = { numero: string; lid: string }

/** Por slot, os números da empresa que estão no WhatsApp agora, pelo que o serviço respondeu por último. */
const vinculados = new Map<number, Vinculado>()

/** Sem `conta`, o número deste slot saiu do WhatsApp. */
export function lembrarVinculado(slot: number, conta: string | null): void {
  const numero = digitosDoContato(conta?.replace(/[:@].*$/, ''))
  if (!numero) vinculados.delete(slot)
  else if (vinculados.get(slot)?.numero !== numero) vinculados.set(slot, { numero, lid: '' })
}

/** Só vale para um número que já é da empresa: nada aqui põe mais um na lista. */
export function lembrarLid(telefone: string, lid: string): void {
  const vinculado = [...vinculados.values()].find(({ numero }) => ehEste(numero, telefone))
  if (vinculado && lid.endsWith('@lid')) vinculado.lid = chaveDeChat(lid)
}

/** O número inteiro, com e sem o nono dígito: os mesmos últimos dígitos em outro DDD são de um cliente. */
export function ehNumeroDaEmpresa(chatBruto: unknown): boolean {
  const chat = chaveDeChat(chatBruto)
  return (
    chat !== '' && [...vinculados.values()].some(({ numero, lid }) => chat === lid || ehEste(numero, chat))
  )
}

export function ehONumeroDoSlot(slot: number, chatBruto: unknown): boolean {
  const vinculado = vinculados.get(slot)
  return vinculado !== undefined && ehEste(vinculado.numero, chaveDeChat(chatBruto))
}

export const haVinculado = (): boolean => vinculados.size > 0

export function esquecerVinculados(): void {
  vinculados.clear()
}

const ehEste = (numero: string, chat: string): boolean =>
  formasDoMesmoNumero(numero).includes(numeroDoChatDireto(chat))
