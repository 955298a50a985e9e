import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { esperar, lojaDeTeste, usar } from '#apoio/loja'
import type { Contato } from '../../servico-local/whatsapp/contato'

// Duas Obrelas perguntam coisas ao gestor, e ele responde do celular, em uma conversa só.
const loja = lojaDeTeste()
const tabela = join(loja.pasta, 'empresa', 'tabela.txt')
let gestor: Contato
let olga: Contato
let ana: Contato

beforeAll(async () => {
  mkdirSync(join(loja.pasta, 'empresa'))
  writeFileSync(tabela, 'Banho: R$ 22.')
  loja.whatsapp.vincular()
  const pastas = [{ caminho: join(loja.pasta, 'empresa'), modo: 'ler' as const }]
  for (const id of ['lia', 'dora']) await loja.contratar(id, { pastas })
  gestor = await loja.cadastrarGestor()
  olga = loja.cliente('Olga')
  ana = loja.cliente('Ana')
})

const escrever = (para: Contato, texto: string) => usar('whatsapp_enviar', { para: para.chatId, texto })

/** Só uma delas atende os clientes agora. */
async function atende(id: 'lia' | 'dora'): Promise<void> {
  for (const uma of ['lia', 'dora'])
    await loja.talvim.ants.setInstrucoes(uma, uma === id ? 'Responda a todos e me avise.' : '')
}

async function chega(cliente: Contato, texto: string, turnos: ReturnType<typeof usar>[]): Promise<void> {
  const respostas = loja.roteiro(`| ${texto}`, turnos)
  cliente.escrever(texto)
  await esperar(respostas).toHaveLength(turnos.length)
  await loja.sossegar()
}

async function dizer(texto: string): Promise<string> {
  const { length } = gestor.recebidas()
  gestor.escrever(texto)
  await esperar(() => gestor.recebidas().length).toBeGreaterThan(length)
  await loja.sossegar()
  return gestor.recebidas().slice(length).join('\n')
}

test('o "pode" vai a quem acabou de perguntar, e não a quem falou com ele por último', async () => {
  await dizer('Lia, bom dia')
  await atende('dora')
  await chega(olga, 'Fecho agora por 90', [escrever(gestor, 'A Olga fecha por 90. Posso aceitar?')])

  const daDora = loja.roteiro('| pode, mas só hoje', [escrever(olga, 'Fechado por 90, só hoje!')])
  gestor.escrever('pode, mas só hoje')
  await esperar(daDora).toEqual([expect.stringContaining('Mensagem enviada')])
  await loja.sossegar()
  expect(olga.recebidas().at(-1)).toBe('Fechado por 90, só hoje!')
  const [pedido] = loja.servico.pedidos('| pode, mas só hoje')
  expect(JSON.stringify(pedido)).toContain('A Olga fecha por 90. Posso aceitar?')
})

test('entre duas perguntas ele diz de quem é, e o que não é resposta continua com quem ele falava', async () => {
  await chega(ana, 'Aceita cheque?', [escrever(gestor, 'A Ana quer pagar com cheque. Aceito?')])
  await atende('lia')
  await chega(olga, 'Entrega hoje?', [escrever(gestor, 'A Olga quer a entrega hoje. Dá?')])
  const quais =
    'Lia: A Olga quer a entrega hoje. Dá?\nDora: A Ana quer pagar com cheque. Aceito?\n\nDe qual você falava?'
  expect(await dizer('pode')).toContain(quais)
  expect(await dizer('fala pra ela que só às 18h')).toContain(quais)
  expect(await dizer('Quanto vendemos ontem?')).toContain('Quanto vendemos ontem?')
  expect(loja.servico.pedidos('Quanto vendemos ontem?')[0]?.corpo.system).toEqual(
    expect.arrayContaining([expect.objectContaining({ text: expect.stringContaining('Você é Dora') })]),
  )
})

