import { SLOT_PADRAO } from '#shared/numeros'
import { apara } from './texto'

export const TOLERANCIA_RELOGIO_MS = 60_000

const FORMA_DE_CHAT = /^[0-9][\w-]{4,31}@(?:c\.us|g\.us|s\.whatsapp\.net|lid)$/
const CHAT_DIRETO = /^([^@]*)@(?:c\.us|s\.whatsapp\.net)$/
const SLOT_DA_CHAVE = /^([1-7])\|/
const FAIXA_DIGITOS_NUMERO = { minimo: 10, maximo: 15 }
const DDI_PADRAO = '55'
/** Nenhum telefone tem o DDD 00. */
export const NUMERO_DE_NINGUEM = '5500900000000'

/** O texto vazio quer dizer "não é um chat"; nenhuma chave gravada é vazia. */
export function chaveDeChat(bruto: unknown): string {
  const chave = apara(bruto).toLowerCase()
  return FORMA_DE_CHAT.test(chave) ? chave : ''
}

/** O mesmo contato em dois números da empresa tem duas chaves. No principal ela é só o chat. */
export function chaveNoNumero(chat: string, slot: number): string {
  return chat && slot > SLOT_PADRAO ? `${slot}|${chat}` : chat
}

export const chatDaChave = (chave: string): string => chave.replace(SLOT_DA_CHAVE, '')

export const slotDaChave = (chave: string): number => Number(SLOT_DA_CHAVE.exec(chave)?.[1] ?? SLOT_PADRAO)

export function ehGrupo(chat: string): boolean {
  return chat.endsWith('@g.us')
}

export function digitosDoContato(bruto: unknown): string {
  return typeof bruto === 'string' ? bruto.replace(/[^0-9]+/g, '') : ''
}

export { digitosDoContato as digitosDoNumero }

/**
 * O número digitado, na forma em que é comparado; vazio quando não dá para usar. Só o que veio sem país é do Brasil. O
 * curto de outro país fica com o "+", que diz isso também a quem o ler de novo.
 */
export function numeroDoPiloto(bruto: unknown): string {
  // O zero antes do DDD é o do interurbano ("041 ...", "+55 (041) ..."); o WhatsApp nunca o mostra.
  const digitos = digitosDoContato(bruto).replace(/^0*(55)?0*/, '$1')
  if (digitos.length !== 10 && digitos.length !== 11) return seCouber(digitos)
  const dizOPais = /^\D*(?:\+|00)/.test(String(bruto))
  return (dizOPais ? '+' : DDI_PADRAO) + digitos
}

/** "x' or fone = '55…'": ninguém diz o próprio número assim, e o que está ali dentro é o de outra pessoa. */
export const pareceConsulta = (digitado: string): boolean => digitado.includes('=')

/** A regra é uma só, para todo telefone digitado; cada assunto a chama pelo seu nome. */
export { numeroDoPiloto as numeroDoGestor }

/** O chat de um número comparável. */
export const chatDoNumero = (numero: string): string => `${digitosDoContato(numero)}@c.us`

/** Vazio em grupo e em `lid`, que não trazem telefone. */
export function numeroDoChatDireto(chat: string): string {
  return seCouber(digitosDoContato(CHAT_DIRETO.exec(chat)?.[1]))
}

/** O mesmo, comparável com um digitado. O do WhatsApp sempre vem com o país: sem dizê-lo, o do Peru seria um de Porto Alegre. */
export const telefoneDoChat = (chat: string): string => numeroDoPiloto(`+${numeroDoChatDireto(chat)}`)

/** Os dígitos do número e, se for celular do Brasil, a outra forma dele: com ou sem o nono dígito. */
export function formasDoMesmoNumero(numero: string): string[] {
  const partes = /^55([0-9]{2})(9?)([6-9][0-9]{7})$/.exec(numero)
  if (!partes) return [digitosDoContato(numero)]
  const [, ddd, nono, assinante] = partes
  return [numero, `${DDI_PADRAO}${ddd}${nono ? '' : '9'}${assinante}`]
}

/** Hora ilegível ou do futuro conta como vencida: senão o registro dela não acabaria nunca. */
export function expirou(iso: unknown, agora: number, prazo: number): boolean {
  const hora = typeof iso === 'string' ? Date.parse(iso) : Number.NaN
  return Number.isNaN(hora) || hora > agora + TOLERANCIA_RELOGIO_MS || hora <= agora - prazo
}

/** O texto como foi gravado; vazio quando não é uma data. */
export function dataLegivel(bruto: unknown): string {
  const data = apara(bruto)
  return Number.isNaN(Date.parse(data)) ? '' : data
}

/** Vazio quando a hora não se lê ou a soma passa do fim do calendário. */
export function horaMais(iso: string, prazo: number): string {
  const fim = new Date(Date.parse(iso) + prazo)
  return Number.isNaN(fim.getTime()) ? '' : fim.toISOString()
}

function seCouber(digitos: string): string {
  const { minimo, maximo } = FAIXA_DIGITOS_NUMERO
  return digitos.length >= minimo && digitos.length <= maximo ? digitos : ''
}
