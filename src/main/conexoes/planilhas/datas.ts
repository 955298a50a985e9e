import { aosPoucos } from '#main/base/aos-poucos'
import { doisDigitos, horaDe } from '#main/base/tempo'
import { diaLocal } from '#shared/dias'
import { chaveDeComparacao } from './comparacao'
import type { Celula, Linha } from './grade'

/** Só o que o texto diz: "28/12" não tem ano, "11/2026" não tem dia, e "14h" só tem a hora. */
export type Data = Partial<Record<'ano' | 'mes' | 'dia' | 'hora', string | undefined>> & {
  /** O ano é o que o Excel guardou, e não o que ele mostra. */
  anoEscondido?: boolean
}

/** Quem digita "2/1" em dezembro fala do ano seguinte, e o Excel guarda o que acaba: na planilha, nenhum dos dois aparece. */
export const ANO_QUE_NAO_APARECE = ' (ano?)'
const MESES =
  'janeiro fevereiro marco abril maio junho julho agosto setembro outubro novembro dezembro'.split(' ')
const TETO_DA_DATA = 40
/** "às 14h30", "14:30:00", "T14:30" e " - 14:30". */
const HORA = /(?:^|[t, ]+(?:[-–] )?(?:as )?)(\d{1,2})(?::(\d\d)(?::\d\d(?:\.\d+)?)?|h(\d\d)?| ?h(?:s|oras)?)$/
/** À brasileira. Só o que assim não existe se lê de outro jeito: não há um mês 26, nem um 31. */
const FORMAS = [
  /^(?<ano>\d{4})-(?<mes>\d{1,2})(?:-(?<dia>\d{1,2}))?$/,
  /^(?<mes>\d{1,2})[/-](?<ano>\d{4})$/,
  /^(?:(?<dia>\d{1,2})o?(?: de |[ /-]))?(?<mes>[a-z]{3,9})\.?(?: de |[ /-])(?<ano>\d{4}|\d\d)$/,
  /^(?<dia>\d{1,2})o?(?: de |[ /-])(?<mes>[a-z]{3,9})\.?$/,
  /^(?<dia>\d{1,2})([/.-])(?<mes>\d{1,2})\2(?<ano>\d{4}|\d\d)$/,
  // Sem o ano, "12-3" e "12.5" são um código e um número.
  /^(?<dia>\d{1,2})\/(?<mes>\d{1,2})$/,
  /^(?<mes>\d{1,2})\/(?<ano>\d\d)$/,
  /^(?<mes>\d{1,2})([/.-])(?<dia>\d{1,2})\2(?<ano>\d{4}|\d\d)$/,
]
/** Não há um mês 28. */
const DIA_NA_FRENTE = /^\s*(?:1[3-9]|2\d|3[01])([/-])\d{1,2}\1\d/
const MES_NA_FRENTE = /^\s*\d{1,2}([/-])(?:1[3-9]|2\d|3[01])\1(?:\d{4}|\d\d)(?!\S)/
const MES_DIA_E_ANO = /^\s*(\d{1,2})([/-])(\d{1,2})\2(\d{4}|\d\d)(?!\S)/
/** O "seg" de "seg 28/12", e o "hs." de "10:30 hs.". */
const EM_VOLTA = /^[a-z-]+[., ]+(?=\d)|(?<=\d)[^\dh:]\D*$/g
/** O que vem depois de um dia com o ano, como em "28/12/2026 14:00 às 15:00", não muda o dia; outro dia, sim. */
const COMECA_COM_UM_DIA =
  /^(\d{1,4}([/.-])\d{1,2}\2\d{2,4})(?![\d/.-]|.*\d[/.-]\d+[/.-]\d)(?:\D*(\d{1,2}(?::\d\d|h(?:\d\d)?)))?.*$/
/** Sem os segundos, "10:00-12:00" são duas horas do mesmo dia. */
const COM_FUSO =
  /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d)(?::(\d\d)(?:\.\d+)?)? ?(?:Z|UTC|(?<=:\d\d:.*)([+-]\d\d):?(\d\d)?)$/
/** Como o Excel. */
const ULTIMO_ANO_DESTE_SECULO = 49

/** O ano guardado passa a valer como se aparecesse. */
export const semOAviso = (celula: string): string => celula.replace(ANO_QUE_NAO_APARECE, '')

