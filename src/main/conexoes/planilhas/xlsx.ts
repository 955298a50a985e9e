import { umaLinha } from '#main/base/texto'
import { comAsLetrasEscapadas, emendar, lerAba } from './aba'
import { chaveDeComparacao } from './comparacao'
import { type AnoBase, classificarFormato, FORMATOS_EMBUTIDOS, type Formato } from './formatos'
import { type LeituraDaGrade, TETO_CELULAS_LIDAS } from './grade'
import { abrirPacote, type Pacote, visitarParte } from './pacote'

const PARTE_DOS_TEXTOS = 'xl/sharedStrings.xml'
const PRIMEIRA_ABA = 'worksheets/sheet1.xml'
const TETO_ABAS = 1_000
/** O que o arquivo escolheu escrever entra em uma recusa só até aqui. */
const TETO_NOME = 200
const TETO_LISTA_DE_ABAS = 2_000

const NAO_E_XLSX =
  'o arquivo não abriu como .xlsx (pode estar corrompido, protegido por senha ou ser .xls antigo salvo com outro nome)'

type Aba = { nome: string; relacao: string | undefined }
type PastaDeTrabalho = { abas: Aba[]; anoBase: AnoBase }

/** Sem nome de aba, lê a primeira. */
export async function lerXlsx(bytes: Buffer, nomeDaAba: string): Promise<LeituraDaGrade> {
  const pacote = await abrirPacote(bytes)
  if (!pacote) return recusar(NAO_E_XLSX)

  const { abas, anoBase } = await lerPastaDeTrabalho(pacote)
  const aba = acharAba(abas, nomeDaAba)
  if (!aba) return recusar(semAba(abas, nomeDaAba))
  const parte = await parteDaAba(pacote, aba)
  const citada = umaLinha(parte, TETO_NOME)
  if (!pacote.partes.has(parte))
    return recusar(`o arquivo aponta para uma aba (${citada}) que não está dentro dele`)

  // Sem eles toda célula de texto sairia vazia, e a busca diria que a linha não existe.
  const textos = await textosCompartilhados(pacote)
  if (!textos) return recusar(`não consegui ler os textos dentro do arquivo (${PARTE_DOS_TEXTOS})`)

  const grade = await lerAba(pacote, parte, { textos, formatos: await formatosDeCelula(pacote), anoBase })
  if (!grade) return recusar(`não consegui ler a aba dentro do arquivo (${citada})`)
  if (grade.linhas.length > 0) return { ok: true, ...grade }
  return recusar(
    grade.truncado
      ? 'a aba é maior do que eu consigo ler, e o começo dela não tem nenhuma linha com conteúdo'
      : 'a aba não tem nenhuma linha com conteúdo',
  )
}

const recusar = (recusa: string): LeituraDaGrade => ({ ok: false, recusa })

async function lerPastaDeTrabalho(pacote: Pacote): Promise<PastaDeTrabalho> {
  const pasta: PastaDeTrabalho = { abas: [], anoBase: 1900 }
  const leu = await visitarParte(pacote, 'xl/workbook.xml', {
    abriu(nome, { date1904, name, id, 'r:id': relacao = id }) {
      if (nome === 'workbookPr' && (date1904 === '1' || date1904 === 'true')) pasta.anoBase = 1904
      if (nome === 'sheet' && name) pasta.abas.push({ nome: umaLinha(name, TETO_NOME), relacao })
    },
    fechou: (nome) => (nome === 'sheets' || pasta.abas.length >= TETO_ABAS ? 'basta' : undefined),
  })
  return leu ? pasta : { ...pasta, abas: [] }
}

function acharAba(abas: Aba[], nomeDaAba: string): Aba | undefined {
  const chave = chaveDeComparacao(nomeDaAba)
  return nomeDaAba ? abas.find(({ nome }) => chaveDeComparacao(nome) === chave) : abas[0]
}

function semAba(abas: Aba[], nomeDaAba: string): string {
  if (!nomeDaAba) return 'não consegui achar nenhuma aba dentro do arquivo'
  const nomes = umaLinha(abas.map(({ nome }) => nome).join(', '), TETO_LISTA_DE_ABAS)
  return `não existe aba chamada "${nomeDaAba}" (as abas do arquivo são: ${nomes || 'nenhuma que eu tenha conseguido ler'})`
}

async function parteDaAba(pacote: Pacote, { relacao }: Aba): Promise<string> {
  let alvo = PRIMEIRA_ABA
  await visitarParte(pacote, 'xl/_rels/workbook.xml.rels', {
    abriu(nome, { Id, Target }) {
      if (nome === 'Relationship' && relacao && Id === relacao && Target) alvo = Target
    },
  })
  return `xl/${alvo.replace(/^\.?\//, '').replace(/^xl\//, '')}`
}

/** `null` quando a parte existe e não se deixa ler. */
async function textosCompartilhados(pacote: Pacote): Promise<string[] | null> {
  if (!pacote.partes.has(PARTE_DOS_TEXTOS)) return []
  const textos: string[] = []
  let atual = ''
  let noTexto = false
  const leu = await visitarParte(pacote, PARTE_DOS_TEXTOS, {
    abriu(nome) {
      noTexto = nome === 't'
    },
    texto(trecho) {
      if (noTexto) atual = emendar(atual, trecho)
    },
    fechou(nome) {
      noTexto = false
      if (nome !== 'si') return undefined
      textos.push(comAsLetrasEscapadas(atual))
      atual = ''
      return textos.length === TETO_CELULAS_LIDAS ? 'basta' : undefined
    },
  })
  return leu ? textos : null
}

/** Um por estilo de célula, na ordem em que as células os numeram. */
async function formatosDeCelula(pacote: Pacote): Promise<Formato[]> {
  const proprios = new Map<number, Formato>()
  const formatos: Formato[] = []
  let nosEstilosDeCelula = false
  const leu = await visitarParte(pacote, 'xl/styles.xml', {
    abriu(nome, { numFmtId, formatCode = '' }) {
      const id = Number(numFmtId) || 0
      if (nome === 'numFmt') proprios.set(id, classificarFormato(formatCode))
      if (nome === 'cellXfs') nosEstilosDeCelula = true
      if (nome === 'xf' && nosEstilosDeCelula)
        formatos.push(FORMATOS_EMBUTIDOS.get(id) ?? proprios.get(id) ?? 'numero')
    },
    fechou: (nome) => (nome === 'cellXfs' || formatos.length >= TETO_CELULAS_LIDAS ? 'basta' : undefined),
  })
  return leu ? formatos : []
}
