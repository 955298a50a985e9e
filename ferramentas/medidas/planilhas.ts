import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { comTextos, montarXlsx } from '#apoio/planilhas'
import { buscarNaPlanilha } from '#main/conexoes/planilhas/busca'
import { contraOTeto, type Medida, maiorPausa, mediana } from './medida'

/** A busca vai até a última linha. */
const LINHAS = 20_000
const COLUNAS = [...'ABCDEFGHIJ']
const FILTRO = { procurar: 'CONCEICAO 19999-8', coluna: '', igualA: '', linhas: 20 }
const VEZES = 5

export async function medirPlanilhas(): Promise<Medida[]> {
  const pasta = mkdtempSync(join(tmpdir(), 'medir-planilhas-'))
  try {
    const [xlsx, csv] = [join(pasta, 'clientes.xlsx'), join(pasta, 'clientes.csv')]
    const linhas = Array.from({ length: LINHAS }, (_, linha) =>
      COLUNAS.map((_letra, coluna) => `José da Conceição ${linha}-${coluna}`),
    )
    writeFileSync(xlsx, await montarXlsx(linhas.map(linhaEmXml).join(''), comTextos(linhas.flat())))
    writeFileSync(csv, linhas.map((linha) => linha.join(';')).join('\r\n'))
    return [...(await medirBusca('XLSX', xlsx)), ...(await medirBusca('CSV', csv))]
  } finally {
    rmSync(pasta, { recursive: true, force: true })
  }
}

function linhaEmXml(_textos: string[], linha: number): string {
  const celulas = COLUNAS.map(
    (letra, coluna) =>
      `<c r="${letra}${linha + 1}" s="0" t="s"><v>${linha * COLUNAS.length + coluna}</v></c>`,
  )
  return `<row r="${linha + 1}" spans="1:10">${celulas.join('')}</row>`
}

async function medirBusca(tipo: string, arquivo: string): Promise<Medida[]> {
  const cadastro = { nome: 'clientes', descricao: '', aba: '', colunasVisiveis: [], tetoLinhas: 40 }
  const planilha = { ...cadastro, arquivo, temCabecalho: true, somenteGestor: false }
  const tempos: number[] = []
  const pausa = await maiorPausa(async () => {
    for (let vez = 0; vez < VEZES; vez++) {
      const uso = await buscarNaPlanilha(planilha, arquivo, FILTRO)
      if (!uso.ok) throw new Error(uso.recusa)
      tempos.push(uso.registro.duracaoMs)
    }
  })
  return [
    contraOTeto(`Uma busca em 200.000 células de ${tipo}`, mediana(tempos), 1_000),
    contraOTeto(`A maior parada do processo durante a busca em ${tipo}`, pausa, 50),
  ]
}
