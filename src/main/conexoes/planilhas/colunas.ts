import { aosPoucos } from '#main/base/aos-poucos'
import type { PlanilhaPublica } from '#main/conexoes/publicas'
import { textoDeCelula } from '#main/conexoes/tabela'
import { separarTabela } from './cabecalho'
import { chaveDeComparacao } from './comparacao'
import { semOAviso, tirarADuvidaDoMes } from './datas'
import { type Grade, type Linha, type Riscadas, textoDa } from './grade'
import { tirarADuvidaDoPonto } from './numeros'

/** Só o que o gestor deixou à vista: o filtro parte daqui, e nunca fica sabendo do resto. */
export type Visao = {
  colunas: string[]
  linhas: Linha[]
  riscadas: Riscadas
  cores: Grade['cores']
  /** Quantas células do começo de uma linha só estão escritas na de cima. */
  deCima?: Map<Linha, number>
  /** Nada diz se "1.250" é mil e tantos ou um e pouco. */
  pontoEmDuvida: boolean
  linhasEscondidas: number
  /** Só quando nenhuma coluna está escondida: uma célula de título pode estar sobre qualquer uma. */
  titulo?: string
  /** Onde começa cada tabela: ao lado de uma lista pode haver outra, com o total dela na linha de uma venda. */
  tabelas: number[]
}
/** A primeira coluna dela, e a primeira depois dela. */
export type Tabela = readonly [de: number, ate: number]

/** Sem nenhuma escolhida no cadastro, `escondidas` ficam de fora. */
export async function somenteColunasVisiveis(
  { linhas: todas, escondidas = new Set(), riscadas = new Map(), cores }: Omit<Grade, 'truncado'>,
  { temCabecalho, colunasVisiveis }: Pick<PlanilhaPublica, 'temCabecalho' | 'colunasVisiveis'>,
): Promise<Visao> {
  const semNomes = { titulo: '', cabecalho: undefined, grupos: undefined, linhas: todas }
  const { titulo, cabecalho, grupos, ...tabela } = temCabecalho ? await separarTabela(todas) : semNomes
  const linhas = tabela.linhas.filter((linha) => !escondidas.has(linha))
  await tirarADuvidaDoMes(linhas)
  const pontoEmDuvida = await tirarADuvidaDoPonto(linhas)
  const usadas = await colunasUsadas(cabecalho ? [cabecalho, ...linhas] : linhas)
  const nomes = nomearColunas(cabecalho, grupos, usadas)
  const mostradas = usadas.filter((coluna) => !escondidas.has(coluna))
  const escolhidas = colunasVisiveis.map((nome) => usadas[posicaoDaColuna([...nomes.values()], nome)])
  const visiveis =
    colunasVisiveis.length > 0 ? [...new Set(escolhidas)].filter((coluna) => coluna !== undefined) : mostradas
  const semEsconder = colunasVisiveis.length === 0 && mostradas.length === usadas.length
  const riscosAVista = new Map<Linha, Set<number>>()
  await aosPoucos(linhas, (linha) => {
    const risco = riscadas.get(linha)
    const aVista = risco ? [...visiveis.keys()].filter((posicao) => risco.has(visiveis[posicao] ?? 0)) : []
    if (aVista.length > 0) riscosAVista.set(linha, new Set(aVista))
    linha.splice(0, linha.length, ...visiveis.map((coluna) => linha[coluna] ?? ''))
    return []
  })
  const colunas = visiveis.map((coluna) => nomes.get(coluna) ?? '')
  const linhasEscondidas = tabela.linhas.length - linhas.length
  const tabelas = ondeComecam(visiveis, usadas)
  const visao = { colunas, linhas, riscadas: riscosAVista, cores, pontoEmDuvida, linhasEscondidas, tabelas }
  return semEsconder ? { ...visao, titulo } : visao
}

/** Sem a coluna, a primeira. */
export function tabelaDa({ colunas, tabelas }: Visao, coluna: number): Tabela {
  const ate = tabelas.find((comeco) => comeco > Math.max(0, coluna)) ?? colunas.length
  return [tabelas.findLast((comeco) => comeco < ate) ?? 0, ate]
}

/** Uma coluna em branco as separa; uma sozinha depois dela ainda é da mesma. */
function ondeComecam(visiveis: number[], usadas: number[]): number[] {
  const cheias = new Set(usadas)
  const comeca = (coluna: number) => !cheias.has(coluna - 1) && cheias.has(coluna + 1)
  return [...visiveis.keys()].filter((posicao) => posicao === 0 || comeca(visiveis[posicao] ?? 0))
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
