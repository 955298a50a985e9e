import type { Page } from 'playwright-core'

const TETO_DE_PASSOS = 80

/** Anda com Tab até o controle que tem esse nome. */
export async function irAte(
  pagina: Page,
  papel: Parameters<Page['getByRole']>[0],
  nome: string,
): Promise<void> {
  const alvo = pagina.getByRole(papel, { name: nome }).first()
  await alvo.waitFor()
  for (let passos = 0; (await alvo.and(pagina.locator(':focus')).count()) === 0; passos++) {
    if (passos > TETO_DE_PASSOS) throw new Error(`O Tab não chega a "${nome}".`)
    await pagina.keyboard.press('Tab')
  }
}

export async function apertar(pagina: Page, nome: string): Promise<void> {
  await irAte(pagina, 'button', nome)
  await pagina.keyboard.press('Enter')
}
