import { expect, test } from 'vitest'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { abrirStore, store } from '#main/store/store'
import { canaisDosNumeros } from './numeros'

const conta = contaComWhatsApp()
const adicionar = canaisDosNumeros['whatsapp:numeroAdicionar']
const remover = canaisDosNumeros['whatsapp:numeroRemover']
const rotulos = () => store.numerosDeWhatsApp().map(({ rotulo }) => rotulo)

test('cabem oito números, cada um com o seu status, e só os extras mudam de nome', async () => {
  for (const rotulo of ['Loja', '', 'C', 'D', 'E', 'F', 'G']) await adicionar(rotulo)
  expect(await adicionar('Nono')).toEqual({ ok: false, erro: 'Você já tem 8 números.' })
  const renomear = canaisDosNumeros['whatsapp:numeroRenomear']
  expect([renomear(1, 'Matriz'), renomear(0, 'Outro'), renomear(1.5, 'Outro')]).toEqual([true, false, false])
  expect(rotulos().slice(0, 3)).toEqual(['Empresa', 'Matriz', 'Número 3'])
  expect(conta.naTela('talvim:antsChanged')).toHaveLength(8)

  conta.servico.whatsapp.vincular(2)
  const status = await canaisDosNumeros['whatsapp:statusDosNumeros']()
  expect(status.filter((um) => um.status === 'WORKING')).toEqual([{ slot: 2, status: 'WORKING' }])
  expect(status).toHaveLength(8)
})

test('remover pergunta antes, desconecta e leva os passes daquele número', async () => {
  const { whatsapp } = conta.servico
  await adicionar('Loja')
  whatsapp.vincular(1)
  store.passarParaHumano('5541999990000@c.us', { por: 'gestor', slot: 1 })
  for (const slot of [0, -1, 1.5, 8]) expect(await remover(slot)).toBe(false)
  expect(conta.pergunta).not.toHaveBeenCalled()

  conta.pergunta.mockResolvedValueOnce(1)
  expect([await remover(1), whatsapp.status(1)]).toEqual([false, 'WORKING'])
  expect(conta.pergunta.mock.lastCall?.[0]).toMatchObject({
    botoes: ['Remover "Loja"', 'Cancelar'],
    padrao: 1,
  })

  expect(await remover(1)).toBe(true)
  expect(whatsapp.status(1)).not.toBe('WORKING')
  expect(conta.naTela('talvim:passes')).toEqual([{ sabemos: true, passes: [] }])
  expect(conta.naTela('talvim:notification')).toEqual([])
})

test('o removido que continuou vinculado é desconectado antes de outro ocupar o lugar, mesmo depois de reabrir', async () => {
  const { whatsapp } = conta.servico
  await adicionar('Loja')
  whatsapp.vincular(1)
  whatsapp.falhar('logout', { vezes: 2 })
  expect(await remover(1)).toBe(true)
  expect(conta.naTela('talvim:notification')).toMatchObject([{ title: 'O número "Loja" continua vinculado' }])

  abrirStore()
  const from = { kind: 'sistema', id: '5541999990000@c.us', name: 'Rita' } as const
  store.appendMessage({
    id: 'm',
    channelId: 'whatsapp:1',
    from,
    text: 'Oi',
    createdAt: new Date().toISOString(),
  })
  expect(await adicionar('Filial')).toEqual({
    ok: false,
    erro: expect.stringContaining('continua vinculado'),
  })
  expect(rotulos()).toEqual(['WhatsApp'])

  expect(await adicionar('Filial')).toMatchObject({ ok: true, numero: { slot: 1 } })
  expect(whatsapp.status(1)).not.toBe('WORKING')
  expect(store.listMessages('whatsapp:1')).toEqual([])
})
