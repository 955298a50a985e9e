import { numeroDoPiloto, pareceConsulta } from '#main/base/chats'
import { chaveDeComparacao } from './comparacao'
import { dataDa, lerData, mesmaData, semOAviso } from './datas'
import { type Celula, Numero } from './grade'
import { numeroDa } from './numeros'
import { procurarTelefone, SO_UM_TELEFONE } from './telefones'

type Casa = (celula: Celula, chave?: string) => boolean

/** Um telefone, um CPF ou um CNPJ se bastam: as palavras em volta não mudam de quem são. */
const NUMERO_LONGO = /(?<![a-z\d][./-]?)\d(?:[ .()-]{0,2}\d|\/\d(?=\d{3}-?\d\d(?!\d))){9,}(?![./-]?[a-z\d])/g
/** O de "10235, 10236"; a vírgula dos centavos não separa. */
const ENTRE_VALORES = /[;\n]|,(?!\d\d?(?!\d))| \/ /
const BARRA_DO_CNPJ = /^(\d{8})\/(?=\d{6}$)/
/** O 55 de um telefone. */
const PAIS = /^55(?=\d{10,11}$)/
const QUANTIA = /^\s*(?:r\$)?[\s+-]*[\d.]+,\d\d?\s*$/i
/** "O-" não é "O+", nem "-2" é "2". Solto, um traço só enfeita; e um "+" na frente não muda nada. */
const SINAL = /^-(?=[a-z\d])|(?<=[a-z\d])[+-]$/

/**
 * Quais células são iguais ao que se procura. Pontos, traços e o 55 de um telefone não contam; os zeros do
 * começo de um código, só em um texto.
 */
export function igualA(pedido: string): Casa {
  const procurado = semOAviso(pedido)
  const chave = chaveDeComparacao(procurado)
  if (!/\d/.test(chave)) {
    const nome = chaveDoNome(chave)
    return (celula, dela = chaveDeComparacao(String(celula))) => chaveDoNome(dela) === nome
  }
  const sinal = sinalDe(chave)
  // Uma célula pode ter vários valores; o que se procura é um só.
  const ditos = codigosDe(procurado)
  const codigos = ditos.length > 1 || pareceConsulta(procurado) ? [semSinais(chave)] : ditos
  const juntos = codigos.map(semTracos)
  const procurados = juntos.map(soLetrasEAlgarismos)
  const numero = numeroDa(procurado)
  const numeros = (numero === undefined ? juntos.map(Number) : [numero]).map(semPais)
  const doPiloto = SO_UM_TELEFONE.test(procurado) ? numeroDoPiloto(procurado) : ''
  const telefone = doPiloto ? procurarTelefone(doPiloto).ehDele : undefined
  const data = lerData(chave)
  return (celula, dela = chaveDeComparacao(String(celula))) => {
    if (dela === chave) return true
    if (celula instanceof Numero) return numeros.includes(semPais(celula.valor))
    if (QUANTIA.test(celula)) return numero !== undefined && numeroDa(celula) === numero
    if (data && mesmaData(data, dataDa(celula))) return true
    // Um CPF pode ter os algarismos de um telefone com o zero do interurbano.
    if (!/^0\d{10}$/.test(dela) && telefone?.(celula)) return true
    // Quase toda célula para aqui.
    const junta = soLetrasEAlgarismos(dela)
    if (!procurados.some((codigo) => junta.includes(codigo)) || sinalDe(dela) !== sinal) return false
    return codigosDe(celula).some((codigo) => codigos.some((outro) => mesmoCodigo(codigo, outro)))
  }
}

/** As que têm o texto em algum lugar, ou são iguais a ele. */
export function contem(procurado: string): Casa {
  const chave = chaveDeComparacao(semOAviso(procurado))
  const igual = /\d/.test(chave) ? igualA(procurado) : undefined
  return (celula) => {
    const dela = chaveDeComparacao(String(celula))
    return dela.includes(chave) || (dela !== '' && igual?.(celula, dela)) === true
  }
}

/** A mesma para todas as escritas de um nome, de um telefone ou de um CPF: é o que uma conta junta. */
export function chaveDoGrupo(celula: Celula): string {
  const chave = chaveDeComparacao(String(celula))
  if (!/\d/.test(chave)) return chaveDoNome(chave)
  const junta = chave.replace(NUMERO_LONGO, (numero) => semTracos(semSinais(numero)))
  // "2.5" não é "25".
  return semSinais(junta.replace(/(?<=\d)\.(?=\d)/g, ','))
}

/** Duas células inteiras. Um CPF guardado como número perdeu os zeros do começo. */
export function dizemOMesmo(uma: Celula, outra: Celula): boolean {
  const ler = (celula: Celula) => semSinais(chaveDeComparacao(String(celula)))
  if (!(uma instanceof Numero || outra instanceof Numero)) return mesmoCodigo(ler(uma), ler(outra))
  const semZeros = (celula: Celula) => semTracos(ler(celula)).replace(/^0+/, '')
  return semZeros(uma) === semZeros(outra)
}

/** Os códigos que um texto diz; um texto comum é um só. */
function codigosDe(texto: string): string[] {
  const longos = chaveDeComparacao(texto).match(NUMERO_LONGO)
  if (longos) return longos.map(semSinais).map(semTracos)
  const partes = texto.split(ENTRE_VALORES)
  return (partes.every((parte) => /\d/.test(parte)) ? partes : [texto]).map((parte) =>
    semSinais(chaveDeComparacao(parte)),
  )
}

/** Quem cala o traço diz o mesmo; "1-12" e "11-2", não. */
const mesmoCodigo = (um: string, outro: string): boolean =>
  um === outro || (semTracos(um) === semTracos(outro) && !(um.includes('-') && outro.includes('-')))

/** Só com os traços, que um espaço também faz. */
const semSinais = (chave: string): string =>
  chave
    .replace(/[^\p{L}\d,/ -]+/gu, '')
    .trim()
    .replace(/[ -]+/g, '-')

const chaveDoNome = (chave: string): string => semTracos(semSinais(chave)) + sinalDe(chave) || chave

const sinalDe = (chave: string): string => SINAL.exec(chave)?.[0] ?? ''

const semTracos = (codigo: string): string =>
  codigo.replaceAll('-', '').replace(BARRA_DO_CNPJ, '$1').replace(PAIS, '')

const soLetrasEAlgarismos = (chave: string): string => chave.replace(/[^a-z\d]+/g, '')

const semPais = (numero: number): string => String(numero).replace(PAIS, '')
