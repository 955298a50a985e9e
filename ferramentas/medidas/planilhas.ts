import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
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
  const planilha = { ...cadastro, arquivo, temCabecalho: true, somenteGestor: false }
  const vezes: { busca: number; xml: number; pausa: number; aToa: number }[] = []
  for (let vez = 0; vez < VEZES; vez++) {
    const xml = await percorrerXml(xlsx)
    let busca = 0
    const pausa = await maiorPausa(async () => {
      const uso = await buscarNaPlanilha(planilha, arquivo, FILTRO)
      if (!uso.ok) throw new Error(uso.recusa)
      busca = uso.registro.duracaoMs
    })
    vezes.push({ busca, xml, pausa, aToa: await maiorPausa(() => esperar(busca)) })
  }
  const doMeio = (campo: keyof (typeof vezes)[number]) => mediana(vezes.map((vez) => vez[campo]))
  const [busca, xml, pausa, aToa] = [doMeio('busca'), doMeio('xml'), doMeio('pausa'), doMeio('aToa')]
  return [
    {
      nome: `Uma busca em 200.000 células de ${tipo}`,
      valor: emMs(busca),
      referencia: `${emMs(xml)} só para percorrer o XML delas`,
      razao: busca / xml,
      meta: 2,
    },
    {
      nome: `A maior parada do processo durante a busca em ${tipo}`,
      valor: emMs(pausa),
      referencia: `${TETO_DA_PAUSA} ms, além dos ${emMs(aToa)} da máquina à toa`,
      razao: pausa / (TETO_DA_PAUSA + aToa),
      meta: 1,
    },
  ]
}

async function percorrerXml(arquivo: string): Promise<number> {
  const inicio = performance.now()
  const pacote = await abrirPacote(readFileSync(arquivo))
  for (const parte of [PARTE_DOS_TEXTOS, PARTE_DA_ABA])
    if (!pacote || !(await visitarParte(pacote, parte, { abriu: () => {} }))) throw new Error(parte)
  return performance.now() - inicio
}
