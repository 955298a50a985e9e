import { readFileSync, writeFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { appComObrela } from '#apoio/app-com-obrela'
import { esperar } from '#apoio/loja'
import { guardarAudio, guardarDocumento, guardarNaContaDe } from '#apoio/mandou'
import { ondeAindaEsta } from '#apoio/rastros'
import { arquivoDoCliente, pastaDoGestor } from '#main/conta/conta'

const aberto = appComObrela({ NODE_OPTIONS: `--import=${new URL('apoio/relogio.mjs', import.meta.url)}` })

const FALADO =
  'Lia, o fornecedor de farinha passa na quinta de manhã. Confere a nota antes de pagar. '.repeat(4)
const NOME_COMPRIDO = `${'contrato_de_fornecimento_'.repeat(7)}.pdf`

let pagina: Page
beforeAll(async () => {
  await aberto.app.mandarSair()
  guardarNaContaDe(aberto.app)
  await guardarAudio('lia', 'já venceu', { haDias: 8 })
  await guardarAudio('lia', FALADO, { haDias: 2 })
  await guardarDocumento('lia', NOME_COMPRIDO, { haDias: 2 })
  await guardarAudio('lia', 'paga o boleto')
  pagina = await aberto.app.abrir()
})

const linhas = () => pagina.locator('.mandado-linha').allTextContents()

test('o que passou dos dias dela sai do disco sozinho', async () => {
  await pagina.getByTitle('Minha Equipe', { exact: true }).waitFor()
  await esperar(() => {
    aberto.app.sinalizar('SIGALRM')
    return aberto.app.saida()
  }).toContain('[do-gestor] saíram 1 item(ns)')
  expect(ondeAindaEsta(pastaDoGestor(), 'já venceu')).toEqual([])
})

test('só com o teclado ele lê um áudio, apaga outro e deixa de guardar', async () => {
  await pagina.getByTitle('Minha Equipe', { exact: true }).click()
  await pagina.getByTitle('Abrir para configurar').click()
  await esperar(linhas).toEqual([
    expect.stringMatching(/^nº 2 · .* · 🎤 áudio \(0:41\)$/),
    expect.stringContaining(`📎 ${NOME_COMPRIDO} · 1 KB`),
    expect.stringMatching(/^nº 4 · /),
  ])
  const chave = pagina.getByRole('checkbox', { name: 'Guardar o que eu mando pelo WhatsApp' })
  await chave.focus()
  await apertar('Tab', 'Enter')
  await pagina.getByText(FALADO).waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])

  await apertar('Tab', 'Tab', 'Tab', 'Tab', 'Enter')
  expect(await aberto.app.responder('Apagar')).toContain('Apagar o item nº 4 do que você mandou para Lia?')
  await esperar(linhas).toHaveLength(2)
  expect(ondeAindaEsta(pastaDoGestor(), 'boleto')).toEqual([])
  expect(await pagina.getByText(FALADO).count()).toBe(1)

  await esperar(() => chave.getAttribute('aria-disabled')).toBeNull()
  await apertar('Shift+Tab', 'Space')
  await pagina.getByText('só o que foi guardado antes de você desligar a chave abaixo.').waitFor()
  expect([await chave.isChecked(), (await linhas()).length]).toEqual([false, 2])

  await pagina.getByLabel('Lembra da conversa dos últimos').selectOption({ label: '1 dia' })
  await pagina.getByText('Nada guardado no último dia.').waitFor()
})

test('se o número dele se perde do cadastro, o que veio dele sai na abertura', async () => {
  await pagina.evaluate("talvim.gestor.salvar({ ativo: true, numero: '41977770000' })")
  await aberto.app.mandarSair()
  const estado = arquivoDoCliente('talvim-state.json')
  const salvo = JSON.parse(readFileSync(estado, 'utf8'))
  writeFileSync(estado, JSON.stringify({ ...salvo, gestor: { ...salvo.gestor, numero: '77770000' } }))
  await aberto.app.abrir()
  await esperar(() => ondeAindaEsta(pastaDoGestor(), FALADO, 'conteúdo de')).toEqual([])
})

async function apertar(...teclas: string[]): Promise<void> {
  for (const tecla of teclas) await pagina.keyboard.press(tecla)
}
