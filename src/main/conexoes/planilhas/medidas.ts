import { chaveDeComparacao } from './comparacao'
import { lerData } from './datas'

/** O que uma coluna mede: cada célula vira um valor que se compara e se soma; `undefined` quando ela não diz um. */
export type Leitor<Valor> = (celula: string) => Valor | undefined

const DIA_DO_ARQUIVO = /^(\d{4})-(\d\d)-(\d\d)/
const DIA_ESCRITO = /^(\d{1,2})[/.-](\d{1,2})[/.-](\d{4}|\d\d)(?!\d)/
const DIA_POR_EXTENSO = /^\d{1,2}º? de \p{L}+ de \d{4}/u
const SO_NUMERO = /^-?\d[\d.,]*$/

/** O dia, como "2026-12-28". Um sistema americano põe o mês na frente, e só a coluna inteira o denuncia. */
export function leitorDeDias(celulas: string[]): Leitor<string> {
  const mesNaFrente = celulas.some((celula) => Number(DIA_ESCRITO.exec(celula.trim())?.[2]) > 12)
  return (celula) => {
    const texto = celula.trim()
    const [doArquivo] = DIA_DO_ARQUIVO.exec(texto) ?? []
    if (doArquivo) return doArquivo
    const [, um = '', outro = '', ano = ''] = DIA_ESCRITO.exec(texto) ?? []
    if (!ano) return diaPorExtenso(texto)
    const [dia, mes] = mesNaFrente ? [outro, um] : [um, outro]
    if (Number(mes) > 12 || Number(dia) > 31) return undefined
    return `${ano.padStart(4, '20')}-${mes.padStart(2, '0')}-${dia.padStart(2, '0')}`
  }
}

function diaPorExtenso(texto: string): string | undefined {
  const [escrito = ''] = DIA_POR_EXTENSO.exec(texto) ?? []
  const { dia, ano } = lerData(chaveDeComparacao(escrito)) ?? {}
  return dia && ano && `${ano}-${dia}`
}

/**
 * "1.234,56", "R$ 1.234,56", "(10,00)" e "1234.56". O que "1.234" quer dizer depende de quem o escreveu: o Excel grava
 * os centavos depois de um ponto, e um brasileiro separa com ele os milhares.
 */
export function leitorDeNumeros(celulas: string[], doExcel: boolean): Leitor<number> {
  const numeros = celulas.map(soONumero)
  const americana =
    !numeros.some((numero) => /,\d{1,2}$/.test(numero)) &&
    numeros.some((numero) => /^-?[\d,]*\.(?:\d{1,2}|\d{4,})$/.test(numero))
  return (celula) => {
    const numero = soONumero(celula)
    if (!SO_NUMERO.test(numero)) return undefined
    const [inteiro = '', ...decimais] = numero.split(separadorDecimal(numero, { americana, doExcel }) ?? /$/)
    const valor = Number(`${inteiro.replace(/[.,]/g, '')}.${decimais.join('')}`)
    return Number.isFinite(valor) ? valor : undefined
  }
}

function soONumero(celula: string): string {
  const texto = celula.replace(/r\$|\s/gi, '')
  return /^\(.+\)$|^[^-].*-$/.test(texto) ? `-${texto.replace(/[()-]/g, '')}` : texto
}

/** Nenhum, quando só há milhares. */
function separadorDecimal(
  numero: string,
  escrita: { americana: boolean; doExcel: boolean },
): string | undefined {
  const sinais = numero.replace(/[^.,]/g, '')
  const ultimo = sinais.at(-1)
  if (sinais.length > 1) return sinais.indexOf(ultimo ?? '') === sinais.length - 1 ? ultimo : undefined
  if (!/[.,]\d{3}$/.test(numero)) return ultimo
  const deMilhar =
    ultimo === '.' ? !escrita.americana && !escrita.doExcel : escrita.americana && !escrita.doExcel
  return deMilhar ? undefined : ultimo
}