test.each([
  ['o assunto', 'a do vale-presente'],
  ['o nome dela', 'Dora'],
])('dizendo %s, ele leva a ela o "pode" de antes', async (_caso, qual) => {
  await atende('dora')
  await chega(ana, `Posso pagar com vale? (${qual})`, [
    escrever(gestor, 'A Ana quer pagar com vale-presente. Aceito?'),
  ])
  await atende('lia')
  await chega(olga, `E a entrega? (${qual})`, [escrever(gestor, 'A Olga quer a entrega cedo. Dá?')])
  expect(await dizer('pode, mas só hoje')).toContain('Dora: A Ana quer pagar com vale-presente. Aceito?')
  expect(await dizer(qual)).toMatch(new RegExp(`pode, mas só hoje\\s+${qual}`))
  const pedido = loja.servico.pedidos(qual).at(-1)
  expect(JSON.stringify(pedido?.corpo.system)).toContain('Você é Dora')
  expect(JSON.stringify(pedido)).toContain('A Ana quer pagar com vale-presente. Aceito?')
})

/** Quem atendeu o último pedido: "Lia" ou "Dora". */
const quemOuviu = (texto: string) => quaisOuviram(texto).at(-1)
const quaisOuviram = (texto: string) =>
  loja.servico
    .pedidos(`| ${texto}`)
    .flatMap(({ corpo }) => JSON.stringify(corpo.system).match(/Você é (Lia|Dora)/)?.[1] ?? [])

test('"as duas", ou uma sim e a outra não, leva a cada uma a sua resposta', async () => {
  const perguntar = async (caso: string) => {
    await atende('dora')
    await chega(ana, `Aceita Pix? (${caso})`, [escrever(gestor, 'A Ana quer pagar com Pix. Aceito?')])
    await atende('lia')
    await chega(olga, `Entrega à noite? (${caso})`, [escrever(gestor, 'A Olga quer a entrega à noite. Dá?')])
  }
  await perguntar('as duas')
  expect(await dizer('pode, só esta semana')).toContain('Se são todas, diga "todas"')
  await dizer('as duas')
  await esperar(() => new Set(quaisOuviram('pode, só esta semana'))).toEqual(new Set(['Lia', 'Dora']))
  await loja.sossegar()
  await perguntar('nenhuma')
  expect(await dizer('não, hoje não dá')).toContain('Se são todas, diga "todas"')
  await dizer('todas')
  await esperar(() => new Set(quaisOuviram('não, hoje não dá'))).toEqual(new Set(['Lia', 'Dora']))
  await loja.sossegar()
  await perguntar('uma só')
  await dizer('a da Olga sim, a outra não')
  await esperar(() => [quaisOuviram('sim').at(-1), quaisOuviram('não').at(-1)]).toEqual(['Lia', 'Dora'])
})

test('o "sim" é da pergunta que ele acabou de ler, mesmo com a de outra ainda aberta', async () => {
  await atende('dora')
  await chega(ana, 'E vale-presente?', [escrever(gestor, 'A Ana quer pagar com vale-presente. Aceito?')])
  loja.roteiro('| Lia, avisa os fornecedores', [{ texto: 'É o grupo Fornecedores?' }])
  expect(await dizer('Lia, avisa os fornecedores')).toBe('É o grupo Fornecedores?')
  await dizer('sim, esse grupo mesmo')
  expect(quemOuviu('sim, esse grupo mesmo')).toBe('Lia')
  await dizer('pode aceitar')
  expect(quemOuviu('pode aceitar')).toBe('Dora')
})

