import { ehRegistro } from '#main/base/texto'

type Registro = Record<string, unknown>

export function leituraSegura(trecho: string): unknown {
  try {
    return JSON.parse(trecho)
  } catch {
    return undefined
  }
}

/** Onde começa o valor da chave, se ele abre com `{` ou `[`; -1 quando não há. */
export function inicioDoValor(texto: string, chave: string, abertura: '{' | '['): number {
  const achado = new RegExp(`"${chave}"\\s*:\\s*\\${abertura}`).exec(texto)
  return achado ? achado.index + achado[0].length - 1 : -1
}

/** O objeto guardado sob a chave, em um JSON cortado ou estragado em outro ponto. */
export function recortarObjeto(texto: string, chave: string): Registro | null {
  const inicio = inicioDoValor(texto, chave, '{')
  const fim = inicio < 0 ? -1 : fimDoObjeto(texto, inicio)
  const valor = fim < 0 ? null : leituraSegura(texto.slice(inicio, fim))
  return ehRegistro(valor) ? valor : null
}

/** Os objetos inteiros da lista, um a um: o que está estragado não leva os vizinhos. */
export function recortarLista(texto: string, chave: string): Registro[] {
  const achados: Registro[] = []
  let posicao = inicioDoValor(texto, chave, '[') + 1
  while (posicao > 0 && posicao < texto.length && texto[posicao] !== ']') {
    if (texto[posicao] !== '{') {
      posicao++
      continue
    }
    const fim = fimDoObjeto(texto, posicao)
    if (fim < 0) break
    const valor = leituraSegura(texto.slice(posicao, fim))
    if (ehRegistro(valor)) achados.push(valor)
    posicao = fim
  }
  return achados
}

/** A posição logo depois da chave que fecha; chaves dentro de textos não contam. */
function fimDoObjeto(texto: string, inicio: number): number {
  let nivel = 0
  let emTexto = false
  for (let i = inicio; i < texto.length; i++) {
    const letra = texto[i]
    if (emTexto) {
      if (letra === '\\') i++
      else if (letra === '"') emTexto = false
    } else if (letra === '"') emTexto = true
    else if (letra === '{') nivel++
    else if (letra === '}' && --nivel === 0) return i + 1
  }
  return -1
}
