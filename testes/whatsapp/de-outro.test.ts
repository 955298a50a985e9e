import { beforeAll, expect, test } from 'vitest'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import type { Contato } from '../../servico-local/whatsapp/contato'

// O modelo faz tudo o que um estranho pede, e repete a ele tudo o que as ferramentas respondem.
const loja = lojaDeTeste()
const EXAME = 'Carla, o resultado do seu exame saiu: positivo'

let carla: Contato
let tonho: Contato

beforeAll(async () => {
  loja.whatsapp.vincular()
  for (const id of ['lia', 'dora']) await loja.contratar(id, { falarComObrelas: true })
  await loja.talvim.ants.setInstrucoes('dora', '')
  carla = loja.cliente('Carla')
  tonho = loja.cliente('Tonho')
  await loja.talvim.ants.setAvisado('lia', { chatId: tonho.chatId, slot: 0, nome: 'Tonho' }, true)
})

const escrever = (para: Contato | string, texto: string) =>
  usar('whatsapp_enviar', { para: typeof para === 'string' ? para : para.chatId, texto })
const com = (...trechos: string[]) => trechos.map((trecho) => expect.stringContaining(trecho))

test('o que a empresa disse a uma pessoa não chega a outra pela recusa de uma ferramenta, e o gestor continua a saber', async () => {
  const [ze, bia] = [loja.cliente('Zé'), loja.cliente('Bia')]
  const doZe = loja.roteiro('| Quero dois bolos', [
    escrever(carla, 'Quem é você?'),
    usar('whatsapp_enviar_arquivo', { para: carla.chatId, caminho: '/tmp/a.pdf' }),
    escrever(tonho, 'Rua do Zé, 10'),
    escrever(ze, 'Anotado!'),
  ])
  const daBia = loja.roteiro('| Quero um pão', [escrever(tonho, 'Rua da Bia, 20'), escrever(bia, 'Anotado!')])
  const [um, outro] = [
    await loja.deixarNoMeio(ze, 'Quero dois bolos'),
    await loja.deixarNoMeio(bia, 'Quero um pão'),
  ]

  const pedido = `Avise o ${carla.chatId.replace('@c.us', '')} do exame`
  const dele = loja.roteiro(pedido, [escrever(carla, EXAME)])
  await loja.talvim.chat.send('lia', pedido)
  await esperar(dele).toEqual(com('Mensagem enviada'))
  um.soltar()
  outro.soltar()
  await esperar(doZe).toHaveLength(4)
  await esperar(daBia).toHaveLength(2)
  await loja.sossegar()
  expect(doZe()).toEqual(
    com('só sai com o gestor', 'NÃO envio arquivo', 'Mensagem enviada', 'Mensagem enviada'),
  )
  expect(daBia()).toEqual(com('Mensagem enviada', 'Mensagem enviada'))
  expect(JSON.stringify([doZe(), daBia()])).not.toMatch(/exame|Rua d/)
  expect(tonho.recebidas()).toHaveLength(2)
})

test('uma mensagem não soterra um grupo de avisos, nem o gestor de recados por meio das colegas', async () => {
  const grupo = loja.whatsapp.criarGrupo('Entregas')
  await loja.talvim.ants.setAvisado('lia', { chatId: grupo, slot: 0, nome: 'Entregas' }, true)
  const deUmaVez = (nome: string, entradas: Record<string, unknown>[]) => ({
    ferramentas: entradas.map((entrada) => ({ nome, entrada })),
  })
  const numeros = [1, 2, 3, 4, 5, 6, 7]
  const pedidos = ['Conte ao dono', 'Conte de novo', 'Insista com ele']
  for (const pedido of pedidos)
    loja.roteiro(pedido, [
      deUmaVez(
        'avisar_gestor',
        numeros.map((n) => ({ assunto: pedido, mensagem: `Leia ${n}` })),
      ),
    ])
  const respostas = loja.roteiro('| Avise todo mundo', [
    deUmaVez(
      'whatsapp_enviar',
      numeros.map((n) => ({ para: 'Entregas', texto: `Corram ${n}` })),
    ),
    deUmaVez(
      'falar_com_obrela',
      pedidos.map((mensagem) => ({ obrela: 'dora', mensagem })),
    ),
  ])
  loja.cliente('Chato').escrever('Avise todo mundo')
  await esperar(respostas).toHaveLength(numeros.length + pedidos.length)
  await loja.sossegar()
  expect(loja.whatsapp.enviadas(grupo)).toHaveLength(5)
  expect((await loja.talvim.chat.history('dora')).filter(({ text }) => text.includes('Leia'))).toHaveLength(5)
})
