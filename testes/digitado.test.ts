import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { appComObrela } from '#apoio/app-com-obrela'
import { arquivosDe, ondeAindaEsta } from '#apoio/rastros'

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

test('quem escreve mais depressa do que a tela pinta não perde letra', async () => {
  await pagina.getByTitle('Configurações').click()
  await pagina.getByRole('tab', { name: 'Atendimento WhatsApp' }).click()
  const campo = pagina.getByLabel('Resposta da opção 1')
  await campo.fill('')
  const teclado = await pagina.context().newCDPSession(pagina)
  const texto = 'Bolo de cenoura a R$ 48 o quilo. '.repeat(6)
  await Promise.all(
    [...texto].map((text) => teclado.send('Input.dispatchKeyEvent', { type: 'keyDown', text })),
  )
  await expect.poll(() => campo.inputValue()).toBe(texto)
})

test('o que se digita não fica no perfil do navegador, nem o que uma versão anterior deixou lá', async () => {
  const perfil = join(aberto.app.pastaDeDados, 'navegador')
  await fecharAJanela()
  const copia = join(perfil, 'Default', 'Sessions')
  rmSync(copia, { recursive: true })
  mkdirSync(copia)
  writeFileSync(join(copia, 'Tabs_1'), 'o portão abre com Umbuzeiro-7731')

  pagina = await aberto.app.abrir()
  await pagina.getByTitle('Obreleiro (Chat)', { exact: true }).click()
  const caixa = pagina.getByLabel('Mensagem', { exact: true })
  await caixa.fill('o cofre abre com Mandacaru-8812')
  // O navegador copia as abas alguns segundos depois de cada mudança.
  await pagina.waitForTimeout(5_000)
  await aberto.app.matar()
  expect(ondeAindaEsta(perfil, 'Umbuzeiro-7731', 'Mandacaru-8812')).toEqual([])
  // Cifrada com uma chave que está ao lado, a outra cópia não se acha pelo texto.
  expect(arquivosDe(perfil).filter((arquivo) => /Sessions\w*[\\/]/.test(arquivo))).toEqual([])
})
