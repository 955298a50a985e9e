import { pareceConsulta } from '#main/base/chats'
import { chaveDeComparacao } from './comparacao'
import { leitorDeDatas, lerData, mesmaData } from './datas'
import { type Celula, Numero } from './grade'
import { leitorDeNumeros } from './numeros'

type Casa = (celula: Celula, chave?: string) => boolean

/** Um telefone, um CPF ou um CNPJ se bastam: as palavras em volta não mudam de quem são. */
const NUMERO_LONGO = /(?<![a-z\d][./-]?)\d(?:[ .()-]{0,2}\d|\/\d(?=\d{3}-?\d\d(?!\d))){9,}(?![./-]?[a-z\d])/g
/** O de "10235, 10236"; a vírgula dos centavos não separa. */
const ENTRE_VALORES = /[;\n]|,(?!\d\d?(?!\d))| \/ /
const BARRA_DO_CNPJ = /^(\d{8})\/(?=\d{6}$)/
/** O 55 de um telefone. */
const PAIS = /^55(?=\d{10,11}$)/
/** À brasileira ou à americana. Um zero na frente é o de um código, e "1.1" e "1.10", os de dois itens de uma lista. */
const ESCRITAS_DE_NUMERO = [
  /^\s*(?:r\$)?[\s-]*(?!0\d)(?:\d+|\d{1,3}(?:\.\d{3})+)(?:,\d+)?\s*$/i,
  /^\s*-?(?!0\d)[\d,]+(?:\.\d\d)?\s*$/,
]

/**
 * Quais células de uma coluna são iguais ao que se procura. Pontos, traços e o 55 de um telefone não contam; os zeros do
 * começo de um código, só em um texto.
 */
export function igualA(procurado: string, celulas: Celula[]): Casa {
  const chave = chaveDeComparacao(procurado)
  if (!/\d/.test(chave)) return (celula, dela = chaveDeComparacao(String(celula))) => dela === chave

  // Uma célula pode ter vários valores; o que se procura é um só.
  const ditos = codigosDe(procurado)
  const codigos = ditos.length > 1 || pareceConsulta(procurado) ? [semSinais(chave)] : ditos
  const juntos = codigos.map(soLetrasEAlgarismos)
  const numero = leitorDeNumeros([])(procurado)
  const numeros = (numero === undefined ? codigos.map(Number) : [numero]).map(semPais)
  const data = lerData(chave)
  const lerDatas = data && leitorDeDatas(celulas)
  const lerNumeros = leitorDaColuna(celulas)
  return (celula, dela = chaveDeComparacao(String(celula))) => {
    if (dela === chave) return true
    const valor = lerNumeros(celula)
    if (valor !== undefined) return numeros.includes(semPais(valor))
    if (data && mesmaData(data, lerDatas?.(celula))) return true
    // Quase toda célula para aqui.
    const junta = soLetrasEAlgarismos(dela)
    if (!juntos.some((codigo) => junta.includes(codigo))) return false
    return codigosDe(String(celula)).some((codigo) => codigos.includes(codigo))
  }
}

/** As que têm o texto em algum lugar, ou são iguais a ele. */
export function contem(procurado: string, celulas: Celula[]): Casa {
  const chave = chaveDeComparacao(procurado)
  const igual = /\d/.test(chave) ? igualA(procurado, celulas) : undefined
  return (celula) => {
    const dela = chaveDeComparacao(String(celula))
    return dela.includes(chave) || (dela !== '' && igual?.(celula, dela)) === true
  }
}

/** Uma coluna de textos é de números quando todos o são. */
function leitorDaColuna(celulas: Celula[]): (celula: Celula) => number | undefined {
  const todos = ESCRITAS_DE_NUMERO.some((escrita) =>
    celulas.every((celula) => celula instanceof Numero || escrita.test(celula) || !/\d/.test(celula)),
  )
  const ler = todos ? leitorDeNumeros(celulas) : undefined
  return (celula) => (celula instanceof Numero ? celula.valor : ler?.(celula))
}

/** Os códigos que um texto diz, sem os sinais; um texto comum é um só. */
function codigosDe(texto: string): string[] {
  const longos = chaveDeComparacao(texto).match(NUMERO_LONGO)
  if (longos) return longos.map(semSinais)
  const partes = texto.split(ENTRE_VALORES)
  return (partes.every((parte) => /\d/.test(parte)) ? partes : [texto]).map((parte) =>
    semSinais(chaveDeComparacao(parte)),
  )
}

const semSinais = (chave: string): string =>
  chave
    .replace(/[^a-z\d,/]+/g, '')
    .replace(BARRA_DO_CNPJ, '$1')
    .replace(PAIS, '')

const soLetrasEAlgarismos = (chave: string): string => chave.replace(/[^a-z\d]+/g, '')

const semPais = (numero: number): string => String(numero).replace(PAIS, '')
