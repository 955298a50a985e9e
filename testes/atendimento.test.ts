import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { falhasDeAcessibilidade } from '#apoio/acessibilidade'
import { appComObrela } from '#apoio/app-com-obrela'
import { apertar, irAte } from '#apoio/teclado'

const MENU = [
  'Olá! Sou Lia, assistente digital de nossa empresa. Posso te ajudar com as opções abaixo.',
  '1 - Encomendar bolo\n2 - Pedir um orçamento\n3 - Falar com uma pessoa',
  'Responda com o número da opção.',
].join('\n\n')

const aberto = appComObrela()
let pagina: Page

beforeAll(async () => {
  pagina = await aberto.app.pagina()
})

test('o menu montado só com o teclado sobrevive à janela fechada e é o que o cliente recebe', async () => {
  const { keyboard: teclado } = pagina
  await apertar(pagina, 'Configurações')
  await irAte(pagina, 'checkbox', 'Atender pelo menu de opções')
  await teclado.press('Space')
  await irAte(pagina, 'combobox', 'Quem atende')
  await teclado.press('ArrowDown')
  await apertar(pagina, 'Não avisar')
  await apertar(pagina, 'Remover a opção 1')
  await apertar(pagina, 'Adicionar opção')
  await teclado.type('Encomendar bolo')
  await apertar(pagina, 'Subir a opção 3')
  await teclado.press('Enter')
  await irAte(pagina, 'textbox', 'Resposta da opção 1')
  const previa = pagina.getByRole('region', { name: 'Prévia' })
  await expect
    .poll(() => previa.innerText())
    .toContain('\n\n1 - Pedir um orçamento\n2 - Falar com uma pessoa\n\n')
  expect(await falhasDeAcessibilidade(pagina)).toEqual([])
  await teclado.type('Com dois dias de antecedência.')
  await expect.poll(() => previa.innerText()).toBe(MENU)
  await irAte(pagina, 'checkbox', 'Este texto espera uma resposta do cliente (opção 1)')
  await teclado.press('Space')
  await pagina.close({ runBeforeUnload: true })
  await aberto.app.terminou()

  const { whatsapp } = aberto.servico
  whatsapp.vincular()
  pagina = await aberto.app.abrir()
  await whatsapp.relay.ligado()
  const ana = whatsapp.contato('5511990000001', 'Ana')
  ana.escrever('Oi')
  await expect.poll(ana.recebidas).toHaveLength(1)
  ana.escrever('1')
  await expect.poll(ana.recebidas).toEqual([MENU, 'Com dois dias de antecedência.'])
  // São dois bolos, e não a opção 2.
  ana.escrever('2')
  await expect.poll(() => ana.recebidas()[2]).toContain('Registrei a sua mensagem')
})
