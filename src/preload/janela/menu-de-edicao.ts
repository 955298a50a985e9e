/**
 * Draws an editing menu inside the page in place of the browser's own. A right click closes the
 * open menu, derives the items from the element under the pointer and shows them in a popover;
 * window listeners then steer it by mouse and keyboard and keep those events from the page. The
 * open element and its map of actions are shared by all these steps. `ligarMenuDeEdicao` has to
 * run first, because opening needs the style sheet it creates.
 */
type Acao = () => unknown
/** Um item sem ação aparece apagado. */
type Itens = Record<string, Acao | false>
type Campo = HTMLInputElement | HTMLTextAreaElement

const FOLHA = `
#menu-de-edicao {
  inset: auto; margin: 0; min-width: 170px; padding: 4px; border: 1px solid var(--borda, GrayText);
  border-radius: 8px; background: var(--elevada, Canvas); color: var(--texto, CanvasText);
  box-shadow: var(--sombra); font-size: 14px; line-height: 1.5; cursor: default; user-select: none;
}
#menu-de-edicao > * { padding: 5px 12px; border-radius: 5px; }
#menu-de-edicao > [aria-disabled="true"] { opacity: .5; }
#menu-de-edicao > .apontado { background: var(--acao, Highlight); color: var(--sobre-acao, HighlightText); }
`
/**
 * `type*=time` covers both time and datetime-local. These match `:read-write` but hold no free
 * text, so they get no editing items.
 */
const SEM_TEXTO = '[type*=time], [type=date], [type=month], [type=week]'

let folha: CSSStyleSheet
let menu: HTMLElement | undefined
/**
 * Holds only the enabled items: a dimmed one has no entry, which is why it can be neither pointed
 * at nor chosen.
 */
let acoes = new Map<Element, Acao>()

/**
 * O botão direito, no lugar do menu do navegador, do qual não se tiram a busca e o "Inspecionar".
 * O foco nunca sai do campo: sair dele gravaria o texto e desfaria a seleção.
 */
export function ligarMenuDeEdicao(): void {
  folha = new CSSStyleSheet()
  folha.replaceSync(FOLHA)
  addEventListener('contextmenu', aoPedirMenu, true)
  // Preventing the default of a press inside the menu keeps focus and selection in the field. A
  // press elsewhere closes the menu and still reaches the page.
  addEventListener('mousedown', (evento) => (estaNoMenu(evento) ? engolir(evento) : fechar()), true)
  addEventListener('click', aoClicar, true)
  addEventListener('keydown', aoTeclar, true)
  // `blur` does not bubble, so without capture this hears the window losing focus, not a field.
  for (const tipo of ['blur', 'resize', 'wheel']) addEventListener(tipo, fechar, { passive: true })
}

function aoPedirMenu(evento: MouseEvent): void {
  evento.preventDefault()
  if (estaNoMenu(evento)) return
  fechar()
  const alvo = evento.target as Element
  const itens = itensDe(alvo)
  if (itens) abrir(alvo, evento, itens)
}

function aoClicar(evento: MouseEvent): void {
  if (!estaNoMenu(evento)) return
  engolir(evento)
  escolher(evento.target as Element)
}

function aoTeclar(evento: KeyboardEvent): void {
  if (!menu?.isConnected) return
  // Any other key closes the menu and goes on to the page, so typing continues in the field.
  if (!['ArrowDown', 'ArrowUp', 'Enter', 'Escape'].includes(evento.key)) {
    fechar()
    return
  }
  engolir(evento)
  const itens = [...acoes.keys()]
  const onde = itens.findIndex((item) => item.matches('.apontado'))
  const apontado = itens[onde]
  // With nothing pointed at, `onde` is -1: down goes to index 0, and up to `at(-1)`, the last
  // item. Both wrap around: with three items, down from 2 gives 3 % 3 = 0.
  if (evento.key === 'ArrowDown') apontar(itens[(onde + 1) % itens.length])
  else if (evento.key === 'ArrowUp') apontar(itens.at(Math.max(onde, 0) - 1))
  else if (evento.key === 'Enter' && apontado) escolher(apontado)
  else fechar()
}

