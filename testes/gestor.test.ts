import { join } from 'node:path'
import { expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { Autenticador } from '#apoio/autenticador'
import { eco, ecoAoGestor, esperar, lojaDeTeste } from '#apoio/loja'
import { lerQr } from '#apoio/qr'
import { arquivosDe, lerSeAindaExiste } from '#apoio/rastros'

const loja = lojaDeTeste()
const MEU_CHAT = '201234567890123@lid'
const IMPOSTOR = '201234567890999@lid'
const CLIENTE = '5541988887777@c.us'

const campo = (nome: string) => loja.pagina.getByLabel(nome, { exact: true })
const botao = (nome: string) => loja.pagina.getByRole('button', { name: nome, exact: true })
const aba = (nome: string) => loja.pagina.getByRole('tab', { name: nome })
const ver = (texto: string) => loja.pagina.getByText(texto).waitFor()
const cadastro = async () => (await loja.talvim.gestor.obter()).config

async function abrirAba(): Promise<void> {
  await loja.pagina.getByTitle('Configurações', { exact: true }).click()
  await aba('Gestor').click()
}

/** O campo do código abre com o foco. */
async function digitarCodigo(codigo: string): Promise<void> {
  await loja.pagina.keyboard.press('ControlOrMeta+A')
  await loja.pagina.keyboard.type(codigo)
  await loja.pagina.keyboard.press('Enter')
}

test('"Sou eu" grava a conversa dele sem perder o que acabou de ser digitado', async () => {
  loja.whatsapp.vincular()
  await loja.contratar('lia')
  await abrirAba()
  await ver('Ninguém escreveu no WhatsApp da empresa há pouco.')
  expect(await aba('Gestor').innerText()).toContain('!')
  loja.whatsapp.contato(MEU_CHAT, 'Olmiro').escrever('bom dia')
  loja.whatsapp.contato(IMPOSTOR, 'Olmiro').escrever('oi')
  const linhas = loja.pagina.getByRole('list', { name: 'Quem escreveu no WhatsApp' }).getByRole('listitem')
  await esperar(() => linhas.count()).toBe(2)
  // Com o mouse em um "Sou eu", quem escreve agora não pode tomar o lugar dele.
  const antes = await linhas.locator('q').allInnerTexts()
  await linhas.first().hover()
  loja.whatsapp.contato(CLIENTE, 'Rita').escrever('tem pão?')
  await esperar(() => linhas.locator('q').allInnerTexts()).toEqual([...antes, 'tem pão?'])
  await botao('atualizar').click()
  await esperar(() => linhas.first().innerText()).toContain('tem pão?')

  const chave = loja.pagina.getByRole('checkbox', { name: 'As Obrelas me reconhecem' })
  await campo('Como elas te chamam').fill('Olmiro')
  await campo('Ou digite o número').fill('9999-8888')
  await campo('Ou digite o número').press('Enter')
  await ver('O número não foi gravado.')
  await esperar(() => campo('Ou digite o número').inputValue()).toBe('9999-8888')
  await campo('Ou digite o número').fill('41 9999-888')
  expect(await chave.isDisabled()).toBe(true)
  await campo('Ou digite o número').fill('41 9999-8888')
  expect(await chave.isDisabled()).toBe(false)
  // O nome se salva sozinho; o número pela metade, nunca.
  await esperar(cadastro).toMatchObject({ nome: 'Olmiro', numero: '' })

  // Como quem experimentou o próprio menu e pediu uma pessoa.
  await loja.talvim.whatsapp.assumirConversa(MEU_CHAT, 0)
  await campo('Ou digite o número').fill('41 99999-8888')
  // Só a mensagem diz qual dos dois é ele.
  const minhaLinha = loja.pagina.getByRole('listitem').filter({ hasText: 'bom dia' })
  await minhaLinha.getByRole('button', { name: 'Sou eu: Olmiro, sem telefone visível' }).click()
  await minhaLinha.getByText('é você ✓').waitFor()
  expect(await defeitosDaTela(loja.pagina)).toEqual([])
  expect(await cadastro()).toMatchObject({
    ativo: true,
    nome: 'Olmiro',
    numero: '5541999998888',
    chatId: MEU_CHAT,
  })
  expect(await campo('Ou digite o número').inputValue()).toBe('5541999998888')
  expect(await aba('Gestor').innerText()).toBe('Gestor')

  // Desligado, nada na tela diz que ele é reconhecido, e o mesmo clique o liga.
  await ver('Reconheço você pela sua conversa')
  await chave.click()
  await ver('as Obrelas ainda não te reconhecem por ele')
  expect(await minhaLinha.getByText('é você ✓').count()).toBe(0)
  await minhaLinha.getByRole('button', { name: /^Sou eu/ }).click()
  await minhaLinha.getByText('é você ✓').waitFor()
  const eu = loja.whatsapp.contato(MEU_CHAT, 'Olmiro')
  eu.escrever('Lia, tudo certo?')
  await esperar(eu.recebidas).toContain(ecoAoGestor('Lia, tudo certo?'))

  await campo('Ou cole o identificador').fill('eu mesmo')
  await campo('Ou cole o identificador').press('Enter')
  await ver('Esse identificador não foi gravado.')
  await campo('Como elas te chamam').fill('Seu Olmiro')
  await aba('Atendimento WhatsApp').click()
  await esperar(cadastro).toMatchObject({ nome: 'Seu Olmiro', chatId: MEU_CHAT })
})

test('ligado pelo QR da tela, o autenticador guarda a troca do número até um código de recuperação o desligar', async () => {
  await abrirAba()
  // O mesmo clique tira o foco do campo, e a gravação que isso começa não pode engoli-lo.
  await campo('Como elas te chamam').fill('Olmiro')
  await botao('Ligar aprovação pelo autenticador').click()
  const qr = loja.pagina.getByRole('img', { name: 'QR Code da chave' })
  const uri = await campo('Link').inputValue()
  await esperar(() => lerQr(qr)).toBe(uri)
  const celular = new Autenticador(uri, () => loja.agora())
  await campo('2. O código que ele mostra agora').focus()
  await digitarCodigo(celular.errado())
  await ver('Esse código não confere.')
  expect(await defeitosDaTela(loja.pagina)).toEqual([])

  const primeiro = await celular.codigo()
  await digitarCodigo(primeiro)
  const recuperacao = (await campo('Códigos').inputValue()).split('\n')
  expect(recuperacao).toHaveLength(8)
  await botao('Copiar os códigos').press('Enter')
  await botao('copiado ✓').waitFor()
  expect(await loja.pagina.evaluate('navigator.clipboard.readText()')).toBe(recuperacao.join('\n'))
  await botao('Já guardei, fechar').press('Enter')
  await ver('8 códigos de recuperação')

  // O clique errado, que ainda espera pelo código, não vai junto com o número certo.
  await loja.pagina.getByRole('listitem').filter({ hasText: 'Rita' }).getByText('Sou eu').click()
  await ver('Esta troca pede o código do autenticador.')
  await campo('Ou digite o número').fill('41 3333-4444')
  await campo('Ou digite o número').press('Enter')
  await ver('41 3333-4444')
  await campo('Código do autenticador').focus()
  await digitarCodigo(primeiro)
  await ver('Código não confere. Cada um vale uma vez')
  expect(await cadastro()).toMatchObject({ numero: '5541999998888' })
  expect(await defeitosDaTela(loja.pagina)).toEqual([])
  await digitarCodigo(await celular.codigo())
  await esperar(() => campo('Ou digite o número').inputValue()).toBe('554133334444')
  await ver('Agora reconheço você só pelo número que digitou.')

  await campo('Ou digite o número').fill('')
  await loja.pagina.getByTitle('Sobre', { exact: true }).click()
  await ver('faltou o código do autenticador')
  expect(await cadastro()).toMatchObject({ numero: '554133334444' })

  await abrirAba()
  await loja.passarCincoMinutos()
  await botao('Ver a minha chave').press('Enter')
  await digitarCodigo(await celular.codigo())
  expect(await campo('Link').inputValue()).toBe(uri)
  await botao('Já guardei, fechar').press('Enter')
  await botao('Gerar novos códigos de recuperação').press('Enter')
  await digitarCodigo(await celular.codigo())
  const [novo = ''] = (await campo('Códigos').inputValue()).split('\n')
  await botao('Já guardei, fechar').press('Enter')

  await botao('Desligar aprovação pelo autenticador').press('Enter')
  await digitarCodigo(recuperacao[0] ?? '')
  await ver('Não confere — a aprovação continua ligada.')
  await digitarCodigo(novo.toLowerCase())
  await ver('Foi usado um código de recuperação.')
  await botao('Ligar aprovação pelo autenticador').waitFor()

  const arquivos = arquivosDe(join(loja.app.pastaDeDados, 'clientes'))
  const tudo = [loja.app.saida(), ...arquivos.map(lerSeAindaExiste)].join()
  for (const secreto of [new URL(uri).searchParams.get('secret'), novo, ...recuperacao])
    expect(tudo).not.toContain(secreto)
})

test('o cliente em que ele clicou por engano volta a ser cliente com o número certo, ou com um clique', async () => {
  await abrirAba()
  const [ze, eu] = [
    loja.whatsapp.contato('5541988112233@c.us', 'Zé Pedreiro'),
    loja.whatsapp.contato('5541987654321@c.us', 'Antônio'),
  ]
  ze.escrever('bom dia quanto ta o saco de cimento')
  const linha = loja.pagina.getByRole('listitem').filter({ hasText: 'Zé Pedreiro' })
  const souEu = linha.getByRole('button', { name: /^Sou eu/ })
  await souEu.click()
  await linha.getByText('é você ✓').waitFor()
  expect(await defeitosDaTela(loja.pagina)).toEqual([])

  await campo('Ou digite o número').fill('41 98765-4321')
  await campo('Ou digite o número').press('Enter')
  await souEu.waitFor()
  for (const quem of [ze, eu]) quem.escrever('Lia, quanto vendemos?')
  await esperar(ze.recebidas).toContainEqual(eco('Lia, quanto vendemos?'))
  await esperar(eu.recebidas).toContain(ecoAoGestor('Lia, quanto vendemos?'))

  await souEu.click()
  await linha.getByRole('button', { name: /^Não sou eu/ }).click()
  await souEu.waitFor()
  expect(await cadastro()).toMatchObject({ ativo: false, numero: '', chatId: '' })
})
