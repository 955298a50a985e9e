import type { ScriptsDasPaginas } from '#shared/scripts-das-paginas'
import { encaixar } from './encaixe'
import { reduzirFotos } from './fotos'
import { textoPerdido } from './perdido'

export default { vestir, encaixar, textoPerdido, reduzirFotos } satisfies ScriptsDasPaginas['papel']

/** O que uma página não diz sobre o papel. Sem peso nenhum: o que ela disser vence, menos a margem. */
const COSTUMES = `
  :where(tr, figure, img, svg) { break-inside: avoid }
  :where(h1, h2, h3, h4, h5, h6) { break-after: avoid }
  /* Senão o total sairia no fim de cada folha, como se fosse o dela. */
  :where(tfoot) { display: table-row-group }`

/** Em branco, a impressão só conta que papel a página pediu. */
async function vestir(margem: string, emBranco: boolean): Promise<void> {
  const folha = new CSSStyleSheet()
  const branco = emBranco ? '* { visibility: hidden !important }' : ''
  folha.replaceSync(`@page { margin: ${margem} !important } ${COSTUMES} ${branco}`)
  document.adoptedStyleSheets = [folha]
  await Promise.all([...document.images].map(carregar))
}

/** Sem isto, a imagem que só carregaria ao rolar a página ainda não teria tamanho. */
async function carregar(imagem: HTMLImageElement): Promise<void> {
  imagem.loading = 'eager'
  if (imagem.complete) return
  await new Promise((resolver) => {
    for (const fim of ['load', 'error']) imagem.addEventListener(fim, resolver, { once: true })
  })
}
