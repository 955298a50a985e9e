const SEGUNDOS_A_VISTA = 20
const ESTILO = `
  :host { all: initial; position: fixed; inset: 16px 16px auto; width: fit-content; max-width: 640px;
    margin: 0 auto; padding: 14px 18px; border: 2px solid #7c4dff; border-radius: 10px; background: #fff;
    color: #1d1a26; font: 15px/1.45 system-ui, sans-serif; box-shadow: 0 8px 30px #0005; pointer-events: none }`

let aVista: HTMLElement | undefined

/** Por cima da página, e fora do alcance dos estilos dela. */
export function mostrarRecado(texto: string): void {
  if (document.readyState === 'loading') {
    document.addEventListener('DOMContentLoaded', () => mostrarRecado(texto), { once: true })
    return
  }
  aVista?.remove()
  const recado = document.createElement('div')
  aVista = recado
  const dentro = recado.attachShadow({ mode: 'closed' })
  const folha = new CSSStyleSheet()
  folha.replaceSync(ESTILO)
  dentro.adoptedStyleSheets = [folha]
  dentro.append(texto)
  recado.popover = 'manual'
  recado.role = 'status'
  document.documentElement.append(recado)
  recado.showPopover()
  setTimeout(() => recado.remove(), SEGUNDOS_A_VISTA * 1000)
}
