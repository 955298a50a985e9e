import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { falhasDeAcessibilidade } from '#apoio/acessibilidade'
import { appComObrela } from '#apoio/app-com-obrela'

const aberto = appComObrela()
let pagina: Page

beforeAll(async () => {
  pagina = await aberto.app.pagina()
})

/** Anda com Tab até o controle que tem esse nome. */
async function irAte(papel: Parameters<Page['getByRole']>[0], nome: string): Promise<void> {
  const alvo = pagina.getByRole(papel, { name: nome }).first()
  await alvo.waitFor()
  for (let passos = 0; (await alvo.and(pagina.locator(':focus')).count()) === 0; passos++) {
    if (passos > 60) throw new Error(`O Tab não chega a "${nome}".`)
    await pagina.keyboard.press('Tab')
  }
}

async function apertar(nome: string): Promise<void> {
  await irAte('button', nome)
  await pagina.keyboard.press('Enter')
}

test('o menu montado só com o teclado sobrevive à janela fechada e é o que o cliente recebe', async () => {
  const { keyboard: teclado } = pagina
  await apertar('Configurações')
  await irAte('checkbox', 'Atender pelo menu de opções')
  await teclado.press('Space')
  await irAte('combobox', 'Quem atende')
  await teclado.press('ArrowDown')
  await apertar('Não avisar')
  await apertar('Remover a opção 1')
  await apertar('Adicionar opção')
  await teclado.type('Encomendar bolo')
  await apertar('Subir a opção 3')
  await teclado.press('Enter')
  await irAte('textbox', 'Resposta da opção 1')
  const previa = await pagina.getByRole('region', { name: 'Prévia' }).getByRole('listitem').allInnerTexts()
  expect(previa).toEqual(['1 - Pedir um orçamento', '2 - Falar com uma pessoa'])
  expect(await falhasDeAcessibilidade(pagina)).toEqual([])
  await teclado.type('Com dois dias de antecedência.')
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
  await expect
    .poll(ana.recebidas)
    .toEqual([
      [
        'Olá! Sou Lia, assistente digital da nossa empresa. Posso te ajudar com uma destas opções:',
        '1 - Encomendar bolo\n2 - Pedir um orçamento\n3 - Falar com uma pessoa',
        'Responda com o número da opção.',
      ].join('\n\n'),
      'Com dois dias de antecedência.',
    ])
}, 90_000)
