import { aosPoucos, comFolego } from '#main/base/aos-poucos'
import { type Celula, colunasCheias, type Linha, Numero, textoDa } from './grade'

const BRASILEIRO = /^-?(?:[1-9]\d{0,2}(?:\.\d{3})+|\d*)(?:,\d+)?$/
/** "1.250" é mil e tantos para um brasileiro, e um e pouco para o Excel. */
export const DUAS_LEITURAS = /^\D{0,4}\d{1,3}[.,]\d{3}\D{0,15}$/
/** "3322.1100" é um telefone, e "1.1", o número de um item. */
const CENTAVOS_COM_PONTO = /^-?0?\.|\.\d\d$/
const AMERICANO = /^-?(?:[1-9]\d{0,2}(?:,\d{3})+|\d*)(?:\.\d+)?$/
/** A de "8 pessoas", de "30,5 m²" e de "15%", e o "D" de um saldo devedor. */
const UNIDADE = /(?<=^\D{0,4}[\d.,]+) ?(\p{L}{1,15}?[²³]?|%)s?$/iu
/** "9:30", "09:30:00", "9h30" e "9 horas". */
const TEMPO = /^\s*([-+]?)(\d+) ?(?::(?=\d)|h(?:ora)?s?) ?([0-5]\d)?(?::([0-5]\d)|min)?\s*$/i

export const ehTempo = (celula: Celula): boolean => TEMPO.test(String(celula))

/** `undefined`, quando a célula não diz um número. */
export const numeroDa = (celula: Celula): number | undefined =>
  celula instanceof Numero ? celula.valor : lerNumero(semSinais(celula))

/** O de "8 pessoas" também; de um tempo, as horas. */
export const quantidadeDa = (celula: Celula): number | undefined =>
  celula instanceof Numero ? celula.valor : lerNumero(soONumero(emHoras(celula)))

/** O que cada célula de uma coluna soma e compara. */
export function leitorDeNumeros(celulas: Celula[]): typeof numeroDa {
  const unidades = new Set(
    celulas.flatMap((celula) => UNIDADE.exec(emHoras(String(celula).trim()))?.[1]?.toLowerCase() ?? []),
  )
  // Com duas, como em "500 g" e "2 kg", a soma não diria nada.
  return unidades.size > 1 ? numeroDa : quantidadeDa
}

/**
 * "1.250" é mil e tantos para quem digita, e um e pouco para muito programa, que escreve todas as colunas do mesmo jeito: um
 * "7.20" em uma decide por todas, e o que ele escreveu passa a ser um número, como os do Excel. `true`: nada decidiu.
 */
export async function tirarADuvidaDoPonto(linhas: Linha[]): Promise<boolean> {
  const emDuvida = await aosPoucos(linhas, (linha) =>
    linha.flatMap((escrito, coluna) =>
      typeof escrito === 'string' && DUAS_LEITURAS.test(escrito) && lerAmericano(soONumero(escrito))
        ? [{ linha, coluna, escrito }]
        : [],
    ),
  )
  if (emDuvida.length === 0) return false
  const casas: Set<string>[] = []
  let comCentavos = false
  for await (const linha of comFolego(linhas))
    for (const coluna of colunasCheias(linha)) {
      const numero = linha[coluna] instanceof Numero ? '' : soONumero(textoDa(linha, coluna))
      if (lerAmericano(numero) !== undefined) {
        casas[coluna] = (casas[coluna] ?? new Set()).add(numero.split('.')[1] ?? '')
        comCentavos ||= CENTAVOS_COM_PONTO.test(numero)
      } else if (lerBrasileiro(numero) !== undefined) return false
    }
  if (!comCentavos || casas.some(deQuemDigita)) return emDuvida.some(({ escrito }) => escrito.includes('.'))
  for (const { linha, coluna, escrito } of emDuvida)
    linha[coluna] = new Numero(semSinais(escrito).replaceAll(',', ''))
  return false
}

/** "1.250" e "35.90" em uma coluna: um programa põe as mesmas casas em todos, ou nenhum zero a mais. */
const deQuemDigita = (casas: Set<string>): boolean =>
  new Set([...casas].map(({ length }) => length)).size > 1 && [...casas].some((uma) => /\d0$/.test(uma))

const lerNumero = (texto: string): number | undefined => lerBrasileiro(texto) ?? lerAmericano(texto)

const lerBrasileiro = (texto: string): number | undefined =>
  BRASILEIRO.test(texto) && /\d/.test(texto) ? Number(texto.replaceAll('.', '').replace(',', '.')) : undefined

const lerAmericano = (texto: string): number | undefined =>
  AMERICANO.test(texto) && /\d/.test(texto) ? Number(texto.replaceAll(',', '')) : undefined

/** "9:30" é "9,5h". */
const emHoras = (celula: string): string =>
  celula.replace(TEMPO, (_, sinal, horas, minutos = 0, segundos = 0) =>
    `${sinal}${Number(horas) + minutos / 60 + segundos / 3_600}h`.replace('.', ','),
  )

const soONumero = (celula: string): string => semSinais(celula.trim().replace(UNIDADE, ''))

/** "(10,00)" e "10,00-" são o que se deve. */
function semSinais(celula: string): string {
  const texto = celula.replace(/r\$|\s|^\s*\+/gi, '')
  return /^\(.+\)$|^[^-].*-$/.test(texto) ? `-${texto.replace(/[()-]/g, '')}` : texto
}
