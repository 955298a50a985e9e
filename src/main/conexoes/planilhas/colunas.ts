import { aosPoucos, novoFolego } from '#main/base/aos-poucos'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { TETO_COLUNAS, textoDeCelula } from '#main/conexoes/tabela'
import { chaveDeComparacao } from './comparacao'
import type { Linha } from './grade'

type Cadastro = Pick<PlanilhaPublica, 'temCabecalho' | 'colunasVisiveis'>

/** Só o que o gestor deixou à vista: o filtro parte daqui, e nunca fica sabendo do resto. */
export type Visao = { colunas: string[]; linhas: Linha[] }

export async function somenteColunasVisiveis(grade: Linha[], cadastro: Cadastro): Promise<Visao> {
  const { temCabecalho, colunasVisiveis } = cadastro
  const largura = grade.reduce((maior, { length }) => Math.max(maior, length), 0)
  const cabecalho = temCabecalho ? grade[0] : undefined
  const linhas = temCabecalho ? grade.slice(1) : grade
  const nomeDa = (coluna: number) => textoDeCelula(cabecalho?.at(coluna)) || letraDaColuna(coluna)

  if (colunasVisiveis.length === 0) {
    const colunas = Array.from({ length: Math.min(largura, TETO_COLUNAS) }, (_, coluna) => nomeDa(coluna))
    return { colunas, linhas }
  }

  const visiveis = await acharColunas(colunasVisiveis, largura, nomeDa)
  const recortar = (linha: Linha) => [visiveis.map((coluna) => linha.at(coluna) ?? '')]
  return { colunas: visiveis.map(nomeDa), linhas: await aosPoucos(linhas, recortar) }
}

/** 0 é "A", 25 é "Z" e 26 é "AA". */
function letraDaColuna(coluna: number): string {
  const antes = coluna < 26 ? '' : letraDaColuna(Math.floor(coluna / 26) - 1)
  return antes + String.fromCharCode(65 + (coluna % 26))
}

/** A primeira coluna de cada nome, na ordem dos nomes; o que não existe fica de fora. */
async function acharColunas(nomes: string[], largura: number, nomeDa: (coluna: number) => string) {
  const chaves = new Set(nomes.map(chaveDeComparacao))
  const achadas = new Map<string, number>()
  const folego = novoFolego()
  for (let coluna = 0; coluna < largura && achadas.size < chaves.size; coluna++) {
    const chave = chaveDeComparacao(nomeDa(coluna))
    if (chaves.has(chave) && !achadas.has(chave)) achadas.set(chave, coluna)
    if (folego.acabou()) await folego.tomar()
  }
  return [...chaves].flatMap((chave) => achadas.get(chave) ?? [])
}
