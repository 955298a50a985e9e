import { doisDigitos, horaDe } from '#main/base/tempo'
import { diaLocal } from '#shared/dias'
import { chaveDeComparacao } from './comparacao'

/** Só o que o texto diz: "28/12" não tem ano, e "14h" não tem dia. */
export type Data = { dia?: string; ano?: string | undefined; hora?: string | undefined }
/** O que uma célula diz ao lado das outras da coluna: "2026-12-28" e "18:00", ou só um dos dois. */
export type Momento = { dia: string; hora: string; comAno: boolean }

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
const SEGUNDO_NUMERO = /^\d{1,2}[/.-](\d{1,2})[/.-]\d/
/** O "hs." de "10:30 hs.", ou uma observação. */
const DEPOIS_DA_DATA = /(?<=\d)[^\dh:]\D*$/
/** Sem os segundos, "10:00-12:00" são duas horas do mesmo dia. */
const COM_FUSO =
  /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d)(?::(\d\d)(?:\.\d+)?)? ?(?:Z|UTC|(?<=:\d\d:.*)([+-]\d\d):?(\d\d)?)$/
/** Como o Excel. */
const ULTIMO_ANO_DESTE_SECULO = 49

/** `chave`: o texto já sem acentos nem maiúsculas. */
export function lerData(chave: string, mesNaFrente = false): Data | undefined {
  if (chave.length > TETO_DA_DATA || !/\d/.test(chave)) return undefined
  const texto = chave.replace(SEMANA, '')
  const achada = HORA.exec(texto)
  const hora = achada ? `${doisDigitos(Number(achada[1]))}:${achada[2] ?? achada[3] ?? '00'}` : undefined
  if (achada?.index === 0) return { hora }
  const data = lerDia(texto.slice(0, achada?.index), mesNaFrente)
  return data && { ...data, hora }
}

/** Um sistema americano põe o mês na frente, e só a coluna inteira o denuncia. O que não diz o ano é o dia mais `perto`. */
export function leitorDeMomentos(celulas: string[], perto: Date): (celula: string) => Momento | undefined {
  const mesNaFrente = celulas.some((celula) => Number(SEGUNDO_NUMERO.exec(celula.trim())?.[1]) > 12)
  return (celula) => {
    const chave = chaveDeComparacao(celula)
    const data = lerData(chave, mesNaFrente) ?? lerData(chave.replace(DEPOIS_DA_DATA, ''), mesNaFrente)
    if (!data) return undefined
    const { dia = '', ano, hora = '' } = data
    return { dia: dia && `${ano ?? anoMaisPerto(dia, perto)}-${dia}`, hora, comAno: ano !== undefined }
  }
}

/** Um sistema na nuvem exporta a hora de outro fuso, e a venda da noite cairia no dia seguinte. */
export function naHoraDaqui(celula: string): string {
  const [, dia, hora, segundos = '00', horas = '+00', minutos = '00'] = COM_FUSO.exec(celula) ?? []
  if (!dia) return celula
  // À meia-noite em ponto, é um dia sem hora.
  if (hora === '00:00' && segundos === '00') return dia
  const data = new Date(`${dia}T${hora}:${segundos}${horas}:${minutos}`)
  return Number.isNaN(data.getTime()) ? celula : `${diaLocal(data)} ${horaDe(data)}`
}

/** O dia de que fala quem escreve "amanhã"; vazio para outro texto. */
export function diaRelativo(chave: string, hoje: Date): string {
  const dias = RELATIVOS[chave.replace(/^(?:para|pra) /, '')]
  if (dias === undefined) return ''
  return diaLocal(new Date(hoje.getFullYear(), hoje.getMonth(), hoje.getDate() + dias))
}

function anoMaisPerto(dia: string, perto: Date): number {
  const distancia = (ano: number) => Math.abs(Date.parse(`${ano}-${dia}`) - perto.getTime())
  const ano = perto.getFullYear()
  return [ano - 1, ano + 1].find((outro) => distancia(outro) < distancia(ano)) ?? ano
}

function lerDia(texto: string, mesNaFrente: boolean): Data | undefined {
  const [, ano, mes, dia] = DO_ARQUIVO.exec(texto) ?? []
  if (ano) return montar(dia, mes, ano)
  const [, um, sinal, outro, final] = COM_SINAIS.exec(texto) ?? []
  // "12-3" e "12.5" são um código e um número.
  if (um && !final && sinal !== '/') return undefined
  if (um && mesNaFrente) return montar(outro, um, final) ?? montar(um, outro, final)
  if (um) return montar(um, outro, final) ?? montar(outro, um, final)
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
