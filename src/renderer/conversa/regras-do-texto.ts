import type { Nodes, Root, RootContent, Text } from 'mdast'
import type { Processor } from 'unified'

const TETO_DE_LETRAS = 20_000
const TETO_DE_LINHAS = 500
const TETO_DE_MARCAS = 2_000
const TETO_DE_MARCAS_NO_PARAGRAFO = 300

const ALGUMA_MARCA = /[*`~|]|^ *(?:[#>+-]|\d+[.)] )/m
const MARCAS = /[*_`~|]/g
const MARCAS_DE_ENFASE = /[*_~]/g
const MUITO_ANINHADO = /^(?:[ \t]*(?:>|[-+*][ \t]|\d{1,9}[.)][ \t])){9}/m
const COLUNAS_DEMAIS = /^(?:[^|\r\n]*\|){32}/m
const LETRA = /[\p{L}\p{N}]/u
/** O que vai de um "(*)" a outro, ou de uma ponta à outra de "***.123.456-**". */
const PARTIDO = /^[\p{Pe}.]|\p{Ps}$/u

/** O tempo da biblioteca cresce com o quadrado das marcas: o texto que travaria a tela sai cru, e inteiro. */
export function valeMarcar(texto: string): boolean {
  return (
    texto.length <= TETO_DE_LETRAS &&
    ALGUMA_MARCA.test(texto) &&
    quantas(/[\r\n]/g, texto) <= TETO_DE_LINHAS &&
    !MUITO_ANINHADO.test(texto) &&
    !COLUNAS_DEMAIS.test(texto) &&
    quantas(MARCAS, texto) <= TETO_DE_MARCAS &&
    texto.split('\n\n').every((trecho) => quantas(MARCAS_DE_ENFASE, trecho) <= TETO_DE_MARCAS_NO_PARAGRAFO)
  )
}

const quantas = (forma: RegExp, texto: string): number => texto.match(forma)?.length ?? 0

/** O que fica como foi escrito: um link mostra o endereço, e `\\servidor\_notas` não perde as barras. */
const SEM_EFEITO = [
  'autolink',
  'characterEscape',
  'characterReference',
  'codeIndented',
  'definition',
  'emailAutolink',
  'gfmFootnoteCall',
  'gfmFootnoteDefinition',
  'gfmPotentialFootnoteCall',
  'hardBreakEscape',
  'htmlFlow',
  'htmlText',
  'labelEnd',
  'labelStartImage',
  'labelStartLink',
  'protocolAutolink',
  'setextUnderline',
  'tasklistCheck',
  'wwwAutolink',
]

export function marcasDaCasa(this: Processor) {
  const dados = this.data() as { micromarkExtensions?: object[] }
  dados.micromarkExtensions = [...(dados.micromarkExtensions ?? []), { disable: { null: SEM_EFEITO } }]
  return (raiz: Root, fonte: { toString: () => string }): void => void comoFoiEscrito(raiz, String(fonte))
}

/** Toda letra e todo número do texto estão na tela: o que o desenho deixaria de fora vira texto comum, ali mesmo. */
function comoFoiEscrito<No extends Nodes>(no: No, fonte: string): (No | RootContent)[] {
  if (no.type === 'code' && no.lang) {
    const naCerca = texto(`${no.lang} ${no.meta ?? ''}`.trim())
    return [
      { type: 'paragraph', children: [naCerca] },
      { type: 'code', value: no.value },
    ]
  }
  if (!('children' in no)) return [no]
  const filhos = no.children.flatMap((filho) => comoFoiEscrito(filho, fonte))
  Object.assign(no, { children: filhos })
  const inicio = no.position?.start.offset ?? 0
  const fim = no.position?.end.offset ?? 0

  if (no.type === 'table') {
    // Sem isto, a linha mais longa que o cabeçalho perderia as últimas células.
    const colunas = Math.max(...no.children.map(({ children }) => children.length))
    no.align = Array.from({ length: colunas }, (_, i) => no.align?.[i] ?? null)
  }
  if (no.type === 'listItem') {
    // O navegador contaria 1, 2, 3 onde ela escreveu 1, 2, 9, e "- 50,00" perderia o sinal.
    const [marcador = ''] = fonte.slice(inicio, fim).split(/\s/, 1)
    filhos.unshift({ ...texto(`${marcador} `), data: { hName: 'span' } })
  }
  if (no.type !== 'emphasis' && no.type !== 'strong' && no.type !== 'delete') return [no]

  // Só vale a marca solta por fora: "2**10 e 3**2" é conta, e "__init__.py" é nome de arquivo.
  const marca = fonte.slice(inicio, inicio + (no.type === 'emphasis' ? 1 : 2))
  const porFora = fonte.charAt(inicio - 1) + fonte.charAt(fim)
  const porDentro = fonte.slice(inicio + marca.length, fim - marca.length)
  if (!marca.startsWith('_') && !LETRA.test(porFora) && !PARTIDO.test(porDentro)) return [no]
  return [texto(marca), ...filhos, texto(marca)]
}

const texto = (value: string): Text => ({ type: 'text', value })

export const soAsPalavras =
  (resumir: (palavras: string) => string) =>
  (raiz: Root): Root => ({
    type: 'root',
    children: [{ type: 'text', value: resumir(palavras(raiz).replace(/\s+/g, ' ').trim()) }],
  })

const NA_LINHA = ['emphasis', 'strong', 'delete', 'link']

function palavras(no: Nodes): string {
  if ('value' in no) return no.type === 'code' ? `${no.value} ` : no.value
  const dentro = 'children' in no ? no.children.map(palavras).join('') : ''
  return NA_LINHA.includes(no.type) ? dentro : `${dentro} `
}
