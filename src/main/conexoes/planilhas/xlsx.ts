import { umaLinha } from '#main/base/texto'
import { diaLocal } from '#shared/dias'
import { type Estilos, emendar, lerAba, textoGravado } from './aba'
import { chaveDeComparacao } from './comparacao'
import { ehVerdadeiro } from './escondidas'
import { type AnoBase, classificarFormato, FORMATOS_EMBUTIDOS, type Formato } from './formatos'
import { type Grade, type LeituraDaGrade, recusar, TETO_CELULAS_LIDAS } from './grade'
import { abrirPacote, lerRelacoes, type Pacote, procurarNasPartes, visitarParte } from './pacote'

const PARTE_DOS_TEXTOS = 'xl/sharedStrings.xml'
const PASTA_DE_TRABALHO = 'xl/workbook.xml'
const PRIMEIRA_ABA = 'xl/worksheets/sheet1.xml'
const TETO_ABAS = 1_000
/** O que o arquivo escolheu escrever entra em uma recusa só até aqui. */
const TETO_NOME = 200
const TETO_LISTA_DE_ABAS = 2_000

const NAO_E_XLSX =
  'o arquivo não abriu como .xlsx (pode estar corrompido, protegido por senha ou ser .xls antigo salvo com outro nome)'

type Aba = { nome: string; relacao: string | undefined; escondida: boolean }

/** Sem nome de aba, lê a primeira que se vê no Excel. */
export async function lerXlsx(bytes: Buffer, nomeDaAba: string): Promise<LeituraDaGrade> {
  const pacote = await abrirPacote(bytes)
  if (!pacote) return recusar(NAO_E_XLSX)

  const { abas, anoBase, contasPorFazer } = await lerPastaDeTrabalho(pacote)
  const aba = acharAba(abas, nomeDaAba)
  if (!aba) return recusar(semAba(abas, nomeDaAba))
  const relacoes = await lerRelacoes(pacote, PASTA_DE_TRABALHO)
  const parte = relacoes.get(aba.relacao ?? '') ?? PRIMEIRA_ABA
  const citada = umaLinha(parte, TETO_NOME)
  if (!pacote.partes.has(parte))
    return recusar(`o arquivo aponta para uma aba (${citada}) que não está dentro dele`)

  // Sem eles toda célula de texto sairia vazia, e a busca diria que a linha não existe.
  const textos = await textosCompartilhados(pacote)
  if (!textos) return recusar(`não consegui ler os textos dentro do arquivo (${PARTE_DOS_TEXTOS})`)

  const estilos = await lerEstilos(pacote)
  const grade = await lerAba(pacote, parte, { textos, ...estilos, anoBase, contasPorFazer })
  if (!grade) return recusar(`não consegui ler a aba dentro do arquivo (${citada})`)

  const outras = nomeDaAba ? '' : citarNomes(abas.filter((uma) => uma !== aba && !uma.escondida))
  if (grade.linhas.length > 0)
    return { ok: true, ...grade, aba: aba.nome, outras, ressalva: await diaDasContas(pacote, parte, grade) }
  if (grade.truncado)
    return recusar('a aba é maior do que eu consigo ler, e o começo dela não tem nenhuma linha com conteúdo')
  return recusar(`a aba não tem nenhuma linha com conteúdo${outras && ` (as outras são: ${outras})`}`)
}

/** Até onde HOJE e AGORA chegam, por outras células e abas, só se saberia refazendo todas as contas. */
async function diaDasContas(pacote: Pacote, parte: string, { contas }: Grade): Promise<string | undefined> {
  const salvo = await procurarNasPartes(pacote, /^docProps\/core/, /(?<=modified[^>]*>)[^<]+(?=<)/)
  // O LibreOffice pode só o dizer na data de cada parte, em que o Excel põe a mais antiga que há.
  const data = new Date(salvo ?? pacote.partes.get(parte)?.getLastModDate() ?? '')
  if (!contas?.size || diaLocal(data) === diaLocal(new Date())) return undefined
  if (!(await procurarNasPartes(pacote, /^xl\/work(?:book\.xml|sheets\/)/, /(?:TODAY|NOW)\(\)/)))
    return undefined
  const quando = data.getFullYear() > 1980 ? data.toLocaleDateString('pt-BR') : 'em que ela foi salva'
  return `O que esta planilha calcula pelo dia de hoje, como um atraso ou "VENCIDO", é do dia ${quando}, e já pode ter mudado: se a resposta depende disso, diga de que dia é`
}

