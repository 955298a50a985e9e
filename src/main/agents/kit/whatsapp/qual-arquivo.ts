import { palavrasDitas } from '#main/agents/origens/ditado'
import { lerPalavras } from '#main/base/sim-ou-nao'
import { conjuntoDePalavras, palavrasDe } from '#main/base/texto'

/** Um arquivo de que ele pode estar falando. */
export type ArquivoDaConversa = {
  caminho: string
  /** Como ele o conhece. */
  nome: string
  /** A ordem em que se falou deles; os que vieram juntos têm a mesma. */
  vez: number
  /** Falou-se dele há pouco: "manda esse" pode ser este. */
  recente: boolean
  /** Na mensagem logo antes desta. */
  agora?: boolean
  /** Não está na conversa: só o próprio nome o aponta. */
  soPeloNome?: boolean
}

type OQueEleDisse = {
  /** O que ele disse desta pessoa. */
  pedido: string
  /** O que ele disse depois: a resposta, quando ela perguntou qual é. */
  depois: string
  /** As palavras dos nomes de todos: em "manda a tabela pra Olga", o arquivo "Orçamento Olga" não foi citado. */
  deAlguem: ReadonlySet<string>
}

/** Com `duvida`, só ele sabe qual deles é. */
export type QualArquivo<Arquivo> = { quais: Arquivo[]; duvida: boolean }

/** Com menos letras, uma palavra do nome não diz qual é o arquivo; na resposta a "qual deles?", diz. */
const LETRAS = 4
const TETO_DA_DUVIDA = 5
/** "Manda esse pra Olga também" fala do que já estava na conversa; "responde a Olga", não. */
export const SO_MANDAM = conjuntoDePalavras(`
  manda mande mandar mandou envia envie enviar encaminha encaminhe encaminhar passa passe repassa repasse pode sim ok
  agora ja tambem tb tbm por favor pf pfv esse essa este esta esses essas estes estas isso isto aquele aquela mesmo mesma
  novo mais dona seu senhor senhora sr sra`)
/** Uma pessoa chama de "tabela" o que tem outro nome; a foto, só se for uma. */
const TIPOS: [palavras: ReadonlySet<string>, serve: RegExp][] = [
  [
    conjuntoDePalavras('foto fotos imagem imagens figura print arte cartaz'),
    /\.(?:png|jpe?g|webp|gif|heic|bmp)$/i,
  ],
  [conjuntoDePalavras('planilha planilhas'), /\.(?:xlsx?|csv|ods)$/i],
  [conjuntoDePalavras('pdf pdfs'), /\.pdf$/i],
  [conjuntoDePalavras('tabela tabelas lista listas'), /\.(?:xlsx?|csv|ods|pdf|docx?|txt|md)$/i],
  [conjuntoDePalavras('arquivo arquivos documento documentos doc anexo anexos cardapio catalogo'), /^/],
]
/** "Isso", e "manda pra Ana", também podem ser um texto. */
const APONTA =
  /(?<!\p{L})(?:ess[ae]s?|est[ae]s?|aquel[ae]s?|(?:mand[ae]|envi[ae]|pass[ae]) el[ae]s?)(?!\p{L})/iu
/** "Pra todos" e "pra elas" são pessoas. */
const SAO_VARIOS =
  /(?<!\p{L}|(?:pr[ao]|para|com)\s)(?:ess[ae]s|est[ae]s|el[ae]s|tod[ao]s|tudo|amb[ao]s|[ao]s (?:dois|duas|tr[eê]s)|arquivos|fotos|tabelas|listas)(?!\p{L})/iu
const LUGARES = ['primeir', 'segund', 'terceir', 'quart', 'quint'].map((lugar) =>
  RegExp(`\\b${lugar}[ao]\\b`, 'i'),
)
const A_ULTIMA = /(?<!\p{L})(?:[uú]ltim[ao]|mais nov[ao])(?!\p{L})/iu
const DIZEM_QUAL = conjuntoDePalavras(`
  so outro outra um uma os as dois duas tres todos todas tudo ambos ambas ultimo ultima novo nova primeiro primeira segundo segunda
  terceiro terceira quarto quarta quinto quinta`)

export function qualArquivoEleDisse<Arquivo extends ArquivoDaConversa>(
  { pedido, depois, deAlguem }: OQueEleDisse,
  arquivos: Arquivo[],
): QualArquivo<Arquivo> {
  if (!pedido.trim()) return { quais: [], duvida: false }
  const doPedido = peloPedido(pedido, arquivos, deAlguem)
  if (!depois || !soDizQual(depois, arquivos)) return doPedido
  // Ela mostrou alguns, e ele ainda pode dizer outro.
  for (const podem of [doPedido.quais, arquivos]) {
    const quais = maisDitos(depois, podem, deAlguem, 1, true)
    if (quais.length > 0) return { quais, duvida: quais.length > 1 }
  }
  return doPedido.duvida ? pelaOrdem(depois, doPedido.quais) : doPedido
}

