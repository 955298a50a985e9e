import { digitosDoNumero, ehGrupo, formasDoMesmoNumero, numeroDoChatDireto, numeroDoPiloto } from './chats'

const DIGITOS_COMPARADOS = 8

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
  const [um, outro] = [a.trim().toLowerCase(), b.trim().toLowerCase()]
  if (!um || !outro) return false
  if (um === outro) return true
  const [numero, comparado] = [numeroInteiro(um), numeroInteiro(outro)]
  return numero !== '' && comparado !== '' && formasDoMesmoNumero(numero).includes(comparado)
}

function numeroInteiro(destino: string): string {
  return destino.includes('@') ? numeroDoChatDireto(destino) : numeroDoPiloto(destino)
}
