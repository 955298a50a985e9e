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
const DATAS_E_HORAS = inteira(
  String.raw`(?:${DIA_ANTES})?(?:${QUALQUER_UMA})|${SEMANA}|\d{1,2}[:h]\d\d(?::\d\d)?|há\s+\d+\s+\p{L}+`,
  'giu',
)

/** Sem o dia, é um mês inteiro. */
export type Data = { dia?: number; mes: number; ano: number }

/** A que há em um texto. Sem o ano, vale o que a deixa mais perto de hoje. */
export function lerData(texto: string, hoje = new Date()): Data | undefined {
  for (const { forma, ordem } of UMA_A_UMA) {
    const achada = forma.exec(texto)
    if (!achada) continue
    const parte = (nome: string) => achada[ordem.indexOf(nome) + 1] ?? ''
    const dia = ordem.includes('dia') ? Number(parte('dia')) : undefined
    const ano = ordem.includes('ano') ? parte('ano') : ''
    const mes = ordem.includes('mes')
      ? Number(parte('mes')) || numeroDoMes(parte('mes'))
      : mesMaisPerto(dia ?? 1, hoje)
    if ((dia ?? 1) > 31 || mes > 12) continue
    const distancia = (qual: number) => Math.abs(new Date(qual, mes - 1, dia ?? 1).getTime() - hoje.getTime())
    const anos = [0, -1, 1].map((diferenca) => hoje.getFullYear() + diferenca)
    const maisPerto = anos.reduce((um, outro) => (distancia(outro) < distancia(um) ? outro : um))
    return { dia, mes, ano: ano ? Number(ano) + (ano.length === 2 ? 2000 : 0) : maisPerto }
  }
  return undefined
}

/** "Vendas de 27/12" e "Vendas de 28/12" são o mesmo: "Vendas de …". */
export const semDatas = (texto: string): string => texto.replace(DATAS_E_HORAS, '…')

/** No dia 28, "Vendas de 28/12" e "Vendas de dezembro" são as de hoje. */
export const comHoje = (texto: string, hoje: string): string =>
  texto.replace(DATAS_E_HORAS, (data) => (temODia(data, hoje) ? 'hoje' : data))

/** De uma opção que é só uma data; a de um mês inteiro vale por hoje, se é o de hoje. */
export function diaDaOpcao(texto: string, hoje = diaLocal(new Date())): string | undefined {
  const data = semDatas(texto) === '…' ? lerData(texto, new Date(`${hoje}T12:00`)) : undefined
  if (!data || temODia(texto, hoje)) return data && hoje
  return [data.ano, data.mes, data.dia ?? 1].map((parte) => String(parte).padStart(2, '0')).join('-')
}

/** Um mês tem todos os dias dele. */
export function temODia(texto: string, dia: string): boolean {
  const data = lerData(texto, new Date(`${dia}T12:00`))
  const [ano, mes, diaDoMes] = dia.split('-').map(Number)
  return data?.ano === ano && data?.mes === mes && (data?.dia ?? diaDoMes) === diaDoMes
}

function mesMaisPerto(dia: number, hoje: Date): number {
  const longe = dia - hoje.getDate()
  const mes = hoje.getMonth() + (longe > 15 ? -1 : longe < -15 ? 1 : 0)
  return ((mes + 12) % 12) + 1
}

const numeroDoMes = (nome: string): number =>
  Math.max(...MESES.map((nomes) => nomes.indexOf(nome.toLowerCase()))) + 1
