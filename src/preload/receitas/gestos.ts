import { type Campo, DE_TEXTO, ehCampoDeSenha } from './elementos'

/** Uma senha, só se ela tem uma caixa para cada letra. */
export const seDigitaLetraALetra = (campo: Element, segredo: boolean): boolean =>
  campo.matches(segredo ? '[maxlength="1"]' : DE_TEXTO)

/** Com as teclas, que é o que um campo de sugestões ou uma máscara escuta. Uma senha só entra em campos de senha. */
export function digitar(campo: Campo, texto: string, segredo: boolean): void {
  campo.focus()
  document.execCommand('selectAll')
  if (!texto) document.execCommand('delete')
  for (const letra of texto) {
    if (segredo && !(document.activeElement && ehCampoDeSenha(document.activeElement)))
      throw new Error('o site saiu do campo antes do fim da senha')
    if (teclar('keydown', letra) && teclar('keypress', letra))
      document.execCommand('insertText', false, letra)
    teclar('keyup', letra)
  }
}

/** Marcado, ligado ou aberto: o que um clique inverte. Uma aba continua escolhida. */
export function estaLigado(elemento: Element): boolean | undefined {
  const campo = elemento.closest('label')?.control ?? elemento
  if (campo instanceof HTMLInputElement && campo.type === 'checkbox') return campo.checked
  const interruptor = campo.closest('[role="switch"], [role="checkbox"]')
  if (interruptor) return interruptor.ariaChecked === 'true'
  const queAbre = campo.closest('[aria-expanded]')
  return queAbre ? queAbre.ariaExpanded === 'true' : campo.closest('summary')?.closest('details')?.open
}

/** Quem aperta outra coisa sai do campo em que estava, a não ser que a página o segure nele, como em uma sugestão. */
export function apertar(elemento: Element): void {
  apontar('pointerdown', elemento)
  if (apontar('mousedown', elemento)) irPara(elemento)
  apontar('pointerup', elemento)
  apontar('mouseup', elemento)
  // Há sugestão que já vale, e some, ao ser apertada.
  if (!elemento.isConnected) return
  // Um ícone em SVG não tem `click`.
  if (elemento instanceof HTMLElement) elemento.click()
  else apontar('click', elemento)
}

function irPara(elemento: Element): void {
  const focavel = elemento.closest<HTMLElement>('a[href], button, input, select, textarea, [tabindex]')
  if (focavel) focavel.focus({ preventScroll: true })
  else if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

/** Na caixa em que se está: há página que passa sozinha para a seguinte. */
function teclar(tipo: string, letra: string): boolean {
  // Sem o Shift, uma quebra de linha enviaria o texto pela metade.
  const quebra = letra === '\n' && { key: 'Enter', keyCode: 13, shiftKey: true }
  const keyCode = (tipo === 'keypress' ? letra : letra.toUpperCase()).charCodeAt(0)
  const tecla = { key: letra, keyCode, ...quebra, bubbles: true, cancelable: true, composed: true }
  return document.activeElement?.dispatchEvent(new KeyboardEvent(tipo, tecla)) ?? true
}

function apontar(tipo: string, elemento: Element): boolean {
  const { x, y, width, height } = elemento.getBoundingClientRect()
  const ponto = { clientX: x + width / 2, clientY: y + height / 2 }
  const modos = { bubbles: true, cancelable: true, composed: true, view: window }
  const evento = tipo.startsWith('pointer')
    ? new PointerEvent(tipo, { ...modos, ...ponto, pointerId: 1, pointerType: 'mouse', isPrimary: true })
    : new MouseEvent(tipo, { ...modos, ...ponto, detail: 1 })
  return elemento.dispatchEvent(evento)
}