const estaNoMenu = ({ target }: Event): boolean => menu?.contains(target as Node) ?? false

function engolir(evento: Event): void {
  evento.preventDefault()
  evento.stopImmediatePropagation()
}

function itensDe(alvo: Element): Itens | undefined {
  const campo = alvo.closest<Campo>('textarea, input')
  const temSelecao = getSelection()?.toString() !== ''
  // Ordinary content, read-only fields and checkboxes end here: Copiar alone when there is a
  // selection, otherwise undefined and no menu.
  if (!campo?.matches(`:read-write:not(${SEM_TEXTO})`))
    return temSelecao ? { Copiar: comando('copy') } : undefined
  const podeLevar = temSelecao && campo.type !== 'password'
  return {
    Recortar: podeLevar && comando('cut'),
    Copiar: podeLevar && comando('copy'),
    Colar: () => colar(campo),
    'Selecionar tudo': campo.value !== '' && comando('selectAll'),
  }
}

const comando = (nome: string): Acao => {
  return () => document.execCommand(nome)
}

/** Como no Ctrl+V, a página vê a colagem primeiro: ela pode querer a imagem. */
async function colar(campo: Campo): Promise<void> {
  const clipboardData = new DataTransfer()
  // A refused or failed read counts as an empty clipboard, and the page still receives the paste
  // event.
  for (const item of await navigator.clipboard.read().catch(() => [])) {
    if (item.types.includes('text/plain'))
      clipboardData.setData('text/plain', await (await item.getType('text/plain')).text())
    if (item.types.includes('image/png'))
      clipboardData.items.add(new File([await item.getType('image/png')], 'image.png', { type: 'image/png' }))
  }
  const colagem = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  // False when a page handler cancelled the event, having taken the paste over. A synthetic paste
  // inserts nothing by itself, hence the `insertText` below.
  const livre = campo.dispatchEvent(colagem)
  const texto = clipboardData.getData('text/plain')
  if (livre && texto) document.execCommand('insertText', false, texto)
}

function abrir(alvo: Element, { clientX, clientY }: MouseEvent, itens: Itens): void {
  if (!document.adoptedStyleSheets.includes(folha)) document.adoptedStyleSheets.push(folha)
  const aberto = document.createElement('div')
  Object.assign(aberto, { id: 'menu-de-edicao', role: 'menu', ariaLabel: 'Edição', popover: 'manual' })
  menu = aberto
  acoes = new Map()
  for (const [textContent, acao] of Object.entries(itens)) {
    const item = aberto.appendChild(document.createElement('div'))
    Object.assign(item, { textContent, role: 'menuitem', ariaDisabled: String(!acao) })
    if (acao) acoes.set(item, acao)
  }
  aberto.onmousemove = ({ target }) => apontar(target as Element)
  // Fora de um diálogo modal aberto, nada recebe cliques.
  const lugar = alvo.closest('dialog') ?? document.body
  lugar.append(aberto)
  aberto.showPopover()
  // Measured only after `showPopover`, since a hidden popover has no width. In an 800 px window, a
  // 170 px menu asked for at 700 lands at min(700, 630) = 630.
  aberto.style.left = `${Math.max(0, Math.min(clientX, innerWidth - aberto.offsetWidth))}px`
  aberto.style.top = `${Math.max(0, Math.min(clientY, innerHeight - aberto.offsetHeight))}px`
}

function fechar(): void {
  menu?.remove()
  menu = undefined
}

function apontar(item: Element | undefined): void {
  for (const outro of menu?.children ?? [])
    outro.classList.toggle('apontado', outro === item && acoes.has(outro))
}

function escolher(item: Element): void {
  const acao = acoes.get(item)
  if (!acao) return
  // The action was already taken from the map, and the menu is gone before it runs.
  fechar()
  acao()
}
