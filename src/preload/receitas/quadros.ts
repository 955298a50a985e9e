import type { AlvoDoPasso } from '#shared/receitas'
import { todos } from './pagina'

type Quadro = HTMLIFrameElement | HTMLFrameElement

const QUADRO = '(quadro)'

export const ehQuadro = (elemento: Element): elemento is Quadro =>
  elemento instanceof HTMLIFrameElement || elemento instanceof HTMLFrameElement

/** O de um quadro de outro site não se deixa ver, e o de um que ainda vem é um em branco: fica o que ele pediu. */
export function enderecoDe(quadro: Quadro): string {
  const aberto = quadro.contentDocument?.URL ?? ''
  return /^https?:/.test(aberto) ? aberto : quadro.src
}

export function descreverQuadro(quadro: Quadro): AlvoDoPasso {
  const quadros = quadrosAVista()
  return {
    coisa: QUADRO,
    qual: { linha: [], vez: { numero: quadros.indexOf(quadro) + 1, de: quadros.length } },
  }
}

/** O que o site põe hoje no mesmo quadro, se há tantos quantos havia. */
export function enderecoNoQuadro({ qual }: AlvoDoPasso): string | undefined {
  const quadros = quadrosAVista()
  const quadro = quadros.length === qual?.vez?.de ? quadros[qual.vez.numero - 1] : undefined
  return quadro && enderecoDe(quadro)
}

const quadrosAVista = (): Quadro[] => todos('iframe, frame').filter(ehQuadro)