/** Em uma coluna com o mês na frente, "04/03/2026" é 3 de abril: escrito sem dúvida, ninguém o toma por 4 de março. */
export async function tirarADuvidaDoMes(linhas: Linha[]): Promise<void> {
  const colunasCom = (escrita: RegExp) =>
    aosPoucos(linhas, (linha) =>
      linha.flatMap((celula, coluna) => (escrita.test(String(celula)) ? [coluna] : [])),
    )
  const doMes = new Set(await colunasCom(MES_NA_FRENTE))
  if (doMes.size > 0) for (const coluna of await colunasCom(DIA_NA_FRENTE)) doMes.delete(coluna)
  for (const coluna of doMes)
    for (const linha of linhas) {
      const celula = linha[coluna]
      if (typeof celula === 'string')
        linha[coluna] = celula.replace(
          MES_DIA_E_ANO,
          (_, mes, __, dia, ano) => `${anoInteiro(ano)}-${mes}-${dia}`,
        )
    }
}

/** O que uma célula diz de quando. */
export function dataDa(celula: Celula): Data | undefined {
  if (typeof celula !== 'string' || !/\d/.test(celula)) return undefined
  const anoEscondido = celula.endsWith(ANO_QUE_NAO_APARECE)
  const chave = chaveDeComparacao(semOAviso(celula))
  const comeco = chave.slice(0, TETO_DA_DATA).replace(COMECA_COM_UM_DIA, '$1 $3')
  for (const forma of [chave, chave.replace(EM_VOLTA, ''), comeco.trim()]) {
    const data = lerData(forma)
    if (data) return anoEscondido ? { ...data, anoEscondido } : data
  }
  return undefined
}

/** `chave`: o texto já sem acentos nem maiúsculas. */
export function lerData(chave: string): Data | undefined {
  if (MESES.includes(chave)) return conferir({ mes: chave })
  if (chave.length > TETO_DA_DATA || !/\d/.test(chave)) return undefined
  const achada = HORA.exec(chave)
  const hora = achada ? `${doisDigitos(Number(achada[1]))}:${achada[2] ?? achada[3] ?? '00'}` : undefined
  if (achada?.index === 0) return { hora }
  const texto = chave.slice(0, achada?.index)
  for (const forma of FORMAS) {
    const data = conferir(forma.exec(texto)?.groups)
    if (data) return { ...data, hora }
  }
  return undefined
}

/** "2026-12", "12/2026" ou "dezembro". */
export const ehUmMes = (texto: string, data = lerData(chaveDeComparacao(texto))): boolean =>
  data?.mes !== undefined && !data.dia && !data.hora

/** O ano que um dos dois cala pode ser o do outro. Um mês não é igual a um dia dele: "2026-1" também é um código. */
export const mesmaData = (pedida: Data, dela: Data | undefined): boolean =>
  dela !== undefined &&
  pedida.mes === dela.mes &&
  pedida.dia === dela.dia &&
  (!pedida.hora || pedida.hora === dela.hora) &&
  (!pedida.ano || !dela.ano || dela.anoEscondido || pedida.ano === dela.ano)

/** "2026-12-28", para pôr em ordem; vazio, sem mês. O mês sozinho vale até o último dia, como uma validade. */
export function diaDa({ ano, mes, dia }: Data, perto: Date): string {
  if (!mes) return ''
  const doAno = ano ?? anoMaisPerto(`${mes}-${dia ?? 15}`, perto)
  return `${doAno}-${mes}-${dia ?? new Date(Number(doAno), Number(mes), 0).getDate()}`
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

function anoMaisPerto(dia: string, perto: Date): number {
  const distancia = (ano: number) => Math.abs(Date.parse(`${ano}-${dia}`) - perto.getTime())
  const ano = perto.getFullYear()
  return [ano - 1, ano + 1].find((outro) => distancia(outro) < distancia(ano)) ?? ano
}

function conferir({ ano, mes, dia }: Data = {}): Data | undefined {
  if (!mes) return undefined
  const m = Number(mes) || MESES.findIndex((nome) => nome.startsWith(mes.slice(0, 3))) + 1
  const d = Number(dia ?? 1)
  if (!(d >= 1 && d <= 31 && m >= 1 && m <= 12)) return undefined
  return { ano: ano && anoInteiro(ano), mes: doisDigitos(m), dia: dia && doisDigitos(d) }
}

/** "26" é 2026, e "85", 1985. */
const anoInteiro = (ano: string): string =>
  ano.length === 4 ? ano : `${Number(ano) <= ULTIMO_ANO_DESTE_SECULO ? 20 : 19}${ano}`
