// A janela principal, e as perguntas que se abrem sobre ela.

let emFoco: Element | null = null

export function esperarPrimeiroDesenho(): Promise<void> {
  return new Promise((pronta) => {
    const observador = new PerformanceObserver((lista) => {
      if (lista.getEntriesByName('first-contentful-paint').length) pronta()
    })
    observador.observe({ type: 'paint', buffered: true })
  })
}

/** Sem laço entre as duas páginas. */
export function abrirAoLado(endereco: string, largura: number, altura: number): void {
  const left = Math.trunc(screenX + (outerWidth - largura) / 2)
  const top = Math.trunc(screenY + (outerHeight - altura) / 3)
  open(endereco, '_blank', `popup,noopener,width=${largura},height=${altura},left=${left},top=${top}`)
}

/** Uma página inerte larga o foco: sem devolvê-lo, quem usa o teclado perderia o lugar a cada pergunta. */
export function prender(): void {
  emFoco = document.activeElement
  document.documentElement.inert = true
}

export function soltar(): void {
  document.documentElement.inert = false
  if (emFoco instanceof HTMLElement) emFoco.focus({ preventScroll: true })
  emFoco = null
}

export function esperarFoco(): Promise<void> {
  return new Promise((voltou) => addEventListener('focus', () => voltou(), { once: true }))
}
