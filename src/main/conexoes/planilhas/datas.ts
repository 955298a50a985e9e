import { doisDigitos } from '#main/base/tempo'
import { diaLocal } from '#shared/dias'

/** Só o que o texto diz: "28/12" não tem ano, e "14h" não tem dia. */
export type Data = { dia?: string; ano?: string | undefined; hora?: string | undefined }

const MESES = ['jan', 'fev', 'mar', 'abr', 'mai', 'jun', 'jul', 'ago', 'set', 'out', 'nov', 'dez']
const RELATIVOS: Record<string, number> = { ontem: -1, hoje: 0, amanha: 1, 'depois de amanha': 2 }
const TETO_DA_DATA = 40
const SEMANA =
  /^(?:dia|(?:segunda|terca|quarta|quinta|sexta|seg|ter|qua|qui|sex|sab|sabado|dom|domingo)(?:-feira)?)[., ]+/
const HORA =
  /(?:^|[t, ]+(?:as )?)(\d{1,2})(?::(\d\d)(?::\d\d)?(?:\.\d+)?(?:z|[+-]\d\d:?\d\d)?|h(\d\d)?| ?h(?:s|oras)?)$/
const DO_ARQUIVO = /^(\d{4})-(\d{1,2})-(\d{1,2})$/
const COM_SINAIS = /^(\d{1,2})([/.-])(\d{1,2})(?:\2(\d{4}|\d\d))?$/
const POR_EXTENSO = /^(\d{1,2})o?(?: de |[ /-])([a-z]{3,9})\.?(?:(?: de |[ /-])(\d{4}|\d\d))?$/
const DIA_ZERO_DO_EXCEL = Date.UTC(1899, 11, 30)
const MS_POR_DIA = 86_400_000
/** Como o Excel. */
const ULTIMO_ANO_DESTE_SECULO = 49

/** `chave`: o texto já sem acentos nem maiúsculas. */
export function lerData(chave: string): Data | undefined {
  if (chave.length > TETO_DA_DATA || !/\d/.test(chave)) return undefined
  const texto = chave.replace(SEMANA, '')
  const achada = HORA.exec(texto)
  const hora = achada ? `${doisDigitos(Number(achada[1]))}:${achada[2] ?? achada[3] ?? '00'}` : undefined
  if (achada?.index === 0) return { hora }
  const data = lerDia(texto.slice(0, achada?.index))
  return data && { ...data, hora }
}

/** O dia de que fala quem escreve "amanhã"; vazio para outro texto. */
export function diaRelativo(chave: string, hoje: Date): string {
  const dias = RELATIVOS[chave.replace(/^(?:para|pra) /, '')]
  if (dias === undefined) return ''
  return diaLocal(new Date(hoje.getFullYear(), hoje.getMonth(), hoje.getDate() + dias))
}

/** O que o Excel guarda no lugar da data, e mostra quando a célula não tem formato. */
export function serialDaData({ dia, ano }: Data): string {
  return ano ? String((Date.parse(`${ano}-${dia}`) - DIA_ZERO_DO_EXCEL) / MS_POR_DIA) : ''
}

function lerDia(texto: string): Data | undefined {
  const [, ano, mes, dia] = DO_ARQUIVO.exec(texto) ?? []
  if (ano) return montar(dia, mes, ano)
  const [, um, sinal, outro, final] = COM_SINAIS.exec(texto) ?? []
  // "12-3" e "12.5" são um código e um número.
  if (um) return final || sinal === '/' ? (montar(um, outro, final) ?? montar(outro, um, final)) : undefined
  const [, numero, nome = '', doFim] = POR_EXTENSO.exec(texto) ?? []
  return montar(numero, MESES.indexOf(nome.slice(0, 3)) + 1, doFim)
}

function montar(dia = '', mes: string | number = '', ano?: string): Data | undefined {
  const [d, m] = [Number(dia), Number(mes)]
  if (!(d >= 1 && d <= 31 && m >= 1 && m <= 12)) return undefined
  return { dia: `${doisDigitos(m)}-${doisDigitos(d)}`, ano: ano && anoInteiro(ano) }
}

/** "26" é 2026, e "85", 1985. */
const anoInteiro = (ano: string): string =>
  ano.length === 4 ? ano : `${Number(ano) <= ULTIMO_ANO_DESTE_SECULO ? 20 : 19}${ano}`
