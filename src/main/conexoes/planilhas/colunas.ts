import { aosPoucos } from '#main/base/aos-poucos'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { textoDeCelula } from '#main/conexoes/tabela'
import { separarTabela } from './cabecalho'
import { chaveDeComparacao } from './comparacao'
import { type Grade, type Linha, textoDa } from './grade'

type Cadastro = Pick<PlanilhaPublica, 'temCabecalho' | 'colunasVisiveis'>

/** Só o que o gestor deixou à vista: o filtro parte daqui, e nunca fica sabendo do resto. */
export type Visao = {
  colunas: string[]
  linhas: Linha[]
  /** Só quando nenhuma coluna está escondida: uma célula de título pode estar sobre qualquer uma. */
  titulo?: string
}

/** Sem nenhuma escolhida no cadastro, `escondidas` ficam de fora. */
export async function somenteColunasVisiveis(
  grade: Linha[],
  { temCabecalho, colunasVisiveis }: Cadastro,
  escondidas: Grade['escondidas'] = new Set(),
): Promise<Visao> {
  const semNomes = { titulo: '', cabecalho: undefined, grupos: undefined, linhas: grade }
  const { titulo, cabecalho, grupos, linhas } = temCabecalho ? await separarTabela(grade) : semNomes
  const usadas = await colunasUsadas(cabecalho ? [cabecalho, ...linhas] : linhas)
  const nomes = nomearColunas(cabecalho, grupos, usadas)
  const aVista = usadas.filter((coluna) => !escondidas.has(coluna))
  const visiveis = colunasVisiveis.length > 0 ? acharColunas(colunasVisiveis, nomes) : aVista
  const colunas = visiveis.map((coluna) => nomes.get(coluna) ?? '')
  const semEsconder = colunasVisiveis.length === 0 && aVista.length === usadas.length
  if (semEsconder && visiveis.every((coluna, posicao) => coluna === posicao))
    return { colunas, linhas, titulo }

  const recortar = (linha: Linha) => [visiveis.map((coluna) => linha[coluna] ?? '')]
  const recortadas = await aosPoucos(linhas, recortar)
  return semEsconder ? { colunas, linhas: recortadas, titulo } : { colunas, linhas: recortadas }
}

/** -1, quando não há. */
export const posicaoDaColuna = (colunas: string[], nome: string): number =>
  colunas.map(chaveDeComparacao).indexOf(chaveDeComparacao(nome))

/** O Excel também salva as que só têm borda ou cor, e muita tabela começa na B. */
async function colunasUsadas(grade: Linha[]): Promise<number[]> {
  const usadas = new Set<number>()
  await aosPoucos(grade, (linha) => {
    for (const coluna of Object.keys(linha).map(Number))
      if (!usadas.has(coluna) && textoDa(linha, coluna).trim()) usadas.add(coluna)
    return []
  })
  return [...usadas].sort((a, b) => a - b)
}

/** A sem nome tem o do grupo, ou o da letra. Duas de nome igual se separam pelo grupo, ou pela letra: só se acharia a primeira. */
function nomearColunas(cabecalho: Linha | undefined, grupos: Linha | undefined, usadas: number[]) {
  const escritos = usadas.map(
    (coluna) =>
      textoDeCelula(cabecalho?.[coluna]) || textoDeCelula(grupos?.[coluna]) || letraDaColuna(coluna),
  )
  const chaves = escritos.map(chaveDeComparacao)
  const repetidas = new Set(chaves.filter((chave, posicao) => chaves.indexOf(chave) < posicao))
  const vistas = new Set<string>()
  let grupo = ''
  return new Map(
    usadas.map((coluna, posicao) => {
      grupo = textoDeCelula(grupos?.[coluna]) || grupo
      const escrito = escritos[posicao] ?? ''
      const noGrupo = grupo && repetidas.has(chaves[posicao] ?? '') ? `${escrito} (${grupo})` : escrito
      const nome = vistas.has(chaveDeComparacao(noGrupo)) ? `${noGrupo} (${letraDaColuna(coluna)})` : noGrupo
      vistas.add(chaveDeComparacao(nome))
      return [coluna, nome]
    }),
  )
}

/** 0 é "A", 25 é "Z" e 26 é "AA". */
function letraDaColuna(coluna: number): string {
  const antes = coluna < 26 ? '' : letraDaColuna(Math.floor(coluna / 26) - 1)
  return antes + String.fromCharCode(65 + (coluna % 26))
}

/** Na ordem do cadastro; a que não existe fica de fora. */
function acharColunas(procuradas: string[], nomes: Map<number, string>): number[] {
  const porChave = new Map([...nomes].map(([coluna, nome]) => [chaveDeComparacao(nome), coluna]))
  const achadas = procuradas.map((nome) => porChave.get(chaveDeComparacao(nome)))
  return [...new Set(achadas)].filter((coluna) => coluna !== undefined)
}