test.each([
  [
    'outra Obrela respondeu à pessoa, a pedido dele',
    'podes',
    async () => {
      const envio = escrever(ana, 'Parcelamos, sim!')
      const respostas = loja.roteiro('| Lia, diga à Ana', [envio, { texto: 'Avisei a Ana.' }])
      await dizer('Lia, diga à Ana: Parcelamos, sim!')
      expect(respostas()).toEqual([expect.stringContaining('Mensagem enviada')])
    },
  ],
  [
    'uma pessoa assumiu a conversa',
    'isso',
    async () => {
      await dizer('Lia, bom dia')
      await loja.talvim.whatsapp.assumirConversa(ana.chatId, 0)
    },
  ],
])('a pergunta já não espera por ele quando %s', async (_caso, resposta, resolver) => {
  await atende('dora')
  await chega(ana, `Parcela em 3? (${resposta})`, [escrever(gestor, 'A Ana quer parcelar. Aceito?')])
  await resolver()
  await dizer(resposta)
  expect(quemOuviu(resposta)).toBe('Lia')
})

const pedirAprovacao = (mensagem: string) => usar('pedir_aprovacao', { assunto: 'Responder', mensagem })
const noCelular = () => gestor.recebidas().at(-1)

test('o pedido de aprovação chega ao celular dele, e o "pode" de lá responde a quem pediu', async () => {
  await dizer('Dora, bom dia')
  await atende('lia')
  await chega(olga, 'Fecha por 80?', [pedirAprovacao('A Olga quer fechar por 80. Fecho?')])
  await esperar(noCelular).toMatch(/^Lia precisa da sua aprovação\..*A Olga quer fechar por 80\. Fecho\?/s)
  const daLia = loja.roteiro('| pode fechar', [escrever(olga, 'Fechado por 80!')])
  await dizer('pode fechar')
  expect(daLia()).toEqual([expect.stringContaining('Mensagem enviada')])
  expect(JSON.stringify(loja.servico.pedidos('| pode fechar')[0])).toContain('A Olga quer fechar por 80')

  await chega(olga, 'E a tosa?', [usar('Read', { file_path: tabela }), pedirAprovacao('Digo R$ 22?')])
  await esperar(noCelular).toMatch(/^Lia precisa da sua aprovação\. O texto está no .* ligue o autenticador/)
  expect(gestor.recebidas().join()).not.toContain('Digo R$ 22?')
})

test('o nome de quem espera leva a resposta a quem perguntou, com o resto e depois de falar com outra', async () => {
  const rita = loja.cliente('Rita')
  await atende('dora')
  await chega(rita, 'Posso pagar no dia 30?', [pedirAprovacao('A Rita quer pagar no dia 30. Aceito?')])
  loja.roteiro('| Lia, diga à Rita', [escrever(rita, 'Só até o dia 15.')], 'Avisei a Rita.')
  await dizer('Lia, diga à Rita: Só até o dia 15.')
  await dizer('Dora, bom dia')
  await atende('lia')
  await chega(rita, 'E a capa colorida?', [pedirAprovacao('A Rita quer a capa colorida. Dá?')])
  await dizer('a da Rita pode, mas só na frente')
  expect(quemOuviu('a da Rita pode, mas só na frente')).toBe('Lia')

  await dizer('Dora, o que você me perguntou?')
  const daDora = JSON.stringify(loja.servico.pedidos('| Dora, o que você me perguntou?').at(-1))
  expect(daDora).toMatch(/\(depois disto, a pessoa já teve resposta\) «[^»]*A Rita quer pagar no dia 30/)
})

test('de dois clientes do mesmo nome, ele diz de qual falava', async () => {
  const [uma, outra] = [loja.cliente('Tati'), loja.cliente('Tati')]
  await atende('dora')
  await chega(uma, 'Troca a cesta?', [pedirAprovacao('A Tati quer trocar a cesta. Troco?')])
  await atende('lia')
  await chega(outra, 'Entrega hoje?', [pedirAprovacao('A Tati quer a entrega hoje. Dá?')])
  expect(await dizer('a tati só amanhã')).toMatch(/Lia: .*a entrega hoje.*Dora: .*trocar a cesta/s)
  await dizer('a da cesta')
  expect(quemOuviu('a tati só amanhã')).toBe('Dora')
})

