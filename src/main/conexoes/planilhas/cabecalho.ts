import { comFolego } from '#main/base/aos-poucos'
import { umaLinha } from '#main/base/texto'
import { chaveDeComparacao } from './comparacao'
import type { Linha } from './grade'

/** Quantas linhas um relatório escreve, no máximo, antes da tabela; e quantas dela mostram a largura. */
const TETO_DO_TOPO = 30
const AMOSTRA = 40
const TETO_DO_TITULO = 500

/** "Emissão: 28/12/2026", "Página 1" e "Empresa:" são do alto de um relatório; "08:00" é o nome de uma coluna. */
const LEGENDA = /\p{L}\)? *:|^p[áa]g(?:ina|\.)? *\d/iu
const PAGINA = /(?:p[áa]g(?:ina)?|folha)[.: ]*\d+/i
const QUANTIA = /^-?(?:r\$ ?)?-?\d[\d.,]*%?$/i
const ANO = /^(?:19|20)\d\d$/
const COM_ANO = /(?<!\d)(?:19|20)\d\d(?!\d)/
const DIA = /^\d{1,4}[/.-]\d{1,2}[/.-]\d{2,4}\b/
/** Um telefone, um documento, um preço com centavos ou um e-mail nunca são o nome de uma coluna. */
const DADO = /(?:\d\D{0,3}){8}|\d,\d\d$|\S@\S/

type Tabela = {
  /** O que está escrito antes dela: de quem é, e de quando. */
  titulo: string
  cabecalho: Linha | undefined
  /** Os nomes que juntam várias colunas, como o mês sobre "Pago" e "Devido". */
  grupos: Linha | undefined
  linhas: Linha[]
}

export async function separarTabela(grade: Linha[]): Promise<Tabela> {
  const posicao = posicaoDoCabecalho(grade)
  // Um relatório impresso repete em cada página o que escreveu acima da tabela. Em uma lista de uma coluna, o que é
  // igual ao nome dela ainda pode ser um dado.
  const topo = grade.slice(0, posicao + 1).filter((linha) => posicao > 0 || celulasCheias(linha).length > 1)
  const linhas: Linha[] = []
  for await (const linha of comFolego(grade.slice(posicao + 1)))
    if (!topo.some((repetida) => saoIguais(linha, repetida))) linhas.push(linha)
  const acima = grade[posicao - 1]
  const grupos = acima && celulasCheias(acima).length > 1 ? acima : undefined
  const titulo = grade.slice(0, Math.max(0, posicao)).map((linha) => celulasCheias(linha).join(' '))
  return { titulo: umaLinha(titulo.join(' · '), TETO_DO_TITULO), cabecalho: grade[posicao], grupos, linhas }
}

/** Duas abas com os mesmos nomes são pedaços da mesma tabela. */
export const nomesDaTabela = (grade: Linha[]): string =>
  celulasCheias(grade[posicaoDoCabecalho(grade)] ?? [])
    .map(chaveDeComparacao)
    .join('\n')

/** A primeira linha que não é um título; na dúvida, a do alto. -1: a tabela já começa nos dados. */
export function posicaoDoCabecalho(grade: Linha[]): number {
  const comeco = grade.slice(0, TETO_DO_TOPO + AMOSTRA).map(celulasCheias)
  const achada = comeco.findIndex((_, posicao) => !ehTitulo(comeco, posicao))
  // Os dados de uma tabela com poucos nomes também são mais largos do que eles.
  if (achada > 0 && achada < TETO_DO_TOPO && comeco[achada]?.every(ehNome) && temTabela(comeco, achada))
    return achada
  return comeco.length > 1 && comeco.slice(0, 2).every((linha) => linha.some(ehDado)) ? -1 : 0
}

/** Uma lista de "Endereço:" e "Horário:" é toda de legendas, e não o alto de uma tabela. */
const temTabela = (comeco: string[][], cabecalho: number): boolean =>
  (comeco[0]?.length ?? 0) < (comeco[cabecalho]?.length ?? 0) || cabecalho < comeco.length / 2

/** Um título ocupa poucas das colunas que a tabela abaixo dele ocupa, ou diz de quem e de quando ela é. */
function ehTitulo(comeco: string[][], posicao: number): boolean {
  const [linha = [], seguinte = [], depois = []] = comeco.slice(posicao)
  const abaixo = comeco.slice(posicao + 1, posicao + 1 + AMOSTRA).map(({ length }) => length)
  const largura = abaixo.sort((a, b) => a - b)[Math.floor(abaixo.length * 0.75)] ?? 0
  if (linha.length * 3 < largura * 2) return true

  const antesDosNomes = seguinte.length >= linha.length && seguinte.every(semAlgarismos)
  if (linha.some(ehLegenda) && !linha.every((texto) => texto.endsWith(':')))
    return antesDosNomes || seguinte.some(ehLegenda)
  const maisCurta = linha.length < seguinte.length || linha.some((texto) => COM_ANO.test(texto))
  return antesDosNomes && maisCurta && !depois.every(semAlgarismos)
}

const ehLegenda = (texto: string): boolean => LEGENDA.test(texto)
const ehDado = (texto: string): boolean => DADO.test(texto) && !DIA.test(texto) && !ehLegenda(texto)
const semAlgarismos = (texto: string): boolean => !/\d/.test(texto)

/** Em uma escala, os dias do mês são os nomes das colunas. */
function ehNome(texto: string, coluna: number, linha: string[]): boolean {
  const vizinhos = [linha[coluna - 1], linha[coluna + 1]].map(Number)
  return (
    !QUANTIA.test(texto) || ANO.test(texto) || vizinhos.some((dia) => Math.abs(dia - Number(texto)) === 1)
  )
}

const celulasCheias = (linha: Linha): string[] =>
  [...linha.values()].map((texto) => texto.trim()).filter(Boolean)

function saoIguais(uma: Linha, outra: Linha): boolean {
  for (let coluna = 0; coluna < Math.max(uma.length, outra.length); coluna++)
    if (!mesmoTexto(uma.at(coluna) ?? '', outra.at(coluna) ?? '')) return false
  return true
}

/** O título de cada página só muda no número dela. */
const mesmoTexto = (um: string, outro: string): boolean =>
  um === outro || (PAGINA.test(outro) && um.replace(PAGINA, '') === outro.replace(PAGINA, ''))
