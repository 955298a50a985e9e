import type { AlvoDoPasso } from '#shared/receitas'
import { todos } from './pagina'

type Quadro = HTMLIFrameElement | HTMLFrameElement

export const ehQuadro = (elemento: Element): elemento is Quadro =>
  elemento instanceof HTMLIFrameElement || elemento instanceof HTMLFrameElement

/** O de um quadro de outro site não se deixa ver, e o de um que ainda vem é um em branco: fica o que ele pediu. */
export function enderecoDe(quadro: Quadro): string {
  const aberto = quadro.contentDocument?.URL ?? ''
  return /^https?:/.test(aberto) ? aberto : quadro.src
}

const siteDe = (quadro: Quadro): string | undefined => URL.parse(enderecoDe(quadro))?.host

export const descreverQuadro = (quadro: Quadro): AlvoDoPasso => ({
  coisa: '(quadro)',
  titulos: [siteDe(quadro) ?? '', quadro.name],
})

/** O que hoje está no quadro do mesmo site e, se há vários, do mesmo nome. */
export function enderecoNoQuadro({ titulos = [] }: AlvoDoPasso): string | undefined {
  const [site, nome] = titulos
  const doSite = todos('iframe, frame')
    .filter(ehQuadro)
    .filter((quadro) => siteDe(quadro) === site)
  const [quadro, outro] = doSite.length > 1 ? doSite.filter(({ name }) => name === nome) : doSite
  return quadro && !outro ? enderecoDe(quadro) : undefined
}
