import type { State } from './estado'

const REGISTROS_POR_PEDACO = 100

/**
 * O mesmo texto de `JSON.stringify(estado, null, 2)`, aos pedaços. É o estado do momento da chamada: só os
 * registros das listas longas são lidos depois, e os que entrarem ou saírem delas ficam para a próxima vez.
 */
export function emPedacos(estado: State): Iterable<string> {
  const campos = Object.entries(estado).filter(([, valor]) => valor !== undefined)
  return objetoEmPedacos(
    campos.map(([chave, valor]) => [chave, ehLonga(valor) ? listaEmPedacos([...valor]) : [comRecuo(valor)]]),
  )
}

const ehLonga = (valor: unknown): valor is unknown[] =>
  Array.isArray(valor) && valor.length > REGISTROS_POR_PEDACO

function* objetoEmPedacos(campos: [chave: string, pedacos: Iterable<string>][]): Generator<string> {
  for (const [posicao, [chave, pedacos]] of campos.entries()) {
    yield `${posicao === 0 ? '{' : ','}\n  "${chave}": `
    yield* pedacos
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
