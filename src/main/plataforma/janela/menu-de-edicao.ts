/**
 * Holds the look of the editing menu and, below it, the script that runs it inside the page. The
 * script listens in the capture phase: the right click builds the items from the target, and
 * pressing the mouse on the menu is swallowed so that the field keeps its focus and selection.
 * Choosing an item closes the menu first and then acts on that field; pasting offers the page a
 * `paste` event and inserts the text only if nobody cancelled it. The position is clamped to the
 * window: a 180px menu opened at 950 in a width of 1000 lands at 820.
 */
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
 * O botão direito, no lugar do menu do navegador, do qual não se tiram a busca e o "Inspecionar".
 * O foco nunca sai do campo: sair dele gravaria o texto e desfaria a seleção.
 */
export const MENU_DE_EDICAO = `{
  const ID = 'menu-de-edicao'
  const folha = new CSSStyleSheet()
  folha.replaceSync(${JSON.stringify(FOLHA)})
  let menu, acoes

  const fechar = () => {
    menu?.remove()
    menu = undefined
  }
  const apontar = (item) => {
    for (const outro of menu.children) outro.classList.toggle('apontado', outro === item && acoes.has(item))
  }
  const escolher = (item) => {
    if (!acoes.has(item)) return
    fechar()
    acoes.get(item)()
  }
  const comando = (nome) => () => document.execCommand(nome)

  // Como no Ctrl+V, a página vê a colagem primeiro: ela pode querer a imagem.
  const colar = async (campo) => {
    const clipboardData = new DataTransfer()
    for (const item of await navigator.clipboard.read().catch(() => [])) {
      if (item.types.includes('text/plain'))
        clipboardData.setData('text/plain', await (await item.getType('text/plain')).text())
      if (item.types.includes('image/png'))
        clipboardData.items.add(new File([await item.getType('image/png')], 'image.png', { type: 'image/png' }))
    }
    const livre = campo.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    const texto = clipboardData.getData('text/plain')
    if (livre && texto) document.execCommand('insertText', false, texto)
  }

  const itensDe = (alvo) => {
    const campo = alvo.closest('textarea, input')
    const temSelecao = getSelection().toString() !== ''
    if (!campo?.matches(':read-write:not([type*=time], [type=date], [type=month], [type=week])'))
      return temSelecao ? { Copiar: comando('copy') } : undefined
    const podeLevar = temSelecao && campo.type !== 'password'
    return {
      Recortar: podeLevar && comando('cut'),
      Copiar: podeLevar && comando('copy'),
      Colar: () => colar(campo),
      'Selecionar tudo': campo.value && comando('selectAll'),
    }
  }

  const abrir = ({ target, clientX, clientY }, itens) => {
    if (!document.adoptedStyleSheets.includes(folha)) document.adoptedStyleSheets.push(folha)
    menu = Object.assign(document.createElement('div'), { id: ID, role: 'menu', ariaLabel: 'Edição', popover: 'manual' })
    acoes = new Map()
    for (const [textContent, acao] of Object.entries(itens)) {
      const item = menu.appendChild(document.createElement('div'))
      Object.assign(item, { textContent, role: 'menuitem', ariaDisabled: String(!acao) })
      if (acao) acoes.set(item, acao)
    }
    menu.onmousemove = ({ target }) => apontar(target)
    // Fora de um diálogo modal aberto, nada recebe cliques.
    ;(target.closest('dialog') ?? document.body).append(menu)
    menu.showPopover()
    menu.style.left = Math.max(0, Math.min(clientX, innerWidth - menu.offsetWidth)) + 'px'
    menu.style.top = Math.max(0, Math.min(clientY, innerHeight - menu.offsetHeight)) + 'px'
  }

  const engolir = (evento) => {
    evento.preventDefault()
    evento.stopImmediatePropagation()
  }

  addEventListener('contextmenu', (evento) => {
    evento.preventDefault()
    if (menu?.contains(evento.target)) return
    fechar()
    const itens = itensDe(evento.target)
    if (itens) abrir(evento, itens)
  }, true)

  addEventListener('mousedown', (evento) => (menu?.contains(evento.target) ? engolir(evento) : fechar()), true)

  addEventListener('click', (evento) => {
    if (!menu?.contains(evento.target)) return
    engolir(evento)
    escolher(evento.target)
  }, true)

  addEventListener('keydown', (evento) => {
    if (!menu?.isConnected) return
    if (!['ArrowDown', 'ArrowUp', 'Enter', 'Escape'].includes(evento.key)) return fechar()
    engolir(evento)
    const itens = [...acoes.keys()]
    const onde = itens.indexOf(menu.querySelector('.apontado'))
    if (evento.key === 'ArrowDown') apontar(itens[(onde + 1) % itens.length])
    else if (evento.key === 'ArrowUp') apontar(itens.at(Math.max(onde, 0) - 1))
    else if (evento.key === 'Enter' && itens[onde]) escolher(itens[onde])
    else fechar()
  }, true)

  for (const tipo of ['blur', 'resize', 'wheel']) addEventListener(tipo, fechar, { passive: true })
}`
