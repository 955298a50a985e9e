/** Para o `ref` do que aparece longe do gesto que o causou: em uma janela baixa, ele nasceria fora da vista. */
export function trazerAVista(elemento: HTMLElement | null): void {
  elemento?.scrollIntoView({ block: 'nearest' })
}
