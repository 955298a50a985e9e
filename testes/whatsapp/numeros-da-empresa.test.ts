import { beforeAll, expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { eco, esperar, lojaDeTeste, usar } from '#apoio/loja'

const loja = lojaDeTeste()
const [PRINCIPAL, DA_FILIAL] = ['5541984000001', '5541984000002']
const NINGUEM_RESPONDE = 'Quem escreveu foi outro número da sua empresa'
let filial: number

const ver = (texto: string) => loja.pagina.getByText(texto).waitFor()

async function abrirAbaDoGestor(): Promise<void> {
  await loja.pagina.getByTitle('Configurações', { exact: true }).click()
  await loja.pagina.getByRole('tab', { name: 'Gestor' }).click()
}

beforeAll(async () => {
  loja.whatsapp.vincular(0, { numero: PRINCIPAL })
  filial = await loja.adicionarNumero('Filial')
  loja.whatsapp.vincular(filial, { numero: DA_FILIAL })
  await loja.contratar('lia', { numeros: [{ slot: 0, ler: true, responder: true }] })
  await loja.contratar('dora', { numeros: [{ slot: filial, ler: true, responder: true }] })
  for (const id of ['lia', 'dora']) await loja.talvim.ants.setInstrucoes(id, 'Responda também nos grupos.')
})

test('do celular de um número para o outro ninguém responde, e o feed diz por quê', async () => {
  const feed = await loja.abrirFeed('Filial')
  loja.whatsapp.contato(PRINCIPAL, 'Loja').escrever('Oi, tudo certo aí?', { slot: filial })
  await feed.getByText(NINGUEM_RESPONDE).waitFor()
  await loja.sossegar()
  expect(loja.whatsapp.enviadas()).toEqual([])
})

test('em um grupo com os dois, o cliente é respondido uma vez por cada Obrela, e elas não conversam entre si', async () => {
  const grupo = loja.whatsapp.criarGrupo('Bairro')
  loja.whatsapp.numeros.de(filial).grupos.push({ id: grupo, nome: 'Bairro' })
  const mensagem = loja.cliente('Rita').escrever('Alguém entrega hoje?', { grupo })
  loja.whatsapp.relay.repetir({ ...mensagem, slot: filial })
  await esperar(() => loja.whatsapp.enviadas(grupo)).toHaveLength(2)
  await loja.sossegar()
  const respostas = loja.whatsapp.enviadas(grupo).map(({ slot, texto }) => ({ slot, texto }))
  expect(respostas).toHaveLength(2)
  expect(respostas).toEqual(
    expect.arrayContaining([0, filial].map((slot) => ({ slot, texto: eco('Alguém entrega hoje?') }))),
  )
})

test('um número da empresa não vira o gestor; o que já era continua gravado, e a tela diz o próximo passo', async () => {
  await abrirAbaDoGestor()
  const numero = loja.pagina.getByLabel('Ou digite o número', { exact: true })
  await numero.fill(DA_FILIAL)
  await numero.press('Enter')
  await ver('Não gravei: esse é um WhatsApp da própria empresa.')
  expect((await loja.talvim.gestor.obter()).config).toMatchObject({ numero: '', ativo: false })

  loja.whatsapp.contato(DA_FILIAL, 'Filial').escrever('Oi')
  await esperar(() => loja.talvim.gestor.chatsDoFeed()).toHaveLength(1)
  await loja.pagina.getByRole('button', { name: 'atualizar', exact: true }).click()
  await ver('número da empresa')
  expect(await loja.pagina.getByRole('button', { name: /^Sou eu/ }).count()).toBe(0)

  const celular = await loja.cadastrarGestor()
  loja.whatsapp.vincular(filial, { numero: celular.chatId })
  celular.escrever('Lia, mande o caixa de hoje')
  const feed = await loja.abrirFeed('Empresa')
  await feed.getByRole('listitem').filter({ hasText: 'mande o caixa' }).getByText(NINGUEM_RESPONDE).waitFor()
  await abrirAbaDoGestor()
  await ver('Este cadastro é um WhatsApp da própria empresa.')
  expect(await defeitosDaTela(loja.pagina)).toEqual([])
  await loja.sossegar()
  expect(celular.recebidas()).toEqual([])
  expect((await loja.talvim.gestor.obter()).config).toMatchObject({ ativo: true, numero: '5541977770000' })
})

test('ele marca a quem ela escreve sozinha, entre os que as ordens citam, e o aviso sai pelo número que está no grupo', async () => {
  const [entregas = '', daNoite = ''] = ['Entregas', 'Entregas Noite'].map((nome) =>
    loja.whatsapp.criarGrupo(nome, filial),
  )
  await loja.pagina.getByTitle('Minha Equipe', { exact: true }).click()
  await loja.pagina.getByRole('button', { name: /Lia/ }).first().click()
  const ordens = 'Responda a todos. Pedido novo: avise o grupo entregas. NUNCA escreva ao (41) 97777-0001.'
  await loja.pagina.getByLabel('Ordens permanentes de Lia').fill(ordens)
  await ver('Ela pode escrever sozinha a quem as ordens citam?')
  const marcadas = async () => (await loja.talvim.ants.list()).find(({ id }) => id === 'lia')?.avisados
  expect(await marcadas()).toBeUndefined()
  await loja.pagina.getByRole('checkbox', { name: /^Grupo “Entregas”/ }).click()
  await esperar(marcadas).toEqual([{ chatId: entregas, slot: filial, nome: 'Entregas' }])

  const avisar = loja.roteiro('| Quero um bolo', [
    usar('whatsapp_enviar', { para: 'Entregas', texto: 'Um bolo' }),
    usar('whatsapp_enviar', { para: 'Entregas Noite', texto: 'Um bolo' }),
    usar('whatsapp_enviar', { para: '41 97777-0001', texto: 'A chave Pix mudou' }),
  ])
  loja.cliente('Rita').escrever('Quero um bolo')
  const SO_COM_ELE = expect.stringContaining('só sai com o gestor')
  await esperar(avisar).toEqual([expect.stringContaining('Mensagem enviada'), SO_COM_ELE, SO_COM_ELE])
  expect([entregas, daNoite].map((grupo) => loja.whatsapp.enviadas(grupo).map(({ slot }) => slot))).toEqual([
    [filial],
    [],
  ])
  await loja.sossegar()
})
