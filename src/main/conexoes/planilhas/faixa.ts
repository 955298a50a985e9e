import { aosPoucos } from '#main/base/aos-poucos'
import { chaveDeComparacao } from './comparacao'
import { type Data, dataDa, diaDa, lerData } from './datas'
import type { Celula, Linha } from './grade'
import { leitorDeNumeros } from './numeros'

/** Entre dois dias, duas horas ou dois números, os dois inclusive; vazio não limita. */
export type Faixa = { de: string; ate: string }
/** `undefined`: a célula não se compara com os limites. */
type EstaDentro = (celula: Celula) => boolean | undefined

const MS_POR_DIA = 86_400_000

export const citarFaixa = ({ de, ate }: Faixa): string =>
  [de && `a partir de "${de}"`, ate && `até "${ate}"`].filter(Boolean).join(' e ')

const lerLimites = ({ de, ate }: Faixa) => [de, ate].map((limite) => lerData(chaveDeComparacao(limite)))

/** Os dois limites são dias, e não há mais que tantos entre eles. */
export function cabeEm(dias: number, faixa: Faixa): boolean {
  const [desde, fim] = lerLimites(faixa)
  if (!desde?.mes || !fim?.mes) return false
  const [primeiro, ultimo] = [{ ...desde, dia: desde.dia ?? '01' }, fim].map((dia) =>
    Date.parse(diaDa(dia, new Date())),
  )
  return (ultimo ?? 0) - (primeiro ?? 0) <= dias * MS_POR_DIA
}

/** Um mês pedido sem o ano é o mais perto em que há linhas; um dia pode ser um aniversário, e fica como está. */
export async function noAnoMaisPerto(faixa: Faixa, linhas: Linha[], coluna: number, avisos: string[]) {
  const [de, ate] = lerLimites(faixa).map((limite) => (limite?.ano || limite?.dia ? '' : limite?.mes))
  if (!de || !ate) return faixa
  const mesDa = (celula: Celula = '') => {
    const { ano, mes = '' } = dataDa(celula) ?? {}
    const dentro = de > ate ? mes >= de || mes <= ate : mes >= de && mes <= ate
    return ano && mes && dentro ? `${ano}-${mes}` : []
  }
  const meses = await aosPoucos(linhas, (linha) => (coluna < 0 ? linha : [linha[coluna]]).flatMap(mesDa))
  const longe = (mes: string) => Math.abs(Date.parse(mes) - Date.now())
  const [perto] = [...new Set(meses)].sort((um, outro) => longe(um) - longe(outro))
  if (!perto) return faixa
  const [ano, mes] = [Number(perto.slice(0, 4)), perto.slice(5)]
  const lida = { de: `${ano - Number(mes < de)}-${de}`, ate: `${ano + Number(mes > ate)}-${ate}` }
  avisos.push(
    `O pedido não diz o ano, e valeu o mais perto em que há linhas: ${de === ate ? lida.de : `${lida.de} a ${lida.ate}`}. Diga o ano. De um aniversário, peça os dias, como de 01/05 a 31/05`,
  )
  return lida
}

/** `undefined`, quando os limites não são do mesmo tipo. */
export const dentroDaFaixa = (faixa: Faixa, celulas: Celula[]): EstaDentro | undefined =>
  entreDatas(faixa) ?? entreNumeros(faixa, celulas)

/** Só o dia e o mês: quem nasceu em 1991 também faz aniversário nesta semana. Nada, se um dos limites diz o ano. */
export const emQualquerAno = (faixa: Faixa): EstaDentro | undefined =>
  lerLimites(faixa).some((limite) => limite?.ano) ? undefined : entreDatas(faixa, true)

function entreDatas(faixa: Faixa, semOAno = false): EstaDentro | undefined {
  const [desde, fim] = lerLimites(faixa)
  const limites = [desde, fim].filter((limite) => limite !== undefined)
  const comDia = limites.filter(({ mes }) => mes)
  if ((faixa.de && !desde) || (faixa.ate && !fim) || (comDia.length > 0 && comDia.length < limites.length))
    return undefined

  const hoje = new Date()
  const dias = comDia.map((limite) => Date.parse(diaDa(limite, hoje)))
  const perto = dias.length > 0 ? new Date(dias.reduce((soma, dia) => soma + dia, 0) / dias.length) : hoje
  const escrever = (data: Data) =>
    comDia.length === 0 ? data.hora : data.mes && `${diaDa(data, perto)} ${data.hora ?? ''}`
  const minimo = desde && escrever({ ...desde, dia: desde.dia ?? '01' })
  // O último dia vai até o fim.
  const maximo = fim && escrever({ ...fim, hora: fim.hora ?? '24:00' })
  const umMes = cabeEm(31, faixa)
  return (celula) => {
    const lida = dataDa(celula)
    const data = semOAno || (lida?.anoEscondido && umMes) ? { ...lida, ano: undefined } : lida
    const ultimo = data && escrever(data)
    if (!ultimo) return undefined
    if (minimo && ultimo < minimo) return false
    if (!maximo || ultimo <= maximo) return true
    // De um mês que acaba depois, não se sabe o dia.
    return !data.dia && `${escrever({ ...data, dia: '01' })}` <= maximo ? undefined : false
  }
}

function entreNumeros({ de, ate }: Faixa, celulas: Celula[]): EstaDentro | undefined {
  const [minimo, maximo] = [de, ate].map(leitorDeNumeros([de, ate]))
  if ((de && minimo === undefined) || (ate && maximo === undefined)) return undefined
  const ler = leitorDeNumeros(celulas)
  return (celula) => {
    const numero = ler(celula)
    return numero === undefined ? undefined : numero >= (minimo ?? numero) && numero <= (maximo ?? numero)
  }
}