async function lerPastaDeTrabalho(pacote: Pacote) {
  const pasta = { abas: [] as Aba[], anoBase: 1900 as AnoBase, contasPorFazer: false }
  const leu = await visitarParte(pacote, PASTA_DE_TRABALHO, {
    abriu(nome, { date1904, fullCalcOnLoad, name, state = 'visible', id, 'r:id': relacao = id }) {
      if (nome === 'workbookPr') pasta.anoBase = ehVerdadeiro(date1904) ? 1904 : 1900
      if (nome === 'calcPr') pasta.contasPorFazer = ehVerdadeiro(fullCalcOnLoad)
      if (nome === 'sheet' && name && pasta.abas.length < TETO_ABAS)
        pasta.abas.push({ nome: umaLinha(name, TETO_NOME), relacao, escondida: state !== 'visible' })
    },
  })
  return leu ? pasta : { ...pasta, abas: [] }
}

function acharAba(abas: Aba[], nomeDaAba: string): Aba | undefined {
  const chave = chaveDeComparacao(nomeDaAba)
  if (nomeDaAba) return abas.find(({ nome }) => chaveDeComparacao(nome) === chave)
  return abas.find(({ escondida }) => !escondida) ?? abas[0]
}

function semAba(abas: Aba[], nomeDaAba: string): string {
  if (!nomeDaAba) return 'não consegui achar nenhuma aba dentro do arquivo'
  return `não existe aba chamada "${nomeDaAba}" (as abas do arquivo são: ${citarNomes(abas) || 'nenhuma que eu tenha conseguido ler'})`
}

const citarNomes = (abas: Aba[]): string =>
  umaLinha(abas.map(({ nome }) => nome).join(', '), TETO_LISTA_DE_ABAS)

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
      textos.push(textoGravado(atual))
      atual = ''
      return textos.length === TETO_CELULAS_LIDAS ? 'basta' : undefined
    },
  })
  return leu ? textos : null
}

/** Um por estilo de célula, na ordem em que as células os numeram. */
async function lerEstilos(pacote: Pacote): Promise<Estilos> {
  const proprios = new Map<number, Formato>()
  const [formatos, fundos]: [Formato[], string[]] = [[], []]
  const [fontesRiscadas, riscados] = [new Set<number>(), new Set<number>()]
  let fonte = -1
  let nosEstilosDeCelula = false
  const leu = await visitarParte(pacote, 'xl/styles.xml', {
    abriu(nome, { numFmtId, formatCode = '', fontId, fillId, val = '1' }) {
      const id = Number(numFmtId) || 0
      if (nome === 'numFmt') proprios.set(id, classificarFormato(formatCode))
      if (nome === 'font') fonte++
      if (nome === 'strike' && ehVerdadeiro(val)) fontesRiscadas.add(fonte)
      if (nome === 'cellXfs') nosEstilosDeCelula = true
      if (nome !== 'xf' || !nosEstilosDeCelula) return
      if (fontesRiscadas.has(Number(fontId))) riscados.add(formatos.length)
      // Os dois primeiros são o sem cor e um que ninguém escolhe.
      fundos.push(Number(fillId) > 1 ? `[${fillId}]` : '')
      formatos.push(FORMATOS_EMBUTIDOS.get(id) ?? proprios.get(id) ?? 'numero')
    },
    fechou: (nome) => (nome === 'cellXfs' || formatos.length >= TETO_CELULAS_LIDAS ? 'basta' : undefined),
  })
  return leu ? { formatos, fundos, riscados } : { formatos: [], fundos: [], riscados: new Set() }
}
