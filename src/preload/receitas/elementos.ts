import { falaDeSenha, type ModoDaGravacao } from '#shared/receitas'

type DeFormulario = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement
/** Também uma caixa qualquer em que a página deixa escrever, como a de muito site de mensagens. */
export type Campo = DeFormulario | (HTMLElement & { value?: undefined })

export const DE_ESCREVER = '[contenteditable]:not([contenteditable="false"])'
export const CLICAVEIS = `a, button, input, select, textarea, [role="button"], [onclick], ${DE_ESCREVER}`
export const TITULOS = 'h1, h2, h3, h4, h5, h6, caption, legend, [role="heading"]'
export const TETO_DO_TEXTO = 60
export const ROTULOS = ['aria-label', 'title', 'placeholder']

export const CLASSE_DO_DESTAQUE: Record<ModoDaGravacao, string> = {
  clique: 'talvim-clique',
  leitura: 'talvim-leitura',
}
const TETO_DA_CLASSE = 23

const SEM_DIGITACAO = ['checkbox', 'radio', 'button', 'submit', 'reset', 'image']
const PISTAS_DE_SENHA = ['name', 'id', 'autocomplete', 'aria-label', 'placeholder']

// O script roda de novo a cada passo de uma automação; o mundo dele dura o mesmo que a página.
const mundo: typeof globalThis & { jaForamDeSenha?: WeakSet<Node> } = globalThis
mundo.jaForamDeSenha ??= new WeakSet()

/** O olho de "mostrar a senha" troca o tipo do campo, e ela continua sendo uma senha. */
export const { jaForamDeSenha } = mundo

export const limpar = (texto: string | null | undefined): string => (texto ?? '').replace(/\s+/g, ' ').trim()

export const todos = (seletor: string): Element[] => [...document.querySelectorAll(seletor)]

/** Na ordem da página; quem está em volta também vem antes. */
export const vemAntes = (um: Node, outro: Node): boolean =>
  (um.compareDocumentPosition(outro) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0

/** Onde se digita ou se escolhe; uma caixa de marcar e um botão só se clicam. */
export function ehCampo(elemento: Element): elemento is Campo {
  if (elemento instanceof HTMLInputElement) return !SEM_DIGITACAO.includes(elemento.type)
  return elemento.matches(`textarea, select, ${DE_ESCREVER}`)
}

// biome-ignore lint/performance/useDomNodeTextContent: só ele diz onde uma linha acaba.
export const escritoEm = (campo: Campo): string => campo.value ?? campo.innerText

export function ehCampoDeSenha(elemento: Element): boolean {
  if (!ehCampo(elemento) || elemento instanceof HTMLSelectElement) return false
  const pistas = PISTAS_DE_SENHA.map((atributo) => elemento.getAttribute(atributo) ?? '').join(' ')
  const escondido = !['', 'none'].includes(
    getComputedStyle(elemento).getPropertyValue('-webkit-text-security'),
  )
  return (
    escondido || elemento.matches('[type="password"]') || jaForamDeSenha.has(elemento) || falaDeSenha(pistas)
  )
}

/** De uma senha com uma caixa para cada letra, a primeira: a página passa sozinha para as outras. */
export function primeiraCaixa(campo: Element): Element {
  const ehCaixa = (um: Element) => ehCampoDeSenha(um) && um.matches('[maxlength="1"]') && um.checkVisibility()
  return (ehCaixa(campo) && todos('input').find(ehCaixa)) || campo
}

/** De um campo de senha, nada. */
export function conteudoDe(campo: Campo): string {
  if (ehCampoDeSenha(campo)) return ''
  return limpar(campo instanceof HTMLSelectElement ? campo.selectedOptions[0]?.text : escritoEm(campo))
}

/** Sem deixar meio emoji no fim. */
export const comecoDe = (texto: string, teto: number): string =>
  texto.slice(0, teto).replace(/[\uD800-\uDBFF]$/, '')

/** Há página que escuta o clique em um texto qualquer: aí só a seta do mouse diz. */
export function clicavelEm(elemento: Element): Element | undefined {
  const declarado = elemento.closest(CLICAVEIS)
  if (declarado) return declarado
  let clicavel: Element | undefined
  for (let nivel: Element | null = elemento; nivel && getComputedStyle(nivel).cursor === 'pointer'; )
    [clicavel, nivel] = [nivel, nivel.parentElement]
  return clicavel
}

/** Curto o bastante para guardar; textos diferentes dão resumos diferentes. */
export function resumo(texto: string): string {
  let soma = 0
  for (const letra of texto) soma = (Math.imul(soma, 31) + (letra.codePointAt(0) ?? 0)) | 0
  return (soma >>> 0).toString(36)
}

/** A etiqueta e as classes que não parecem geradas. */
export const assinaturaDe = (elemento: Element, classes = Number.POSITIVE_INFINITY): string =>
  [elemento.localName, ...classesDe(elemento).slice(0, classes)].map(CSS.escape).join('.')

export const classesDe = (elemento: Element): string[] => [...elemento.classList].filter(classeUtil)

const classeUtil = (classe: string): boolean =>
  !Object.values(CLASSE_DO_DESTAQUE).includes(classe) &&
  classe.length <= TETO_DA_CLASSE &&
  !/\d{3}/.test(classe)
