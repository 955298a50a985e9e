import { aosPoucos } from '#main/base/aos-poucos'
import { umaLinha } from '#main/base/texto'
import { colunasCheias, type Linha, textoDa } from './grade'
import { numeroDa } from './numeros'

/** Quantas linhas um relatório escreve, no máximo, antes da tabela; e quantas dela mostram a largura. */
const TETO_DO_TOPO = 30
const AMOSTRA = 40
const TETO_DO_TITULO = 500

const PAGINA = /(?:p[áa]g(?:ina)?|folha)[.: ]*\d+/i
/** Um telefone, um documento, um preço com centavos ou um e-mail nunca são o nome de uma coluna; um dia, sim. */
const DADO = /^(?!\d{1,4}[/.-]\d{1,2}[/.-]\d{2,4}\b)(?:.*(?:\d\D{0,3}){8}|.*\d,\d\d$|.*\S@\S)/
/** Estes números também são nomes de colunas. */
const DIA_OU_ANO = /^(?:\d\d?|(?:19|20)\d\d)$/

/** `titulo`: o que está escrito antes dela, como de quem é e de quando. */
export async function separarTabela(grade: Linha[]) {
  const posicao = posicaoDoCabecalho(grade)
  const acima = grade.slice(0, Math.max(0, posicao))
  const cabecalho = grade[posicao]
  // Um relatório impresso repete em cada página o que escreveu acima da tabela, e só muda o número dela. Em uma lista de
  // uma coluna, o que é igual ao nome dela ainda pode ser um dado.
  const semPagina = (linha: Linha) => Object.values(linha).join('\n').replace(PAGINA, '')
  const repetidas = new Set((textos(cabecalho).length > 1 ? grade.slice(0, posicao + 1) : []).map(semPagina))
  const linhas = await aosPoucos(grade.slice(posicao + 1), (linha) =>
    repetidas.has(semPagina(linha)) ? [] : [linha],
  )
  // Os nomes que juntam várias colunas, como o mês sobre "Pago" e "Devido".
  const grupos = textos(acima.at(-1)).length > 1 ? acima.at(-1) : undefined
  const titulo = acima.map((linha) => textos(linha).join(' ')).join(' · ')
  return { titulo: umaLinha(titulo, TETO_DO_TITULO), cabecalho, grupos, linhas }
}

/** A linha dos nomes, a de baixo quando são duas; na dúvida, a do alto. -1: a tabela já começa nos dados. */
export function posicaoDoCabecalho(grade: Linha[]): number {
  const comeco = grade.slice(0, TETO_DO_TOPO + AMOSTRA).map(textos)
  const achada = comeco.findIndex((_, posicao) => !ehTitulo(comeco, posicao))
  const posicao = achada < TETO_DO_TOPO && !comeco[achada]?.some(ehDado) ? Math.max(0, achada) : 0
  if (posicao === 0 && comeco.length > 1 && comeco.slice(0, 2).every((linha) => linha.some(ehDado))) return -1
  return temDoisAndares(grade[posicao], grade[posicao + 1]) ? posicao + 1 : posicao
}

/** O nome da primeira coluna ocupa os dois, e um de cima junta vários de baixo. */
function temDoisAndares(acima: Linha = [], abaixo: Linha = []): boolean {
  const [deCima, deBaixo] = [colunasCheias(acima), colunasCheias(abaixo)]
  const [primeira = -1] = deCima
  return (deBaixo[0] ?? -1) > primeira && deBaixo.some((coluna) => !deCima.includes(coluna))
}

/** Ocupa poucas das colunas que a tabela abaixo dele ocupa, ou tem os totais delas, logo acima dos nomes. */
function ehTitulo(comeco: string[][], posicao: number): boolean {
  const abaixo = comeco.slice(posicao + 1, posicao + 1 + AMOSTRA).map(({ length }) => length)
  const largura = abaixo.sort((a, b) => a - b)[Math.floor(abaixo.length * 0.75)] ?? 0
  const linha = comeco[posicao] ?? []
  const saoNomes = (outra: string[]) => outra.length > 1 && outra.every((texto) => /\p{L}/u.test(texto))
  const temTotais = linha.some((texto) => numeroDa(texto) !== undefined && !DIA_OU_ANO.test(texto))
  return linha.length * 3 < largura * 2 || (temTotais && comeco.slice(posicao, posicao + 4).some(saoNomes))
}

const ehDado = (texto: string): boolean => DADO.test(texto)

const textos = (linha: Linha = []): string[] =>
  colunasCheias(linha).map((coluna) => textoDa(linha, coluna).trim())
