import { normalizarParaComparar } from '#shared/comparar'

/** O que está escrito em um compromisso, como o provedor o guarda. */
export type TextoDoCompromisso = {
  conteudo: string
  html: boolean
  /** Traz a entrada da sala de vídeo: sem ela, o Outlook desliga a reunião. */
  comSala: boolean
  /** Vazia em um compromisso novo. Se já houver outra, alguém escreveu nele depois desta leitura. */
  versao: string
}

type Anotacao = { acrescentar: string; tirar: string }

/** Uma linha que se lê, e em qual dos trechos ela está. */
type Linha = { texto: string; trecho: number }

// O que começa outra linha, ou está no texto e não se lê. O que não fecha vai até o fim.
const ENTRE_LINHAS = [
  '<!--[^]*?(?:-->|$)',
  '<(?:head|style)\\b[^]*?(?:</(?:head|style)>|$)',
  '</?(?:html|body|br|p|div|table|tbody|tr|td|th|ul|ol|li|h\\d|hr|pre|blockquote)\\b[^<>]*>',
].join('|')
const SEPARADOR_DO_HTML = new RegExp(`(${ENTRE_LINHAS})`, 'i')
const SEPARADOR_DO_TEXTO = new RegExp(`(${ENTRE_LINHAS}|\\r?\\n)`, 'i')
const QUEBRA = /^(?:\r?\n|<br\b.*>)$/i
const ETIQUETA = /<\/?[a-z][a-z0-9:]*(?:\s[^<>]*)?\/?>/gi
/** É com um traço assim que o Outlook separa a entrada da sala do que se escreveu. */
const TRACO_DA_SALA = /^_{20,}/
const SINAIS: Record<string, string> = { nbsp: ' ', amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

export const textoPuro = (conteudo: string): TextoDoCompromisso => ({
  conteudo,
  html: false,
  comSala: false,
  versao: '',
})

/** As linhas que se podem tirar: as da entrada da sala ficam de fora. */
export const linhasEscritas = (texto: TextoDoCompromisso): string[] =>
  antesDaSala(linhasDe(trechosDe(texto)), texto).map((linha) => linha.texto)

/** Nada, quando não há nele uma das linhas a tirar. O que já está escrito não se repete. */
export function comAnotacao(
  original: TextoDoCompromisso,
  { acrescentar, tirar }: Anotacao,
): TextoDoCompromisso | undefined {
  const trechos = trechosDe(original)
  const linhas = linhasDe(trechos)
  const escritas = antesDaSala(linhas, original)
  const aTirar = linhasDe(trechosDe(textoPuro(tirar)))
  if (!aTirar.every((linha) => estaEm(escritas, linha))) return undefined

  const tiradas = escritas.filter((linha) => estaEm(aTirar, linha))
  const ficam = linhas.filter((linha) => !tiradas.includes(linha))
  const jaEscrita = linhasDe(trechosDe(textoPuro(acrescentar))).every((linha) => estaEm(ficam, linha))
  const { nota, quebra } = comoEscrever(jaEscrita ? '' : acrescentar.trim(), original)

  const [trocada, ...outras] = nota ? tiradas : [undefined, ...tiradas]
  for (const linha of outras) if (linha) tirarLinha(trechos, linha.trecho)
  const ultima = escritas.at(-1)
  if (trocada) trechos[trocada.trecho] = nota + soEtiquetas(trechos[trocada.trecho])
  else if (nota && ultima) trechos[ultima.trecho] += quebra + nota
  else if (nota) escreverNoComeco(trechos, linhas[0] ? nota + quebra : nota)
  return { ...original, conteudo: trechos.join('') }
}

/** Um trecho que se lê, o que o separa do seguinte, e assim por diante. */
const trechosDe = ({ conteudo, html }: TextoDoCompromisso): string[] =>
  // Em HTML, a quebra do arquivo é só um espaço.
  conteudo.split(html ? SEPARADOR_DO_HTML : SEPARADOR_DO_TEXTO)

const linhasDe = (trechos: string[]): Linha[] =>
  trechos.flatMap((bruto, trecho) => {
    const texto = trecho % 2 === 0 ? legivel(bruto) : ''
    return texto ? { texto, trecho } : []
  })

function antesDaSala(linhas: Linha[], { comSala }: TextoDoCompromisso): Linha[] {
  if (!comSala) return linhas
  const traco = linhas.findIndex(({ texto }) => TRACO_DA_SALA.test(texto))
  return linhas.slice(0, Math.max(traco, 0))
}

/** Quem copia uma linha não copia os sinais dela. */
function estaEm(linhas: Linha[], { texto }: Linha): boolean {
  const paraComparar = (outro: string) => normalizarParaComparar(outro) || outro
  return linhas.some((linha) => paraComparar(linha.texto) === paraComparar(texto))
}

/** Antes da entrada da sala, ou dentro de um corpo vazio. */
function escreverNoComeco(trechos: string[], nota: string): void {
  const corpo = trechos.findIndex((trecho) => /^<body\b/i.test(trecho))
  trechos[corpo + 1] = nota + trechos[corpo + 1]
}

/** Uma delas pode fechar só na linha seguinte. */
const soEtiquetas = (trecho = ''): string => (trecho.match(ETIQUETA) ?? []).join('')

function tirarLinha(trechos: string[], trecho: number): void {
  trechos[trecho] = soEtiquetas(trechos[trecho])
  const quebra = [trecho + 1, trecho - 1].find((vizinho) => QUEBRA.test(trechos[vizinho] ?? ''))
  if (quebra !== undefined) trechos[quebra] = ''
}

function comoEscrever(
  nota: string,
  { conteudo, html }: TextoDoCompromisso,
): { nota: string; quebra: string } {
  // No Google, o texto puro e o que tem etiquetas chegam pelo mesmo campo.
  if (!html && conteudo.search(ETIQUETA) === -1) return { nota, quebra: '\n' }
  const semEtiquetas = nota.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
  return { nota: semEtiquetas.replace(/\r?\n/g, '<br>'), quebra: '<br>' }
}

const legivel = (trecho: string): string =>
  trecho
    .replace(ETIQUETA, '')
    .replace(/&(?:#(\d{1,6})|([a-z]{2,4}));/gi, (tudo, codigo, nome) =>
      codigo ? String.fromCodePoint(Number(codigo)) : (SINAIS[nome.toLowerCase()] ?? tudo),
    )
    .replace(/\s+/g, ' ')
    .trim()
