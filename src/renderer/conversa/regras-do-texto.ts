import type { Nodes, Root, RootContent } from 'mdast'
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

function comoFoiEscrito<No extends Nodes>(no: No, fonte: string): (No | RootContent)[] {
  if (!('children' in no)) return [no]
  const filhos = no.children.flatMap((filho) => comoFoiEscrito(filho, fonte))
  Object.assign(no, { children: filhos })
  const inicio = no.position?.start.offset ?? 0
  const fim = no.position?.end.offset ?? 0

  // O navegador contaria 1, 2, 3 onde ela escreveu 1, 2, 9.
  if (no.type === 'listItem' && /\d/.test(fonte.charAt(inicio))) {
    no.data = { hProperties: { value: String(Number.parseInt(fonte.slice(inicio, fim), 10)) } }
  }
  if (no.type !== 'emphasis' && no.type !== 'strong' && no.type !== 'delete') return [no]

  // Só vale a marca solta por fora: "2**10 e 3**2" é conta, e "__init__.py" é nome de arquivo.
  const marca = fonte.slice(inicio, inicio + (no.type === 'emphasis' ? 1 : 2))
  if (!marca.startsWith('_') && !LETRA.test(fonte.charAt(inicio - 1) + fonte.charAt(fim))) return [no]
  return [{ type: 'text', value: marca }, ...filhos, { type: 'text', value: marca }]
}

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
