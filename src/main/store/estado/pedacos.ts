import type { State } from './estado'

const REGISTROS_POR_PEDACO = 100
const LONGAS: readonly (keyof State)[] = ['messages', 'logs']

/**
 * O mesmo texto de `JSON.stringify(estado, null, 2)`, aos pedaços. É o estado do momento da chamada, embora as
 * listas longas só sejam escritas depois: os registros delas não mudam, dão lugar a outros.
 */
export function emPedacos(estado: State): Iterable<string> {
  const campos = Object.entries(estado).filter(([, valor]) => valor !== undefined)
  return objetoEmPedacos(
    campos.map(([chave, valor]) => [
      chave,
      ehLonga(chave, valor) ? listaEmPedacos([...valor]) : [comRecuo(valor)],
    ]),
  )
}

const ehLonga = (chave: string, valor: unknown): valor is unknown[] =>
  LONGAS.some((longa) => longa === chave) && Array.isArray(valor) && valor.length > REGISTROS_POR_PEDACO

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
