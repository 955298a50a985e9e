import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { comTextos, montarXlsx, PARTE_DA_ABA, PARTE_DOS_TEXTOS } from '#apoio/planilhas'
import { buscarNaPlanilha } from '#main/conexoes/planilhas/busca'
import { abrirPacote, visitarParte } from '#main/conexoes/planilhas/pacote'
import { emMs, type Medida, maiorPausa, mediana } from './medida'

/** A busca vai até a última linha. */
const LINHAS = 20_000
const COLUNAS = [...'ABCDEFGHIJ']
const FILTRO = { procurar: 'CONCEICAO 19999-8', coluna: '', igualA: '', linhas: 20 }
const VEZES = 5
const TETO_DA_PAUSA = 50
/** Cada célula ainda é guardada, comparada e largada. */
const META_DA_BUSCA = 5

export async function medirPlanilhas(): Promise<Medida[]> {
  const pasta = mkdtempSync(join(tmpdir(), 'medir-planilhas-'))
  try {
    const [xlsx, csv] = [join(pasta, 'clientes.xlsx'), join(pasta, 'clientes.csv')]
    const linhas = Array.from({ length: LINHAS }, (_, linha) =>
      COLUNAS.map((_letra, coluna) => `José da Conceição ${linha}-${coluna}`),
    )
    writeFileSync(xlsx, await montarXlsx(linhas.map(linhaEmXml).join(''), comTextos(linhas.flat())))
    writeFileSync(csv, linhas.map((linha) => linha.join(';')).join('\r\n'))
    return [...(await medirBusca('XLSX', xlsx, xlsx)), ...(await medirBusca('CSV', csv, xlsx))]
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

/** A mesma máquina leva mais ou menos tempo conforme o que mais ela faz: percorrer o XML diz quanto, naquela hora. */
async function medirBusca(tipo: string, arquivo: string, xlsx: string): Promise<Medida[]> {
  const cadastro = { nome: 'clientes', descricao: '', aba: '', colunasVisiveis: [], tetoLinhas: 40 }
  const linhasDe = { de: 'a-dizer' } as const
  const planilha = { ...cadastro, arquivo, linhasDe, temCabecalho: true, somenteGestor: false }
  const [buscas, xmls]: [Vez[], Vez[]] = [[], []]
  for (let vez = 0; vez < VEZES; vez++) {
    xmls.push(await cronometrar(() => percorrerXml(xlsx)))
    buscas.push(
      await cronometrar(async () => {
        const uso = await buscarNaPlanilha(planilha, arquivo, FILTRO)
        if (!uso.ok) throw new Error(uso.recusa)
      }),
    )
  }
  const doMeio = (vezes: Vez[], campo: keyof Vez) => mediana(vezes.map((vez) => vez[campo]))
  const [busca, xml] = [doMeio(buscas, 'tempo'), doMeio(xmls, 'tempo')]
  const [pausa, pausaDoXml] = [doMeio(buscas, 'pausa'), doMeio(xmls, 'pausa')]
  return [
    {
      nome: `Uma busca em 200.000 células de ${tipo}`,
      valor: emMs(busca),
      referencia: `${emMs(xml)} só para percorrer o XML delas`,
      razao: busca / xml,
      meta: META_DA_BUSCA,
    },
    {
      nome: `A maior parada do processo durante a busca em ${tipo}`,
      valor: emMs(pausa),
      referencia: `${TETO_DA_PAUSA} ms, além dos ${emMs(pausaDoXml)} de percorrer o XML`,
      razao: pausa / (TETO_DA_PAUSA + pausaDoXml),
      meta: 1,
    },
  ]
}

type Vez = { tempo: number; pausa: number }

async function cronometrar(fazer: () => Promise<void>): Promise<Vez> {
  let tempo = 0
  const pausa = await maiorPausa(async () => {
    const inicio = performance.now()
    await fazer()
    tempo = performance.now() - inicio
  })
  return { tempo, pausa }
}

async function percorrerXml(arquivo: string): Promise<void> {
  const pacote = await abrirPacote(readFileSync(arquivo))
  for (const parte of [PARTE_DOS_TEXTOS, PARTE_DA_ABA])
    if (!pacote || !(await visitarParte(pacote, parte, { abriu: () => {} }))) throw new Error(parte)
}
