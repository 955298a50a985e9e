/** Uma automação só anda em uma janela: o que abriria outra abre nela mesma. */
export function ficarNestaJanela(clicado: Element): void {
  const formulario =
    clicado instanceof HTMLButtonElement || clicado instanceof HTMLInputElement ? clicado.form : null
  for (const quem of [clicado.closest<HTMLAnchorElement>('a[href], area[href]'), formulario]) {
    const destino = quem?.target || document.querySelector('base')?.target
    if (quem && destino && !/^_(self|top|parent)$/i.test(destino) && !temQuadro(destino))
      quem.target = '_self'
  }
}

const temQuadro = (nome: string): boolean =>
  document.querySelector(`iframe[name="${CSS.escape(nome)}"], frame[name="${CSS.escape(nome)}"]`) !== null