test('"todas menos uma" só deixa essa de fora, e um preço novo não é um "sim" ao que ela escreveu', async () => {
  const [vera, irene, hotel] = [loja.cliente('Vera'), loja.cliente('Irene'), loja.cliente('Hotel')]
  const deixar = (cliente: Contato, texto: string, resposta: string) =>
    chega(cliente, texto, [usar('pedir_aprovacao', { assunto: 'Responder', mensagem: texto, resposta })])
  const perguntar = async (dia: string) => {
    await atende('dora')
    await deixar(vera, `A Vera quer 3 vasos ${dia}`, `Separo os 3 vasos ${dia}!`)
    await atende('lia')
    await deixar(irene, `A Irene quer 5 vasos com desconto ${dia}`, `Nos 5 vasos faço 10% ${dia}!`)
    await deixar(hotel, `O hotel quer 5 arranjos ${dia}`, `Entrego os 5 ${dia}!`)
    await new Promise((passou) => setTimeout(passou, 1_100))
  }
  const ouviram = () => [vera, irene, hotel].map((cliente) => cliente.recebidas().at(-1))
  // Nada do que ela disse antes espera uma resposta.
  await dizer('Dora, obrigado')
  await perguntar('hoje')
  await dizer('todas menos a da Irene')
  const soEstas = ['Separo os 3 vasos hoje!', undefined, 'Entrego os 5 hoje!']
  await esperar(ouviram).toEqual(soEstas)
  await perguntar('na sexta')
  await dizer('a irene só 5%')
  expect(ouviram()).toEqual(soEstas)
  await perguntar('no domingo')
  await dizer('a vera pode e a irene não')
  await esperar(ouviram).toEqual(['Separo os 3 vasos no domingo!', ...soEstas.slice(1)])
  expect(quaisOuviram('a vera pode e a irene não')).toEqual([])
})

test('o que ele responde a uma, antes de falar do cliente de outra, e "as outras", vai a cada uma', async () => {
  const [beto, caio, telma] = [loja.cliente('Beto'), loja.cliente('Caio'), loja.cliente('Telma')]
  await atende('lia')
  await chega(beto, 'Faz em 3x?', [pedirAprovacao('O Beto quer pagar em 3x. Pode?')])
  loja.roteiro('| Dora, e o domingo?', [{ texto: 'Digo que não abrimos?' }])
  await dizer('Dora, e o domingo?')
  await dizer('isso. e o beto 3x não, no máximo 2')
  expect([quemOuviu('isso.'), quemOuviu('e o beto 3x não, no máximo 2')]).toEqual(['Dora', 'Lia'])

  await chega(telma, 'Desconto no Pix?', [pedirAprovacao('A Telma quer desconto no Pix. Dou 5%?')])
  await atende('dora')
  await chega(caio, 'Tem elétrica?', [pedirAprovacao('O Caio quer uma elétrica. Temos?')])
  await dizer('o caio não, acabou. as outras pode')
  await esperar(() => quemOuviu('as outras pode')).toBe('Lia')
  expect(quemOuviu('o caio não, acabou.')).toBe('Dora')
})

test('o texto que espera o sim dele só sai daqui com o autenticador ligado', async () => {
  await atende('lia')
  const resposta = 'O banho é R$ 22.'
  await chega(olga, 'Quanto é o banho?', [usar('Read', { file_path: tabela }), escrever(olga, resposta)])
  await esperar(noCelular).toMatch(/^Lia escreveu uma mensagem para Olga .* ligue o autenticador/)
  expect(await dizer('Lia, pode mandar pra Olga')).toMatch(/^Ainda não mandei: .* autenticador ligado/)
  await loja.ligarAutenticador()
  expect(await dizer('Lia, pode mandar pra Olga')).toMatch(/^Mandei a mensagem para Olga/)
  expect(olga.recebidas().at(-1)).toBe(resposta)
})

