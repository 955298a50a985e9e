import {
  chatDoNumero,
  digitosDoNumero,
  ehGrupo,
  formasDoMesmoNumero,
  numeroDoChatDireto,
  numeroDoPiloto,
} from './chats'

const DIGITOS_COMPARADOS = 8
const CHAT_QUE_RECEBE = /^(?:[0-9]{5,32}@(?:c\.us|s\.whatsapp\.net|lid)|[0-9]{5,32}(?:-[0-9]{1,20})?@g\.us)$/
const NUMERO_ESCRITO = /^[0-9\s+().\-\u2010-\u2015]+$/

/**
 * O destino na forma única em que ele passa pelos portões e vai ao serviço; vazio se não é um chat nem um
 * telefone. Com uma sobra no fim ("…:12", "… ramal 2"), o portão leria um número, e o serviço, outro.
 */
export function destinoDeEnvio(bruto: string): string {
  // Um número copiado da agenda do celular traz marcas de direção, que ninguém vê.
  const destino = bruto
    .replace(/\p{Cf}+/gu, '')
    .trim()
    .toLowerCase()
  if (destino.includes('@')) return CHAT_QUE_RECEBE.test(destino) ? destino : ''
  const numero = NUMERO_ESCRITO.test(destino) ? numeroDoPiloto(destino) : ''
  return numero.startsWith('+') ? chatDoNumero(numero) : numero
}

/** Só para recusar: pelo final, o mesmo número em outro DDD também conta. */
export function mesmoNumero(a: string, b: string): boolean {
  const [umDeles, outro] = [digitosDoNumero(a), digitosDoNumero(b)]
  if (!umDeles || !outro) return false
  if (umDeles.length < DIGITOS_COMPARADOS || outro.length < DIGITOS_COMPARADOS) return umDeles === outro
  return umDeles.slice(-DIGITOS_COMPARADOS) === outro.slice(-DIGITOS_COMPARADOS)
}

/** Só para recusar um envio; o que libera algo pergunta a `destinoConfirmado`. */
export function mesmoDestino(a: string, b: string): boolean {
  const [um, outro] = [a.trim().toLowerCase(), b.trim().toLowerCase()]
  if (!um || !outro) return false
  if (um === outro) return true
  if (ehGrupo(um) || ehGrupo(outro)) return false
  return mesmoNumero(um, outro)
}

/** Para liberar: o número inteiro, pois os mesmos 8 dígitos em outro DDD são outra pessoa. */
export function destinoConfirmado(a: string, b: string): boolean {
  const [um, outro] = [destinoDeEnvio(a), destinoDeEnvio(b)]
  if (!um || !outro) return false
  if (um === outro) return true
  const [numero, comparado] = [numeroInteiro(um), numeroInteiro(outro)]
  return numero !== '' && comparado !== '' && formasDoMesmoNumero(numero).includes(comparado)
}

const numeroInteiro = (destino: string): string =>
  destino.includes('@') ? numeroDoChatDireto(destino) : destino
