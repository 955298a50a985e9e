import axe from 'axe-core'
import type { Page } from 'playwright-core'

/** O que o axe reprova na página como ela está agora: uma linha por regra e elemento. */
export async function falhasDeAcessibilidade(pagina: Page): Promise<string[]> {
  // A política da página não aceita um script posto nela; o que vem por `evaluate` passa.
  await pagina.evaluate(axe.source)
  const { violations } = await pagina.evaluate<axe.AxeResults>('axe.run({ resultTypes: ["violations"] })')
  return violations.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target.join(' ')}`))
}