/** "O que diz o contrato?" fala de outro arquivo, e não responde a "qual deles?". */
function soDizQual(dito: string, arquivos: ArquivoDaConversa[]): boolean {
  const nomes = arquivos.flatMap(({ nome }) => palavrasDe(nome))
  const { outras } = lerPalavras(palavrasDe(dito), 'envio', [...nomes, ...SO_MANDAM])
  return outras.every((palavra) => DIZEM_QUAL.has(palavra) || ehUmTipo(palavra))
}

/** Pelo nome, e não por "a tabela", que muitos são. */
export const citaOArquivo = (dito: string, arquivo: ArquivoDaConversa): boolean =>
  maisDitos(dito, [arquivo], new Set(), LETRAS).length > 0

function peloPedido<Arquivo extends ArquivoDaConversa>(
  pedido: string,
  arquivos: Arquivo[],
  deAlguem: ReadonlySet<string>,
): QualArquivo<Arquivo> {
  const citados = maisDitos(pedido, arquivos, deAlguem, LETRAS)
  if (citados.length > 0) return escolher(pedido, citados)

  const ditas = palavrasDitas(pedido).filter((palavra) => !deAlguem.has(palavra) && !SO_MANDAM.has(palavra))
  const [tipo, serve] = TIPOS.find(([palavras]) => ditas.some((palavra) => palavras.has(palavra))) ?? []
  // "Manda o endereço pra Ana" não fala de arquivo nenhum.
  if (!tipo && ditas.length > 0) return { quais: [], duvida: false }
  const comEsseNome = arquivos.filter(({ nome }) => palavrasDe(nome).some((uma) => ditas.includes(uma)))
  const daConversa = arquivos.filter(({ nome, soPeloNome }) => !soPeloNome && (!serve || serve.test(nome)))
  const ultimos = osUltimos(daConversa)
  const aponta = APONTA.test(pedido)
  if (ultimos.length > 0 && (aponta || !tipo)) return escolher(pedido, ultimos)
  // "A tabela", sem "essa", só é a última quando ele acabou de mostrá-la.
  const soPeloTipo = comEsseNome.length === 0 && !ultimos.some(({ agora }) => agora)
  const { quais, duvida } = escolher(
    pedido,
    soPeloTipo ? daConversa : [...new Set([...comEsseNome, ...ultimos])],
  )
  const podeSerUmTexto = !aponta && !tipo
  return { quais, duvida: duvida || (podeSerUmTexto && quais.length > 0) }
}

/** Os que têm no nome mais palavras do que ele disse; "tabela", sozinha, muitos têm. */
function maisDitos<Arquivo extends ArquivoDaConversa>(
  dito: string,
  arquivos: Arquivo[],
  deAlguem: ReadonlySet<string>,
  letras: number,
  comOTipo = false,
): Arquivo[] {
  const ditas = palavrasDitas(dito).filter((palavra) => palavra.length >= letras && !deAlguem.has(palavra))
  const quantas = arquivos.map(({ nome }) => {
    const doNome = palavrasDe(semExtensao(nome)).filter((uma) => comOTipo || !ehUmTipo(uma))
    return ditas.filter((palavra) => doNome.includes(palavra)).length
  })
  const mais = Math.max(...quantas, 0)
  return mais > 0 ? arquivos.filter((_, i) => quantas[i] === mais) : []
}

function escolher<Arquivo extends ArquivoDaConversa>(pedido: string, quais: Arquivo[]): QualArquivo<Arquivo> {
  const ultimos = osUltimos(quais)
  const servem = ultimos.length > 0 && APONTA.test(pedido) ? ultimos : quais
  return { quais: servem.slice(-TETO_DA_DUVIDA), duvida: servem.length > 1 && !SAO_VARIOS.test(pedido) }
}

function osUltimos<Arquivo extends ArquivoDaConversa>(arquivos: Arquivo[]): Arquivo[] {
  const ultima = Math.max(...arquivos.map(({ vez }) => vez))
  return arquivos.filter(({ vez, recente }) => recente && vez === ultima)
}

function pelaOrdem<Arquivo>(dito: string, quais: Arquivo[]): QualArquivo<Arquivo> {
  if (SAO_VARIOS.test(dito)) return { quais, duvida: false }
  const lugar = A_ULTIMA.test(dito) ? quais.length - 1 : LUGARES.findIndex((um) => um.test(dito))
  const apontado = quais[lugar]
  if (apontado !== undefined) return { quais: [apontado], duvida: false }
  // "É o Preços 2027?" "Sim."
  const { resposta } = lerPalavras(palavrasDe(dito), 'envio', [])
  return resposta === 'nao'
    ? { quais: [], duvida: false }
    : { quais, duvida: quais.length > 1 || resposta === undefined }
}

const ehUmTipo = (palavra: string): boolean => TIPOS.some(([tipo]) => tipo.has(palavra))
const semExtensao = (nome: string): string => nome.replace(/\.\w+$/, '')
