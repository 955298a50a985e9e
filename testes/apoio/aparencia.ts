import type { Page } from 'playwright-core'
import { falhasDeAcessibilidade } from './acessibilidade'

/** Roda na página: as caixas cujo conteúdo passa da largura delas. Só um campo, ou o que tem reticências e dica, pode. */
export const SOBRAS_PARA_O_LADO = `[...document.querySelectorAll(':not(input, .so-para-leitores)')]
  .filter((caixa) => caixa.scrollWidth > caixa.clientWidth && getComputedStyle(caixa).overflowX !== 'visible')
  .filter((caixa) => !caixa.title || getComputedStyle(caixa).textOverflow !== 'ellipsis')
  .map((caixa) => caixa.className)`

/** Roda na página: os textos que quase não cabem na largura que lhes sobrou, e saem em uma coluna de letras. */
const TEXTOS_ESPREMIDOS = `(() => {
  const textos = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  const espremidos = []
  while (textos.nextNode()) {
    const { data, parentElement } = textos.currentNode
    if (parentElement.closest('.so-para-leitores')) continue
    const trecho = document.createRange()
    trecho.selectNodeContents(textos.currentNode)
    const linhas = new Set([...trecho.getClientRects()].map(({ top }) => Math.round(top))).size
    if (linhas > 3 && data.trim().length / linhas < 7) espremidos.push(data.trim().slice(0, 40))
  }
  return espremidos
})()`

/** Passa a página pelos três temas, estreita e larga; ela termina larga e no tema padrão. */
export async function emCadaAparencia(pagina: Page, olhar: (qual: string) => Promise<void>): Promise<void> {
  // No meio de uma transição as cores ainda são do tema anterior.
  await pagina.emulateMedia({ reducedMotion: 'reduce' })
  for (const width of [360, 1200]) {
    await pagina.setViewportSize({ width, height: 800 })
    for (const tema of ['dia', 'noite', 'violeta']) {
      await pagina.evaluate(`document.documentElement.dataset.tema = '${tema}'`)
      await olhar(`${tema} a ${width} px`)
    }
  }
}

/** O que o axe reprova e o que não cabe na janela, em qualquer das aparências. */
export async function defeitosDaTela(pagina: Page): Promise<string[]> {
  const defeitos: string[] = []
  await emCadaAparencia(pagina, async (qual) => {
    const sobras = await pagina.evaluate<string[]>(SOBRAS_PARA_O_LADO)
    const espremidos = await pagina.evaluate<string[]>(TEXTOS_ESPREMIDOS)
    const achados = [
      ...(await falhasDeAcessibilidade(pagina)),
      ...sobras.map((caixa) => `sobra: ${caixa}`),
      ...espremidos.map((texto) => `espremido: ${texto}`),
    ]
    if (await pagina.evaluate('document.documentElement.scrollHeight > innerHeight'))
      achados.push('a janela inteira rola')
    defeitos.push(...achados.map((achado) => `${qual}: ${achado}`))
  })
  return defeitos
}
