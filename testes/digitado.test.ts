import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { appComObrela } from '#apoio/app-com-obrela'

const aberto = appComObrela()
let pagina: Page

beforeAll(async () => {
  pagina = await aberto.app.pagina()
  await abrirALinha()
})

async function abrirALinha(): Promise<void> {
  await pagina.getByTitle('Minha Equipe').click()
  await pagina.getByTitle('Abrir para configurar').click()
}

async function fecharAJanela(): Promise<void> {
  await pagina.close({ runBeforeUnload: true })
  await aberto.app.terminou()
}

const casos: [saida: string, campo: string, texto: string, sair: () => Promise<void>][] = [
  ['a janela fechada', 'Fim', '19:45', fecharAJanela],
  ['a janela fechada', 'Ordens permanentes de Lia', 'Nunca dê desconto.', fecharAJanela],
  ['o sistema que desliga', 'Como ela se chama na sua empresa', 'Lili', () => aberto.app.mandarSair()],
]
for (const [saida, campo, texto, sair] of casos) {
  test(`${saida} não leva o que ainda se digitava em "${campo}"`, async () => {
    await pagina.getByLabel(campo, { exact: true }).fill(texto)
    await sair()
    pagina = await aberto.app.abrir()
    await abrirALinha()
    expect(await pagina.getByLabel(campo, { exact: true }).inputValue()).toBe(texto)
  })
}
