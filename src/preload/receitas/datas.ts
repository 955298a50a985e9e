import { diaLocal } from '#shared/dias'

const nomesDe = (quantos: number, opcoes: Intl.DateTimeFormatOptions): string[] =>
  Array.from({ length: quantos }, (_, i) =>
    new Date(2024, opcoes.month ? i : 0, i + 1).toLocaleDateString('pt-BR', opcoes).replace('.', ''),
  )
const MESES = [nomesDe(12, { month: 'long' }), nomesDe(12, { month: 'short' })]
const SEMANA = nomesDe(7, { weekday: 'long' }).join('|')
/** Só junto de uma data: "segunda via" não é um dia. */
const SEMANA_CURTA = [...nomesDe(7, { weekday: 'short' }), SEMANA.replaceAll('-feira', '')].join('|')
const DIA_ANTES = String.raw`(?:${SEMANA}|${SEMANA_CURTA}|dia)\.?,?\s+`
const MES = MESES.flat().join('|')
/** Os pedaços entre parênteses são o dia, o mês e o ano, na ordem que cada forma diz. */
const FORMAS: [forma: string, ordem: string][] = [
  [String.raw`(\d{4})-(\d\d)-(\d\d)`, 'ano mes dia'],
  [String.raw`(\d{1,2})[/.-](\d{1,2})[/.-](\d{4}|\d\d)`, 'dia mes ano'],
  [String.raw`(\d{1,2})/(\d{1,2})`, 'dia mes'],
  [String.raw`(\d{1,2})º?[\s/-]+(?:de\s+)?(${MES})\.?(?:\s*(?:de|,)\s*|[\s/-]*)(\d{4})`, 'dia mes ano'],
  [String.raw`(\d{1,2})º?[\s/-]+(?:de\s+)?(${MES})`, 'dia mes'],
  [String.raw`(${MES})\.?(?:\s*(?:de|,)\s*|[\s/-]*)(\d{4}|\d\d)`, 'mes ano'],
  [`(${MESES[0]?.join('|')})`, 'mes'],
  [String.raw`${DIA_ANTES}(\d{1,2})`, 'dia'],
]
const inteira = (forma: string, marcas: string): RegExp =>
  new RegExp(String.raw`(?<![\d\p{L}])(?:${forma})(?![\d\p{L}])`, marcas)
const UMA_A_UMA = FORMAS.map(([forma, ordem]) => ({ forma: inteira(forma, 'iu'), ordem: ordem.split(' ') }))
const QUALQUER_UMA = FORMAS.map(([forma]) => forma).join('|')
const DATAS = inteira(`(?:${DIA_ANTES})?(?:${QUALQUER_UMA})|${SEMANA}`, 'giu')
const DIAS_PERTO = [-2, -1, 0, 1, 2].map((dias) =>
  new Intl.RelativeTimeFormat('pt-BR', { numeric: 'auto' }).format(dias, 'day'),
)
const HORAS = inteira(String.raw`\d{1,2}[:h]\d\d(?::\d\d)?|há\s+\d+\s+\p{L}+|${DIAS_PERTO.join('|')}`, 'giu')

/** O dia do aplicativo, que nos testes não é o do navegador. */
let hoje = diaLocal(new Date())
export const acertarHoje = (dia: string): void => {
  hoje = dia
}
export const oDia = (dia: string): string => (dia === 'hoje' ? hoje : dia)

/** Sem o dia, é um mês inteiro. */
export type Data = { dia?: number; mes: number; ano: number }

/** A que há em um texto. Sem o ano, vale o que a deixa mais perto de hoje. */
export function lerData(texto: string): Data | undefined {
  const agora = new Date(`${hoje}T12:00`)
  for (const { forma, ordem } of UMA_A_UMA) {
    const achada = forma.exec(texto)
    if (!achada) continue
    const parte = (nome: string) => achada[ordem.indexOf(nome) + 1] ?? ''
    const dia = ordem.includes('dia') ? Number(parte('dia')) : undefined
    const ano = ordem.includes('ano') ? parte('ano') : ''
    const mes = ordem.includes('mes')
      ? Number(parte('mes')) || numeroDoMes(parte('mes'))
      : mesMaisPerto(dia ?? 1, agora)
    if ((dia ?? 1) > 31 || mes > 12) continue
    const distancia = (qual: number) =>
      Math.abs(new Date(qual, mes - 1, dia ?? 1).getTime() - agora.getTime())
    const anos = [0, -1, 1].map((diferenca) => agora.getFullYear() + diferenca)
    const maisPerto = anos.reduce((um, outro) => (distancia(outro) < distancia(um) ? outro : um))
    return { dia, mes, ano: ano ? Number(ano) + (ano.length === 2 ? 2000 : 0) : maisPerto }
  }
  return undefined
}

/** "Vendas de 27/12" e "Vendas de 28/12" são o mesmo: "Vendas de …". */
export const semDatas = (texto: string): string => texto.replace(DATAS, '…')

export const semHoras = (texto: string): string => texto.replace(HORAS, '…')

/** No dia 28, "Vendas de 28/12" e "Vendas de dezembro" são as de hoje. */
export const comHoje = (texto: string): string =>
  texto.replace(DATAS, (data) => (temODia(data) ? 'hoje' : data))

/** De uma opção que é só uma data; a de um mês inteiro vale por hoje, se é o de hoje. */
export function diaDaOpcao(texto: string): string | undefined {
  const data = semDatas(texto) === '…' ? lerData(texto) : undefined
  if (!data || temODia(texto)) return data && hoje
  return [data.ano, data.mes, data.dia ?? 1].map((parte) => String(parte).padStart(2, '0')).join('-')
}

/** Um mês tem todos os dias dele. */
export function temODia(texto: string, dia = hoje): boolean {
  const data = lerData(texto)
  const [ano, mes, diaDoMes] = dia.split('-').map(Number)
  return data?.ano === ano && data?.mes === mes && (data?.dia ?? diaDoMes) === diaDoMes
}

function mesMaisPerto(dia: number, agora: Date): number {
  const longe = dia - agora.getDate()
  const mes = agora.getMonth() + (longe > 15 ? -1 : longe < -15 ? 1 : 0)
  return ((mes + 12) % 12) + 1
}

const numeroDoMes = (nome: string): number =>
  Math.max(...MESES.map((nomes) => nomes.indexOf(nome.toLowerCase()))) + 1
