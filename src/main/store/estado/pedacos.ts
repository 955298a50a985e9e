import type { State } from './estado'

const REGISTROS_POR_PEDACO = 100

/**
 * O mesmo texto de `JSON.stringify(estado, null, 2)`, aos pedaços: montar o histórico em um texto só, de
 * vários megabytes, leva mais que o dobro do tempo em um computador ocupado.
 */
export function* emPedacos(estado: State): Generator<string> {
  const campos = Object.entries(estado).filter(([, valor]) => valor !== undefined)
  for (const [posicao, [chave, valor]] of campos.entries()) {
    yield `${posicao === 0 ? '{' : ','}\n  "${chave}": `
    if (Array.isArray(valor) && valor.length > 0) yield* listaEmPedacos(valor)
    else yield comRecuo(valor)
  }
  yield '\n}'
}

function* listaEmPedacos(lista: unknown[]): Generator<string> {
  for (let inicio = 0; inicio < lista.length; inicio += REGISTROS_POR_PEDACO) {
    const pedaco = comRecuo(lista.slice(inicio, inicio + REGISTROS_POR_PEDACO))
    // Em separado: emendar um sinal que seja obriga a copiar o pedaço inteiro.
    yield inicio === 0 ? '[' : ','
    yield pedaco.slice('['.length, -'\n  ]'.length)
  }
  yield '\n  ]'
}

/** Escrito dentro de uma lista, o valor já sai com o recuo que tem dentro do estado. */
const comRecuo = (valor: unknown): string =>
  JSON.stringify([valor], null, 2).slice('[\n  '.length, -'\n]'.length)