test('com ele ligado, a pergunta com dado de um arquivo vai inteira ao celular, e termina lá', async () => {
  const bia = loja.cliente('Bia')
  const ler = usar('Read', { file_path: tabela })
  await chega(bia, 'Quanto é a tosa?', [ler, pedirAprovacao('A Bia quer o preço. Digo R$ 22?')])
  await esperar(noCelular).toContain('Digo R$ 22?')
  loja.roteiro('| pode, com desconto', [escrever(bia, 'Sai por R$ 20!')], 'Espera o seu "pode".')
  await dizer('pode, com desconto')
  expect(JSON.stringify(loja.servico.pedidos('| pode, com desconto')[0])).toContain('Digo R$ 22?')
  await esperar(noCelular).toContain('«Sai por R$ 20!»')
  await new Promise((passou) => setTimeout(passou, 1_100))
  expect(await dizer('pode')).toMatch(/^Mandei a mensagem para Bia/)
  expect(bia.recebidas().at(-1)).toBe('Sai por R$ 20!')
})

test('o que ela perguntou só na tela não põe em dúvida o "pode" ao texto que ele leu no celular', async () => {
  const eva = loja.cliente('Eva')
  loja.roteiro('Faça o relatório', [], 'De qual mês?')
  await loja.talvim.chat.send('lia', 'Faça o relatório')
  await loja.sossegar()
  const resposta = 'Fechado por 70!'
  const pedido = { assunto: 'Responder', mensagem: 'A Eva quer fechar por 70. Fecho?', resposta }
  const { length } = gestor.recebidas()
  await chega(eva, 'Fecha por 70?', [usar('pedir_aprovacao', pedido)])
  const pergunta = /^Lia precisa da sua aprovação\..*Fecho\?.*«Fechado por 70!»/s
  await esperar(() => gestor.recebidas().slice(length)).toEqual([expect.stringMatching(pergunta)])
  await new Promise((passou) => setTimeout(passou, 1_100))
  expect(await dizer('pode')).toMatch(/^Mandei a mensagem para Eva/)
  expect(eva.recebidas().at(-1)).toBe(resposta)
})

test('o nome de um cliente leva a mensagem a quem perguntou por ele, também no dia seguinte', async () => {
  const [neusa, marcio] = [loja.cliente('Neusa'), loja.cliente('Márcio')]
  await atende('dora')
  const resposta = 'Os 4 saem por R$ 250!'
  const pedido = { assunto: 'Neusa', mensagem: 'A Neusa quer 4 buquês. Faço por 250?', resposta }
  await chega(neusa, 'Quanto são 4 buquês?', [usar('pedir_aprovacao', pedido)])
  await atende('lia')
  await chega(marcio, 'Tem desconto em 3 vasos?', [pedirAprovacao('O Márcio leva 3 vasos. Dou 10%?')])
  await loja.app.mandarSair()
  loja.deixarRelogioEm(new Date(Date.now() + 15 * 3_600_000))
  await loja.usarPagina(await loja.app.abrir())

  await dizer('Lia, bom dia')
  await dizer('a neuza')
  await dizer('só por 260')
  expect([quemOuviu('a neuza'), quemOuviu('só por 260')]).toEqual(['Dora', 'Dora'])
  expect(neusa.recebidas()).toEqual([])
  await dizer('a do marcio, mas só 5%')
  expect(quemOuviu('a do marcio, mas só 5%')).toBe('Lia')
  await dizer('a neusa só por 270 e o márcio só 4%')
  expect([quemOuviu('a neusa só por 270'), quemOuviu('e o márcio só 4%')]).toEqual(['Dora', 'Lia'])

  // O feed e a memória dela já não sabem o nome.
  loja.roteiro('| Dora, avisa do feriado', [escrever(marcio, 'Amanhã não abrimos.')], 'Espera o seu "pode".')
  await dizer('Dora, avisa do feriado')
  await esperar(noCelular).toContain('Dora escreveu isto para Márcio (+55')
})
