import { aosPoucos } from '#main/base/aos-poucos'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { textoDeCelula } from '#main/conexoes/tabela'
import { separarTabela } from './cabecalho'
import { chaveDeComparacao } from './comparacao'
import { semOAviso, tirarADuvidaDoMes } from './datas'
import { type Grade, type Linha, type Riscadas, textoDa } from './grade'
import { tirarADuvidaDoPonto } from './numeros'

type Cadastro = Pick<PlanilhaPublica, 'temCabecalho' | 'colunasVisiveis'>

/** Só o que o gestor deixou à vista: o filtro parte daqui, e nunca fica sabendo do resto. */
export type Visao = {
  colunas: string[]
  linhas: Linha[]
  riscadas: Riscadas
  cores: Grade['cores']
  /** Nada diz se "1.250" é mil e tantos ou um e pouco. */
  pontoEmDuvida: boolean
  /** Só quando nenhuma coluna está escondida: uma célula de título pode estar sobre qualquer uma. */
  titulo?: string
  /** Onde começa cada tabela, quando há outra ao lado. */
  tabelas?: number[]
}
/** A primeira coluna dela, e a primeira depois dela. */
export type Tabela = readonly [de: number, ate: number]

/** Sem nenhuma escolhida no cadastro, `escondidas` ficam de fora. */
export async function somenteColunasVisiveis(
  { linhas: todas, escondidas = new Set(), riscadas = new Map(), cores }: Omit<Grade, 'truncado'>,
  { temCabecalho, colunasVisiveis }: Cadastro,
): Promise<Visao> {
  const semNomes = { titulo: '', cabecalho: undefined, grupos: undefined, linhas: todas }
  const { titulo, cabecalho, grupos, ...tabela } = temCabecalho ? await separarTabela(todas) : semNomes
  const linhas = tabela.linhas.filter((linha) => !escondidas.has(linha))
  await tirarADuvidaDoMes(linhas)
  const pontoEmDuvida = await tirarADuvidaDoPonto(linhas)
  const usadas = await colunasUsadas(cabecalho ? [cabecalho, ...linhas] : linhas)
  const nomes = nomearColunas(cabecalho, grupos, usadas)
  const mostradas = usadas.filter((coluna) => !escondidas.has(coluna))
  const visiveis = colunasVisiveis.length > 0 ? acharColunas(colunasVisiveis, nomes) : mostradas
  const colunas = visiveis.map((coluna) => nomes.get(coluna) ?? '')
  const semEsconder = colunasVisiveis.length === 0 && mostradas.length === usadas.length
  if (semEsconder && visiveis.every((coluna, posicao) => coluna === posicao))
    return { colunas, linhas, riscadas, cores, pontoEmDuvida, titulo }

  const riscosAVista = new Map<Linha, Set<number>>()
  await aosPoucos(linhas, (linha) => {
    const risco = riscadas.get(linha)
    const aVista = risco ? [...visiveis.keys()].filter((posicao) => risco.has(visiveis[posicao] ?? 0)) : []
    if (aVista.length > 0) riscosAVista.set(linha, new Set(aVista))
    linha.splice(0, linha.length, ...visiveis.map((coluna) => linha[coluna] ?? ''))
    return []
  })
  const visao = { colunas, linhas, riscadas: riscosAVista, cores, pontoEmDuvida }
  return { ...visao, ...ondeComecam(visiveis, usadas), ...(semEsconder && { titulo }) }
}

/** Ao lado de uma lista pode haver outra, com o total dela na linha de uma venda. Sem a coluna, a primeira. */
export function tabelaDa({ colunas, tabelas = [0] }: Visao, coluna: number): Tabela {
  const ate = tabelas.find((comeco) => comeco > Math.max(0, coluna)) ?? colunas.length
  return [tabelas.findLast((comeco) => comeco < ate) ?? 0, ate]
}

/** Uma coluna em branco as separa; uma sozinha depois dela ainda é da mesma. */
function ondeComecam(visiveis: number[], usadas: number[]): Pick<Visao, 'tabelas'> {
  const cheias = new Set(usadas)
  const comeca = (coluna: number) => !cheias.has(coluna - 1) && cheias.has(coluna + 1)
  const tabelas = [...visiveis.keys()].filter((posicao) => posicao === 0 || comeca(visiveis[posicao] ?? 0))
  return tabelas.length > 1 ? { tabelas } : {}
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
      semOAviso(textoDeCelula(cabecalho?.[coluna])) ||
      textoDeCelula(grupos?.[coluna]) ||
      letraDaColuna(coluna),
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
