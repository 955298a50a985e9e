import type { BarraDaGravacao, BotaoDaBarra } from '#shared/na-pagina'

/** Há site que refaz a página toda se acha nela algo que não é dele enquanto ainda a monta. */
const PACIENCIA_COM_A_MONTAGEM = 3_000
const DO_MOUSE = 'pointerover pointerdown mousedown pointerup mouseup click dblclick contextmenu'.split(' ')
const ESTILO = `
  :host { all: initial !important; position: fixed !important; inset: auto 8px 8px !important;
    width: fit-content !important; margin: 0 auto !important; cursor: default !important }
  :host([data-em-cima]) { inset: 8px 8px auto !important }
  section { display: flex; flex-wrap: wrap; align-items: center; gap: 4px 8px; max-width: 1000px; padding: 6px 10px;
    border: 2px solid #7c4dff; border-radius: 10px; background: #fff; color: #1d1a26; box-shadow: 0 4px 20px #0005;
    font: 13px/1.4 system-ui, sans-serif; user-select: none }
  p { flex: 1 1 300px; margin: 0 }
  strong { display: block }
  button { padding: 4px 10px; border: 1px solid #7c4dff; border-radius: 6px; background: #fff; color: #4a21c4; font: inherit }
  button:hover { background: #efe9ff }`

let barra: HTMLElement | undefined
let dentro: ShadowRoot
let montada = false

/** Antes de quem grava: o que se faz na barra não chega à página, nem vira um passo. */
export function ligarBarra(apertar: (botao: BotaoDaBarra) => void): void {
  const montou = () => {
    montada = true
    porNaFrente()
  }
  addEventListener('load', montou, { once: true })
  setTimeout(montou, PACIENCIA_COM_A_MONTAGEM)
  const ouvinte = (evento: Event) => {
    if (!(evento instanceof MouseEvent) || !evento.isTrusted) return
    if (!estaEm(barra, evento)) {
      // A página pode tê-la tirado, ou aberto algo por cima.
      if (evento.type === 'pointerover') porNaFrente()
      return
    }
    evento.preventDefault()
    evento.stopImmediatePropagation()
    const botao = [...dentro.querySelectorAll('button')].find((um) => estaEm(um, evento))
    // O segundo de um clique duplo cairia no botão que tomou o lugar deste.
    if (botao && evento.type === 'click' && evento.detail === 1) apertar(botao.value as BotaoDaBarra)
  }
  for (const tipo of DO_MOUSE) addEventListener(tipo, ouvinte, true)
}

/** Por cima da página, e fora do alcance dos estilos e dos scripts dela. */
export function mostrarBarra({ frase, recado, botoes, emCima }: BarraDaGravacao): void {
  if (!barra) {
    barra = Object.assign(document.createElement('div'), { popover: 'manual', role: 'status' })
    dentro = barra.attachShadow({ mode: 'closed' })
    const folha = new CSSStyleSheet()
    folha.replaceSync(ESTILO)
    dentro.adoptedStyleSheets = [folha]
  }
  barra.toggleAttribute('data-em-cima', emCima)
  const texto = desenhar('p', desenhar('strong', recado), frase)
  // Pelo teclado, os mesmos botões estão no Talvim.
  const desenhados = botoes.map(([value, rotulo]) =>
    Object.assign(desenhar('button', rotulo), { value, tabIndex: -1 }),
  )
  dentro.replaceChildren(desenhar('section', texto, ...desenhados))
  porNaFrente()
}

function desenhar(tag: string, ...conteudo: (Node | string)[]): HTMLElement {
  const elemento = document.createElement(tag)
  elemento.append(...conteudo)
  return elemento
}

function porNaFrente(): void {
  if (!barra || !montada) return
  if (!barra.isConnected) document.documentElement.append(barra)
  if (barra.matches(':popover-open')) barra.hidePopover()
  barra.showPopover()
}

/** Pelo lugar: com uma janela do site aberta, o clique na barra vai para ela. */
function estaEm(elemento: Element | undefined, { clientX: x, clientY: y }: MouseEvent): boolean {
  const { left = 0, right = 0, top = 0, bottom = 0 } = elemento?.getBoundingClientRect() ?? {}
  return x > left && x < right && y > top && y < bottom
}
