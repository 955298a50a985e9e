import { falaDeSenha, type ModoDaGravacao } from '#shared/receitas'

type DeFormulario = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement
/** Também uma caixa qualquer em que a página deixa escrever, como a de muito site de mensagens. */
export type Campo = DeFormulario | (HTMLElement & { value?: undefined })

const DE_ESCREVER = '[contenteditable]:not([contenteditable="false"])'
/** Nos outros, como uma data, cada tecla depende da língua do navegador. */
export const DE_TEXTO = `textarea, input:not([type]), input:is([type=text], [type=search], [type=tel], [type=url], [type=email]), ${DE_ESCREVER}`
const CLICAVEIS = `a, button, input, select, textarea, summary, [role="button"], [role="switch"], [role="checkbox"], [onclick], ${DE_ESCREVER}`
const DE_MARCAR = '[type="checkbox"], [type="radio"]'
/** O que abriu uma parte da página é o título dela. */
export const TITULOS =
  'h1, h2, h3, h4, h5, h6, caption, legend, [role="heading"], details[open] > summary, [aria-expanded="true"]'
export const CABECALHO = '[role="banner"], header:not(main *, article *, section *, li *)'

export const CLASSE_DO_DESTAQUE: Record<ModoDaGravacao, string> = {
  clique: 'talvim-clique',
  leitura: 'talvim-leitura',
}

const SEM_DIGITACAO = ['checkbox', 'radio', 'button', 'submit', 'reset', 'image', 'file']
const PISTAS_DE_SENHA = ['name', 'id', 'autocomplete', 'aria-label', 'placeholder']

/** O olho de "mostrar a senha" troca o tipo do campo, e ela continua sendo uma senha. */
export const jaForamDeSenha = new WeakSet<Node>()

export const limpar = (texto: string | null | undefined): string => (texto ?? '').replace(/\s+/g, ' ').trim()

/** O que se vê dentro dele: um componente mostra o que há na sombra dele, com o que é dele nos lugares que ela diz. */
export function filhosDe(elemento: Element): Iterable<Node> {
  if (elemento instanceof HTMLDetailsElement && !elemento.open)
    return elemento.querySelectorAll(':scope > summary')
  const postos = elemento instanceof HTMLSlotElement ? elemento.assignedNodes() : []
  return postos.length > 0 ? postos : (elemento.shadowRoot ?? elemento).childNodes
}

export function paiDe(no: Node): Element | null {
  const lugar = no instanceof Element || no instanceof Text ? no.assignedSlot : null
  const { parentNode } = no
  return lugar ?? (parentNode instanceof ShadowRoot ? parentNode.host : no.parentElement)
}

/** O próprio, e tudo em volta dele, até o corpo da página. */
export function emVolta(elemento: Element, ate?: Element): Element[] {
  const niveis: Element[] = []
  for (
    let nivel: Element | null = elemento;
    nivel && nivel !== document.documentElement;
    nivel = paiDe(nivel)
  )
    if (niveis.push(nivel) && nivel === ate) break
  return niveis
}

export const perto = (elemento: Element, seletor: string): Element | undefined =>
  emVolta(elemento).find((nivel) => nivel.matches(seletor))

/** Onde se digita ou se escolhe; uma caixa de marcar e um botão só se clicam. */
export function ehCampo(elemento: Element): elemento is Campo {
  if (elemento instanceof HTMLInputElement) return !SEM_DIGITACAO.includes(elemento.type)
  return elemento.matches(`textarea, select, ${DE_ESCREVER}`)
}

/** O que responde a um clique: pelo que o site declara ou, se ele só escuta, pela seta do mouse. */
export const ehClicavel = (elemento: Element, { cursor } = getComputedStyle(elemento)): boolean =>
  elemento.matches(CLICAVEIS) ||
  (elemento instanceof HTMLLabelElement && elemento.control?.matches(DE_MARCAR) === true) ||
  (cursor === 'pointer' && getComputedStyle(paiDe(elemento) ?? elemento).cursor !== 'pointer')

/** De uma caixa de marcar, o rótulo: muito site a esconde e desenha outra. */
export function clicavelEm(elemento: Element): Element | undefined {
  const clicavel = emVolta(elemento).find((nivel) => ehClicavel(nivel))
  const rotulo = clicavel?.matches(DE_MARCAR) && (clicavel as HTMLInputElement).labels?.[0]
  return rotulo || clicavel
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

/** De um campo de senha, nada. */
export function conteudoDe(campo: Campo): string {
  if (ehCampoDeSenha(campo)) return ''
  return limpar(campo instanceof HTMLSelectElement ? campo.selectedOptions[0]?.text : escritoEm(campo))
}

/** Sem deixar meio emoji no fim. */
export const comecoDe = (texto: string, teto: number): string =>
  texto.slice(0, teto).replace(/[\uD800-\uDBFF]$/, '')

/** Curto o bastante para guardar; textos diferentes dão resumos diferentes. */
export function resumo(texto: string): string {
  let soma = 0
  for (const letra of texto) soma = (Math.imul(soma, 31) + (letra.codePointAt(0) ?? 0)) | 0
  return (soma >>> 0).toString(36)
}
