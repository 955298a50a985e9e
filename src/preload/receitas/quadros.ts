import type { AlvoDoPasso } from '#shared/receitas'
import { idUtil } from './caminhos'
import { nomeInterno } from './campos'
import { todos } from './elementos'

type Quadro = HTMLIFrameElement | HTMLFrameElement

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
    id: idUtil(quadro),
    desenho: nomeInterno(quadro) || undefined,
    vez: { numero: quadros.indexOf(quadro) + 1, de: quadros.length },
  }
}

/** O que o site põe hoje no mesmo quadro: pelo nome dele ou, se há tantos quantos havia, pelo lugar. */
export function enderecoNoQuadro({ id, desenho, vez }: AlvoDoPasso): string | undefined {
  const quadros = quadrosAVista()
  const doNome = quadros.filter(
    (quadro) => (id && quadro.id === id) || (desenho && nomeInterno(quadro) === desenho),
  )
  const [quadro, outro] = doNome.length > 0 || quadros.length !== vez?.de ? doNome : [quadros[vez.numero - 1]]
  return quadro && !outro ? enderecoDe(quadro) : undefined
}

const quadrosAVista = (): Quadro[] =>
  todos('iframe, frame')
    .filter(ehQuadro)
    .filter((quadro) => quadro.checkVisibility({ visibilityProperty: true }))
