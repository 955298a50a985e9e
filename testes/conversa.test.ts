import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { demorada } from '#apoio/demorada'
import { type Bancada, montarBancada } from '#apoio/pagina'
import { trecho } from '#main/store/conversas/mensagens'
import type { Atendentes } from '#shared/canais'
import type { ParaQuem, RascunhoDaConversa } from '#shared/chat'
import { TRECHO } from '#shared/chat'
import type { Entrega, ListaDeEntregas } from '#shared/entregas'
import { type HillMessage, O_TALVIM } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'

let bancada: Bancada
beforeAll(async () => {
  bancada = await montarBancada()
})
afterAll(() => bancada.fechar())

const obrela = (id: string, name: string) =>
  ({
    id,
    name,
    role: 'secretaria',
    status: 'trabalhando',
    hired: true,
    tagline: '',
    skills: [] as string[],
  }) as Ant
const TIPOS = { gestor: 'Você', ant: 'Ziva', sistema: 'Marina' }

let relogio = Date.parse('2025-03-10T12:00:00Z')
function mensagem(kind: keyof typeof TIPOS, text: string, mais: Partial<HillMessage> = {}): HillMessage {
  relogio += 1_000
  const from = { kind, id: kind === 'sistema' ? '5541999990000@c.us' : kind, name: TIPOS[kind] }
  return { id: text, channelId: 'ziva', from, text, createdAt: new Date(relogio).toISOString(), ...mais }
}

const comHistorico = (historico: HillMessage[]): Atendentes => ({
  'chat:history': (_canal, onde) => trecho(historico, onde),
  'chat:marcadas': () => historico.filter(({ favorite, pinned }) => favorite || pinned),
})

async function abrirChat(principal: Atendentes = {}) {
  let rascunho: RascunhoDaConversa = { escritos: {} }
  const aberta = await bancada.abrir({
    'contas:estado': () => ({ ativa: true, cliente: 'Padaria Sol' }),
    'chat:rascunho': () => rascunho,
    'chat:guardarRascunho': (novo) => {
      rascunho = novo
      return true
    },
    'ants:list': () => [obrela('ziva', 'Ziva'), obrela('lia', 'Lia')],
    'chat:history': () => [],
    'chat:marcadas': () => [],
    'chat:marcarVisto': () => ({}),
    'chat:naoLidas': () => ({}),
    'chat:grupos': () => [],
    'chat:trabalhando': () => null,
    'chat:senhaPedida': () => null,
    'whatsapp:info': () => ({ status: 'WORKING', conta: null }),
    'chat:send': (channelId, text) => mensagem('gestor', text, { channelId }),
    ...principal,
  })
  const { pagina } = aberta
  await pagina.getByRole('button', { name: 'Obreleiro (Chat)' }).click()
  const caixa = pagina.getByRole('textbox', { name: 'Mensagem' })
  await caixa.waitFor()
  const textos = () => pagina.locator('[data-mensagem] .mensagem-texto').allTextContents()
  return { ...aberta, caixa, textos, lista: pagina.getByRole('log') }
}

test('dois Enter seguidos dão uma ordem só, e o que se digita durante o envio fica na caixa', async () => {
  const guardada = demorada<HillMessage>()
  const enviar = vi.fn(() => guardada.resposta)
  const { pagina, caixa, textos } = await abrirChat({ 'chat:send': enviar })
  await pagina.keyboard.type('Feche o caixa')
  await pagina.keyboard.press('Shift+Enter')
  await pagina.keyboard.press('Enter')
  await pagina.keyboard.press('Enter')
  await pagina.keyboard.type('E depois')
  guardada.responder(mensagem('gestor', 'Feche o caixa'))
  await pagina.getByText('Ziva está pensando...').waitFor()
  expect(enviar.mock.calls).toEqual([['ziva', 'Feche o caixa', [], []]])
  expect(await textos()).toEqual(['Feche o caixa'])
  expect(await caixa.inputValue()).toBe('E depois')
  // Ela ainda trabalha, e isto pode corrigir o que ela faz.
  await pagina.keyboard.press('Enter')
  await expect.poll(() => enviar.mock.calls.at(-1)?.at(1)).toBe('E depois')
})

test('um envio que falhou fica dito, com o texto na caixa', async () => {
  const enviar = vi.fn().mockRejectedValueOnce(new Error('disco')).mockImplementation(mensagemDe)
  const { pagina, caixa, textos } = await abrirChat({ 'chat:send': enviar })
  await pagina.keyboard.type('Oi')
  await pagina.keyboard.press('Enter')
  await pagina.getByRole('alert').getByText('Não consegui enviar.').waitFor()
  expect([await caixa.inputValue(), await textos()]).toEqual(['Oi', []])
  await pagina.keyboard.press('Enter')
  await pagina.getByRole('alert').waitFor({ state: 'detached' })
  expect([await caixa.inputValue(), await textos()]).toEqual(['', ['Oi']])
})

test('o pedido a quem está pausada espera na caixa, e um botão a inicia e o envia; sem internet, ele lê isso ali', async () => {
  const vera: Ant = { ...obrela('vera', 'Vera'), status: 'pausada' }
  const enviar = vi.fn(mensagemDe)
  const em = new Date().toISOString()
  const passe = {
    chatId: '5541999990000@c.us',
    desde: em,
    devolveEm: em,
    obrelaNome: null,
    por: 'gestor' as const,
    nome: 'Rita',
    slot: 0,
  }
  const { pagina, caixa, textos, avisar } = await abrirChat({
    'ants:list': () => [vera],
    'ants:start': () => Object.assign(vera, { status: 'trabalhando' }),
    'chat:send': enviar,
    'whatsapp:numeros': () => [{ slot: 0, rotulo: 'Loja', criadoEm: '' }],
    'whatsapp:statusDosNumeros': () => [{ slot: 0, status: 'WORKING' }],
    'whatsapp:passes': () => ({ sabemos: true, passes: [passe] }),
  })
  await pagina.getByText('🙋 1 com você').waitFor()
  await avisar('talvim:monitor', { aoVivo: false, desde: null, ultimaMensagem: null, tentativas: 2 })
  await pagina.getByText('Confira a internet do computador.').waitFor()
  await pagina.getByRole('button', { name: 'WhatsApp sem conexão ao vivo' }).waitFor()

  await pagina.getByText('Vera está pausada.').waitFor()
  await caixa.fill('Faz um cartaz')
  expect(await defeitosDaTela(pagina)).toEqual([])
  await caixa.press('Enter')
  expect([await caixa.inputValue(), enviar.mock.calls]).toEqual(['Faz um cartaz', []])
  await pagina.keyboard.press('Enter')
  await expect.poll(textos).toEqual(['Faz um cartaz'])
  await pagina.getByText('Vera está pausada.').waitFor({ state: 'detached' })
  expect(await caixa.inputValue()).toBe('')
})
const mensagemDe = (_canal: string, texto: string) => mensagem('gestor', texto)

test('a recusa que chega antes da resposta do envio fica depois do pedido, e ninguém parece trabalhar', async () => {
  const pedido = mensagem('gestor', 'Mais um')
  const guardada = demorada<HillMessage>()
  const { pagina, avisar, textos } = await abrirChat({ 'chat:send': () => guardada.resposta })
  await pagina.keyboard.type('Mais um')
  await pagina.keyboard.press('Enter')
  await avisar('talvim:message', pedido)
  await avisar('talvim:message', mensagem('ant', 'Minha fila está cheia.'))
  guardada.responder(pedido)
  await pagina.waitForFunction("document.querySelector('textarea').value === ''")
  expect(await textos()).toEqual(['Mais um', 'Minha fila está cheia.'])
  expect(await pagina.getByText('Ziva está').count()).toBe(0)
})

test('o que chega antes do histórico junta-se a ele, e a resposta de um canal já fechado se perde', async () => {
  const daZiva = demorada<HillMessage[]>()
  const daLia = demorada<HillMessage[]>()
  const { pagina, avisar, textos } = await abrirChat({
    'chat:history': (canal) => (canal === 'ziva' ? daZiva.resposta : daLia.resposta),
  })
  await pagina.getByRole('button', { name: /^Lia/ }).click()
  const audio = mensagem('ant', 'áudio', { channelId: 'lia' })
  await avisar('talvim:message', { ...audio, text: 'áudio transcrito' })
  await avisar('talvim:message', mensagem('ant', 'nova', { channelId: 'lia' }))
  daZiva.responder([mensagem('ant', 'conversa da Ziva')])
  daLia.responder([mensagem('ant', 'antiga', { channelId: 'lia' }), audio])
  await pagina.getByText('antiga').waitFor()
  expect(await textos()).toEqual(['antiga', 'áudio transcrito', 'nova'])
})

test('a conversa aberta acompanha a Obrela e o grupo que o catálogo passa para outro id', async () => {
  let ziva = 'ziva'
  const enviar = vi.fn(mensagemDe)
  const { pagina, avisar, textos } = await abrirChat({
    'ants:list': () => [obrela(ziva, 'Ziva'), obrela('lia', 'Lia')],
    'chat:grupos': () => [
      { id: `grupo:lia+${ziva}`, nome: 'Lia + Ziva', nomeCompleto: 'Lia + Ziva', membros: ['lia', ziva] },
    ],
    'chat:history': (canal) => [mensagem('ant', `histórico de ${canal}`, { channelId: canal })],
    'chat:send': enviar,
  })
  await pagina.keyboard.type('Feche o caixa')
  ziva = 'ziva-2'
  await avisar('talvim:antsChanged')
  await pagina.getByText('histórico de ziva-2').waitFor()
  await pagina.keyboard.press('Enter')
  await vi.waitFor(() => expect(enviar.mock.calls).toEqual([['ziva-2', 'Feche o caixa', [], []]]))

  await pagina.getByRole('button', { name: /^Lia \+ Ziva/ }).click()
  await pagina.getByText('histórico de grupo:lia+ziva-2').waitFor()
  ziva = 'ziva-3'
  await avisar('talvim:antsChanged')
  await pagina.getByText('histórico de grupo:lia+ziva-3').waitFor()
  expect(await textos()).toEqual(['histórico de grupo:lia+ziva-3'])
})

test('em uma janela estreita, com muitas Obrelas e um aviso comprido, ele ainda vê quem ficou sem resposta', async () => {
  const { pagina, avisar } = await abrirChat({
    'ants:list': () => Array.from({ length: 9 }, (_, i) => obrela(`o${i}`, `Maria Antonieta ${i}`)),
    'whatsapp:numeros': () => ['Loja', 'Filial'].map((rotulo, slot) => ({ slot, rotulo, criadoEm: '' })),
    'whatsapp:info': () => ({ status: 'STOPPED', conta: null }),
    'chat:history': (canal) => [mensagem('sistema', 'Abrem domingo?', { channelId: canal })],
  })
  await pagina.setViewportSize({ width: 360, height: 740 })
  const filial = pagina.getByRole('button', { name: /Filial/ })
  await filial.click()
  await avisar('talvim:notification', { title: 'A Filial saiu do WhatsApp', body: 'Conecte-a. '.repeat(40) })
  await pagina.getByRole('button', { name: 'Sobre' }).click()
  await pagina.getByRole('button', { name: 'Obreleiro (Chat)' }).click()
  const partes = [
    filial,
    pagina.getByText('Abrem domingo?'),
    pagina.getByRole('button', { name: /Limpar feed/ }),
  ]
  for (const parte of partes) await expect.poll(() => estaAVista(parte)).toBe(true)
})

test('em uma janela estreita, as faixas cabem em uma linha cada, e metade dela é das mensagens', async () => {
  const fixada = mensagem('sistema', 'Entregam no domingo? '.repeat(9), { pinned: true })
  const doDia = Array.from({ length: 9 }, (_, n) => mensagem('sistema', `Tem pão? ${n}`))
  const em = new Date().toISOString()
  const comVoce = { chatId: '5541999990000@c.us', nome: 'Rita', desde: em, devolveEm: em, obrelaNome: null }
  const { pagina, avisar, lista } = await abrirChat({
    ...comHistorico([fixada, ...doDia]),
    'contas:idDaAtiva': () => 'conta',
    'conexoes:semDono': () => ['planilha fiado'],
    'whatsapp:passes': () => ({ sabemos: true, passes: [{ ...comVoce, por: 'gestor', slot: 0 }] }),
  })
  const pergunta = pagina.getByText('A planilha fiado tem dados de cada cliente')
  await pergunta.waitFor()
  await pagina.getByRole('button', { name: /^WhatsApp/ }).click()
  for (const title of ['A Filial saiu do WhatsApp', 'Lia precisa de você'])
    await avisar('talvim:notification', { title, body: 'Veja na conversa com ela.' })
  await pagina.setViewportSize({ width: 360, height: 740 })
  await expect.poll(() => pergunta.isVisible()).toBe(false)
  expect((await lista.boundingBox())?.height).toBeGreaterThan(350)

  await pagina.getByText('1 conversa está com você', { exact: true }).click()
  await pagina.getByRole('button', { name: 'Devolver às Obrelas' }).waitFor()
  await pagina.getByTitle('Ler a mensagem inteira aqui').click()
  await pagina.getByRole('button', { name: 'Desafixar' }).waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('o mesmo porquê é dito uma vez, sob a mais nova, e o 🙋 que ele manda apertar está em todas, sem o ponteiro', async () => {
  const semResposta = 'Lia estava pausada: assuma a conversa (🙋).'
  const assumir = vi.fn(() => ({ ok: true, sabemos: true, passes: [] }))
  const { pagina } = await abrirChat({
    'chat:history': (channelId) =>
      ['Tem pão?', 'Tem broa?', 'Tem bolo?'].map((texto) =>
        mensagem('sistema', texto, { channelId, semResposta }),
      ),
    'ui:confirmar': () => true,
    'whatsapp:assumirConversa': assumir,
  })
  await pagina.getByRole('button', { name: /^WhatsApp/ }).click()
  const linhas = pagina.getByRole('listitem').filter({ hasText: 'Sem resposta.' })
  await expect.poll(() => linhas.count()).toBe(3)
  expect(await pagina.getByText(semResposta).count()).toBe(1)
  expect(await linhas.filter({ hasText: semResposta }).textContent()).toContain('Tem bolo?')
  expect(await pagina.getByText('🙋 Assumir').count()).toBe(3)
  expect(await defeitosDaTela(pagina)).toEqual([])
  await linhas.first().getByText('🙋 Assumir').click()
  await expect.poll(() => assumir.mock.calls).toEqual([['5541999990000@c.us', 0]])
})

test('o que ele escreve a uma fica na caixa dela, e não vai à outra', async () => {
  const enviar = vi.fn(mensagemDe)
  const { pagina, caixa } = await abrirChat({ 'chat:send': enviar })
  const abrir = (nome: string) => pagina.getByRole('button', { name: new RegExp(`^${nome}`) }).click()
  await pagina.keyboard.type('Não abra amanhã')
  await abrir('Lia')
  await expect.poll(() => caixa.inputValue()).toBe('')
  await pagina.keyboard.type('Bom dia')
  await pagina.keyboard.press('Enter')
  await abrir('Ziva')
  await expect.poll(() => caixa.inputValue()).toBe('Não abra amanhã')
  expect(enviar.mock.calls).toEqual([['lia', 'Bom dia', [], []]])
})

test('só com o teclado se troca de canal, se envia e se copia uma mensagem', async () => {
  const enviar = vi.fn(mensagemDe)
  const { pagina, textos } = await abrirChat({ 'chat:send': enviar })
  const emFoco = () =>
    pagina.evaluate(
      'document.activeElement.textContent || document.activeElement.ariaLabel',
    ) as Promise<string>
  const voltarAte = async (nome: string) => {
    for (let passo = 0; passo < 20 && !(await emFoco()).startsWith(nome); passo++)
      await pagina.keyboard.press('Shift+Tab')
  }
  await voltarAte('Lia')
  await pagina.keyboard.press('Enter')
  await pagina.getByPlaceholder('Mensagem para Lia...').waitFor()
  await pagina.keyboard.type('Bom dia')
  await pagina.keyboard.press('Enter')
  await pagina.getByText('Lia está pensando...').waitFor()
  expect(enviar.mock.calls.map(([canal]) => canal)).toEqual(['lia'])
  expect(await textos()).toEqual(['Bom dia'])

  await pagina.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  while (!(await pagina.evaluate("document.activeElement.role === 'log'")))
    await pagina.keyboard.press('Shift+Tab')
  for (const tecla of ['ArrowUp', 'Tab', 'Enter']) await pagina.keyboard.press(tecla)
  expect(await pagina.evaluate('navigator.clipboard.readText()')).toBe('Bom dia')
})

test('quem lê mais acima não é tirado do lugar; quem está no fim acompanha', async () => {
  const longa = Array.from({ length: 5_000 }, (_, ordem) =>
    mensagem('ant', `${ordem} ${'palavra '.repeat(ordem % 90)}`),
  )
  const { pagina, avisar, caixa, lista } = await abrirChat(comHistorico(longa))
  const falta = () => pagina.evaluate(FALTA_ATE_O_FIM)
  await expect.poll(falta).toBe(0)

  await avisar('talvim:message', mensagem('ant', 'comprida', { text: 'uma resposta comprida '.repeat(60) }))
  await pagina.locator('[data-mensagem=comprida]').waitFor()
  await expect.poll(falta).toBe(0)

  await lista.hover()
  await pagina.mouse.wheel(0, -3_000)
  await expect.poll(falta).toBeGreaterThan(2_500)
  const antes = await pagina.evaluate(VISTA_ASSENTADA)
  await avisar('talvim:message', mensagem('ant', 'agora'))
  await pagina.locator('[data-mensagem=agora]').waitFor({ state: 'attached' })
  expect(await pagina.evaluate(VISTA_ASSENTADA)).toBe(antes)

  // Ele escreve com a tela ainda subindo.
  await lista.focus()
  for (let vezes = 0; vezes < 60; vezes++) await pagina.keyboard.press('ArrowUp')
  await caixa.focus()
  await pagina.keyboard.type('E hoje?')
  await pagina.keyboard.press('Enter')
  await lista.getByText('E hoje?').waitFor()
  await pagina.evaluate(VISTA_ASSENTADA)
  expect(await falta()).toBe(0)
})

test('só com o teclado, ele sai da conversa em um Tab e sobe por ela sem perder o lugar', async () => {
  const historico = Array.from({ length: 250 }, (_, ordem) =>
    mensagem('ant', `${ordem}\n\n| Item | R$ |\n|---|--:|\n| pão | 1,50 |`, { id: `${ordem}` }),
  )
  const { pagina, lista } = await abrirChat(comHistorico(historico))
  const emFoco = () => pagina.locator(':focus').getAttribute('data-mensagem')
  await lista.getByRole('table').last().waitFor()
  await pagina.getByRole('button', { name: 'Anexar arquivo' }).focus()
  await pagina.keyboard.press('Shift+Tab')
  expect(await pagina.evaluate('document.activeElement.role')).toBe('log')

  // Enquanto a conversa ainda abre, ela volta ao fim.
  const anteriores = lista.getByRole('button', { name: 'Mensagens anteriores' })
  await anteriores.waitFor({ state: 'attached' })
  await pagina.evaluate("document.querySelector('.mensagens').scrollBy({ top: -1000, behavior: 'instant' })")
  await pagina.evaluate(VISTA_ASSENTADA)
  await pagina.keyboard.press('ArrowUp')
  expect(Number(await emFoco())).toBeLessThan(249)
  await expect.poll(() => pagina.evaluate(FOCO_A_VISTA)).toBe(true)

  await anteriores.press('Enter')
  await expect.poll(emFoco).toBe('150')
  await pagina.keyboard.press('ArrowUp')
  await expect.poll(emFoco).toBe('149')
})

/** Que mensagem está no meio da lista e a que altura, depois de dez quadros sem ela se mexer. */
const VISTA_ASSENTADA = `(async () => {
  const { x, y, width, height } = document.querySelector('.mensagens').getBoundingClientRect()
  let vista
  for (let iguais = 0; iguais < 10; ) {
    await new Promise(requestAnimationFrame)
    const doMeio = document.elementFromPoint(x + width / 2, y + height / 2).closest('[data-mensagem]')
    const agora = doMeio && doMeio.dataset.mensagem + doMeio.getBoundingClientRect().top
    iguais = agora && agora === vista ? iguais + 1 : 0
    vista = agora
  }
  return vista
})()`

const FALTA_ATE_O_FIM = `(({ scrollHeight, clientHeight, scrollTop }) =>
  Math.round(scrollHeight - clientHeight - scrollTop))(document.querySelector('.mensagens'))`

test('logo depois do envio, "ninguém trabalha" ainda não apaga o aviso; passados 10 s, apaga', async () => {
  const { pagina } = await abrirChat()
  await pagina.clock.install()
  await pagina.getByRole('button', { name: /^Lia/ }).click()
  await pagina.getByPlaceholder('Mensagem para Lia...').waitFor()
  await pagina.keyboard.type('Oi')
  await pagina.keyboard.press('Enter')
  const aviso = pagina.getByText('Lia está pensando...')
  await aviso.waitFor()
  await pagina.clock.runFor(6_000)
  expect(await aviso.count()).toBe(1)
  await pagina.clock.runFor(6_000)
  await aviso.waitFor({ state: 'detached' })
})

test('cada dia abre com o seu nome, certo também depois da meia-noite com a janela aberta', async () => {
  const em = (dia: number, hora: number) => ({ createdAt: new Date(2026, 11, dia, hora, 50).toISOString() })
  const { pagina, avisar, lista } = await abrirChat(
    comHistorico([
      mensagem('ant', 'sexta', em(18, 9)),
      mensagem('gestor', 'sexta à noite', em(18, 23)),
      mensagem('ant', 'terça', em(22, 23)),
    ]),
  )
  await pagina.clock.install({ time: new Date(2026, 11, 22, 23, 58) })
  await pagina.getByRole('button', { name: /^Lia/ }).click()
  await pagina.getByRole('button', { name: /^Ziva/ }).click()
  const linhas = () => lista.locator('.mensagens-dia, .mensagem-texto').allTextContents()
  const ate = ['sexta, 18 de dezembro', 'sexta', 'sexta à noite']
  await expect.poll(linhas).toEqual([...ate, 'Hoje', 'terça'])
  await pagina.clock.runFor(3 * 60_000)
  await expect.poll(linhas).toEqual([...ate, 'Ontem', 'terça'])
  await avisar('talvim:message', mensagem('ant', 'quarta', em(23, 0)))
  await expect.poll(linhas).toEqual([...ate, 'Ontem', 'terça', 'Hoje', 'quarta'])

  // Quem usa um leitor de tela ouve o dia ao andar pelas mensagens.
  await lista.press('ArrowUp')
  await pagina.keyboard.press('ArrowUp')
  expect(await pagina.locator(':focus').textContent()).toBe('Hoje')
})

test('com o filtro de favoritas, a mensagem que não se vê continua sem ser vista', async () => {
  const ver = vi.fn(() => ({}))
  const { pagina, avisar, textos } = await abrirChat({
    'chat:history': () => [mensagem('ant', 'guardada', { favorite: true })],
    'chat:marcarVisto': ver,
    'chat:naoLidas': () => ({ ziva: 11, lia: 1 }),
  })
  await pagina.getByRole('button', { name: 'Favoritas' }).click()
  await avisar('talvim:message', mensagem('ant', 'comum'))
  await pagina.getByTitle('11 mensagens sem visualizar').getByText('9+').waitFor()
  await pagina.getByTitle('1 mensagem sem visualizar').waitFor()
  expect(await textos()).toEqual(['guardada'])
  expect(ver).toHaveBeenCalledTimes(1)
})

test('o que escrevem aparece como texto: nem HTML, nem link, nem imagem', async () => {
  const ataque = '<img src=x onerror="document.title=1"> [clique](https://fora.example) **<b>oi</b>**'
  const { pagina, lista } = await abrirChat({
    'chat:history': () => [mensagem('ant', ataque), mensagem('sistema', `${ataque} `)],
  })
  await pagina.getByText('<b>oi</b>').first().waitFor()
  expect(await lista.locator('a, img, b').count()).toBe(0)
})

test('ele lê que um telefone vai sumir, menos quando é dele ou nenhum cliente o escreveu', async () => {
  const { lista } = await abrirChat({
    'chat:history': () => [
      mensagem('gestor', 'O meu é 99999-1111'),
      mensagem('ant', 'Farinha: 3222-1234', { semContato: true }),
      mensagem('ant', 'A Rita é 99999-2222'),
      mensagem('ant', 'Anotei.'),
    ],
  })
  const avisadas = lista.locator('[data-mensagem]', { hasText: 'somem 24 horas depois' })
  await avisadas.getByText('A Rita é 99999-2222').waitFor()
  expect(await avisadas.count()).toBe(1)
})

test('a conversa assumida no feed do segundo número é dele, e a recusa é dita', async () => {
  const assumir = vi.fn(() => ({ ok: false, erro: 'Tente de novo.', sabemos: true, passes: [] }))
  const confirmar = vi.fn(() => true)
  const { pagina } = await abrirChat({
    'whatsapp:numeros': () => ['Loja', 'Filial'].map((rotulo, slot) => ({ slot, rotulo, criadoEm: '' })),
    'chat:history': (canal) =>
      canal === 'whatsapp:1' ? [mensagem('sistema', 'Oi', { channelId: canal })] : [],
    'whatsapp:assumirConversa': assumir,
    'ui:confirmar': confirmar,
  })
  await pagina.getByRole('button', { name: /Filial/ }).click()
  await pagina.getByRole('listitem').filter({ hasText: 'Oi' }).focus()
  await pagina.getByRole('button', { name: /^Assumir/ }).click()
  await pagina.getByRole('alert').getByText('Tente de novo.', { exact: true }).waitFor()
  expect(confirmar).toHaveBeenCalledWith(
    'Assumir a conversa com +55 41 99999-0000 · Marina?',
    expect.any(String),
  )
  expect(assumir).toHaveBeenCalledWith('5541999990000@c.us', 1)
})

test('a mensagem clicada não mostra as ações dela junto com as da que está sob o ponteiro, mas o teclado as alcança', async () => {
  const { pagina, lista } = await abrirChat(comHistorico([mensagem('ant', 'uma'), mensagem('ant', 'outra')]))
  const aVista = () =>
    pagina.evaluate(
      "[...document.querySelectorAll('.mensagem-acoes')].map((acoes) => getComputedStyle(acoes).opacity)",
    )
  await lista.getByText('outra').click()
  await lista.getByText('uma').hover()
  expect(await aVista()).toEqual(['1', '0'])
  await pagina.keyboard.press('Tab')
  expect(await aVista()).toEqual(['1', '1'])
})

const semAtendente: [botao: string, canal: string, frase: string][] = [
  ['Favoritar', 'Ziva', 'Não consegui marcar esta mensagem.'],
  ['Apagar', 'Ziva', 'Não consegui apagar esta mensagem.'],
  ['Parar', 'Ziva', 'Não consegui parar o trabalho.'],
  ['Ditar por voz', 'Ziva', 'Não consegui falar com o ditado do Windows.'],
  ['Assumir', 'WhatsApp', 'Não consegui assumir esta conversa.'],
  ['Limpar feed', 'WhatsApp', 'Não consegui limpar o feed'],
]
for (const [botao, canal, frase] of semAtendente) {
  test(`"${botao}" que falhou fica dito, e a mensagem continua na tela`, async () => {
    const { pagina, textos } = await abrirChat({
      'chat:history': () => [mensagem('sistema', 'Oi')],
      'chat:trabalhando': () => 'gestor',
      'ditado:disponivel': () => true,
      'ui:confirmar': () => true,
    })
    await pagina.getByRole('navigation', { name: 'Canais' }).getByText(canal).click()
    await pagina.getByRole('listitem').filter({ hasText: 'Oi' }).focus()
    await pagina.getByRole('button', { name: botao }).click()
    await pagina.getByRole('region', { name: 'Avisos' }).getByRole('alert').getByText(frase).waitFor()
    expect(await textos()).toEqual(['Oi'])
  })
}

test('o microfone leva o foco para a caixa, onde o Windows escreve, e apaga quando o Windows recusa', async () => {
  const recusa = { ditando: false, erro: 'O Windows não deixou.' }
  const { pagina, caixa } = await abrirChat({
    'ditado:disponivel': () => true,
    'ditado:estado': () => ({ ditando: false }),
    'ditado:alternar': vi.fn().mockReturnValueOnce({ ditando: true }).mockReturnValue(recusa),
  })
  await pagina.getByRole('button', { name: 'Ditar por voz' }).press('Enter')
  await pagina.getByRole('button', { name: 'Parar de ditar' }).waitFor()
  await pagina.keyboard.insertText('Bom')
  await pagina.getByRole('button', { name: 'Parar de ditar' }).click()
  await pagina.getByRole('alert').getByText(recusa.erro).waitFor()
  await pagina.keyboard.insertText(' dia')
  expect(await caixa.inputValue()).toBe('Bom dia')
  await pagina.getByRole('button', { name: 'Ditar por voz', pressed: false }).waitFor()
})

test('com outro pedido na fila, a resposta ao primeiro não tira o "Parar"', async () => {
  const trabalhando = vi.fn(() => true)
  const { pagina, avisar, caixa } = await abrirChat({
    'chat:trabalhando': () => (trabalhando() ? 'gestor' : null),
  })
  const parar = pagina.getByRole('button', { name: 'Parar' })
  await parar.waitFor()
  await caixa.fill('E o estoque?')
  await caixa.press('Enter')
  await pagina.getByText('E o estoque?').waitFor()
  await avisar('talvim:message', mensagem('ant', 'Caixa fechado'))
  await pagina.getByText('Caixa fechado').waitFor()
  expect(await parar.isVisible()).toBe(true)

  trabalhando.mockReturnValue(false)
  await avisar('talvim:message', mensagem('ant', 'Estoque contado'))
  await parar.waitFor({ state: 'detached' })
})

test('o que ele escreve e anexa espera por ele, na mesma conversa, com a tela e o aplicativo fechados', async () => {
  const guardada = demorada<HillMessage>()
  const { pagina, caixa } = await abrirChat({
    'chat:anexar': () => [{ nome: 'tabela.csv', caminho: '/anexos/tabela.csv' }],
    'chat:send': () => guardada.resposta,
  })
  const abrirTela = (nome: string) => pagina.getByRole('button', { name: nome }).click()
  const conferir = async (texto: string, anexos: number) => {
    await pagina.getByPlaceholder('Mensagem para Lia...').waitFor()
    expect(await caixa.inputValue()).toBe(texto)
    expect(await pagina.getByTitle('tabela.csv').count()).toBe(anexos)
  }
  await pagina.getByRole('navigation', { name: 'Canais' }).getByText('Lia').click()
  await caixa.fill('Confira os preços')
  await pagina
    .locator('input[type=file]')
    .setInputFiles({ name: 'tabela.csv', mimeType: '', buffer: Buffer.from('') })
  await pagina.getByTitle('tabela.csv').waitFor()
  await abrirTela('Minha Equipe')
  await abrirTela('Obreleiro (Chat)')
  await conferir('Confira os preços', 1)
  await pagina.reload()
  await abrirTela('Obreleiro (Chat)')
  await conferir('Confira os preços', 1)

  // O envio termina com outra tela aberta.
  await caixa.press('Enter')
  await abrirTela('Minha Equipe')
  guardada.responder(mensagem('gestor', 'Confira os preços', { channelId: 'lia' }))
  await abrirTela('Obreleiro (Chat)')
  await pagina.getByTitle('tabela.csv').waitFor({ state: 'detached' })
  await conferir('', 0)
})

test('enquanto ela só atende clientes não há o que parar; em uma tarefa dele há, e ele ainda escreve e envia', async () => {
  const enviar = vi.fn((channelId: string, texto: string) => mensagem('gestor', texto, { channelId }))
  const paraQuem = vi.fn((): ParaQuem => 'outros')
  const { pagina, caixa } = await abrirChat({ 'chat:trabalhando': paraQuem, 'chat:send': enviar })
  const parar = pagina.getByRole('button', { name: 'Parar' })
  await vi.waitFor(() => expect(paraQuem).toHaveBeenCalledTimes(2), 10_000)
  expect([await parar.count(), await pagina.getByText('pensando').count()]).toEqual([0, 0])

  paraQuem.mockReturnValue('gestor')
  await parar.waitFor()
  await caixa.fill('Quanto vendemos hoje?')
  await pagina.getByRole('button', { name: 'Enviar' }).click()
  await expect.poll(() => caixa.inputValue()).toBe('')
  expect(await parar.count()).toBe(1)
  expect(enviar.mock.calls).toEqual([['ziva', 'Quanto vendemos hoje?', [], []]])
})

test('o segundo clique de um clique duplo em Enviar não para a tarefa que o primeiro deu', async () => {
  const interromper = vi.fn(() => true as const)
  const { pagina, caixa } = await abrirChat({ 'ants:interrupt': interromper })
  await caixa.fill('Feche o caixa')
  await pagina.getByRole('button', { name: 'Enviar' }).click()
  const parar = pagina.getByRole('button', { name: 'Parar' })
  await parar.dispatchEvent('click', { detail: 2 })
  await parar.click()
  await parar.waitFor({ state: 'detached' })
  expect(interromper.mock.calls).toEqual([['ziva']])
})

test('o arquivo de uma mensagem que não abre diz por quê, e a gaveta leva de volta a ela', async () => {
  const arquivo = { nome: 'rodar.bat', caminho: '/entregas/rodar.bat' }
  const entrega = mensagem('ant', 'Aqui está', { arquivos: [{ ...arquivo, operacao: 'criado' }] })
  const origem = { mensagemId: entrega.id, obrela: 'Ziva', em: entrega.createdAt, pedido: '' }
  const { pagina } = await abrirChat({
    'chat:history': () => [entrega, mensagem('gestor', 'Obrigado')],
    'entregas:abrir': () => ({ ok: false, erro: 'Não abro este tipo de arquivo.' }),
    'entregas:listar': () => ({
      pasta: '/entregas',
      arquivos: [{ ...arquivo, bytes: 4, em: '', origem }],
      truncado: false,
    }),
  })
  await pagina.getByTitle('Abrir rodar.bat').click()
  await pagina.getByRole('alert').getByText('Não abro este tipo de arquivo.').waitFor()
  await pagina.getByText('Ir para a mensagem').click()
  expect(await pagina.locator(':focus').getAttribute('data-mensagem')).toBe(entrega.id)
})

test('a gaveta aberta ganha o arquivo que a mensagem acaba de trazer', async () => {
  const arquivos: Entrega[] = []
  const { pagina, avisar } = await abrirChat({
    'chat:history': () => [mensagem('gestor', 'Monte o resumo em PDF')],
    'entregas:listar': () => ({ pasta: '/entregas', arquivos, truncado: false }),
  })
  await pagina.getByRole('button', { name: 'Arquivos' }).click()
  await pagina.getByText('Nada entregue aqui ainda.').waitFor()
  const novo = { nome: 'resumo.pdf', caminho: '/entregas/resumo.pdf' }
  const rascunho = { nome: 'resumo.html', caminho: '/entregas/resumo.html' }
  arquivos.push({ ...novo, bytes: 4, em: '' }, { ...rascunho, bytes: 4, em: '' })
  await avisar('talvim:message', mensagem('ant', 'Pronto', { arquivos: [{ ...novo, operacao: 'criado' }] }))
  const gaveta = pagina.getByRole('region', { name: 'Arquivos desta conversa' })
  await gaveta.getByText('rascunho de resumo.pdf').waitFor()
  await pagina.getByRole('button', { name: 'Arquivos 2' }).waitFor()
})

test('o arquivo escolhido e a imagem colada vão sozinhos, sem texto; o que saiu da barra não vai', async () => {
  const enviar = vi.fn<NonNullable<Atendentes['chat:send']>>(mensagemDe)
  const { pagina } = await abrirChat({
    'chat:send': enviar,
    'chat:anexar': (arquivos) =>
      arquivos.map(({ nome, dadosBase64 }) => ({ nome, caminho: `${nome}:${atob(dadosBase64)}` })),
  })
  const escolhido = (name: string) => ({ name, mimeType: 'text/plain', buffer: Buffer.from('dez') })
  await pagina.getByRole('log').focus()
  await pagina.locator('input[type=file]').setInputFiles(['nota.txt', 'engano.docx'].map(escolhido))
  await pagina.getByText('não consegue ler: engano.docx.').waitFor()
  await pagina.getByRole('button', { name: 'Remover engano.docx' }).click()
  await pagina.getByText('Marque só o que os clientes podem saber').waitFor()
  await pagina.evaluate(`{
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['foto'], 'image.png'))
    document.activeElement.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  }`)
  await pagina.getByText('📎 colado-').waitFor()
  await pagina.keyboard.press('Enter')
  await pagina.getByText('Ziva está pensando...').waitFor()
  expect(enviar.mock.calls).toEqual([
    [
      'ziva',
      'Veja os arquivos que anexei.',
      ['nota.txt:dez', expect.stringMatching(/^colado-\d+\.png:foto$/)],
      [],
    ],
  ])
})

test('ao anexar ele marca o que serve aos clientes; a tabela deste mês já vem marcada, e a enviada se desmarca', async () => {
  const enviar = vi.fn<NonNullable<Atendentes['chat:send']>>(mensagemDe)
  const usar = vi.fn<NonNullable<Atendentes['ants:usarComClientes']>>()
  const antiga = '/anexos/1700000000000-precos.csv'
  const enviada = mensagem('gestor', 'Os de março', { anexos: [antiga] })
  const { pagina } = await abrirChat({
    ...comHistorico([enviada]),
    'ants:list': () => [
      { ...obrela('ziva', 'Ziva'), anexosParaClientes: [antiga, '/anexos/1700000000001-fretes.csv'] },
    ],
    'ants:usarComClientes': usar,
    'chat:send': enviar,
    'chat:anexar': (arquivos) =>
      arquivos.map(({ nome }) => ({ nome, caminho: `/anexos/1800000000000-${nome}` })),
  })
  const arquivos = ['precos.csv', 'extrato.pdf', 'prazos.txt'].map((name) => ({
    name,
    mimeType: '',
    buffer: Buffer.from(''),
  }))
  await pagina.locator('input[type=file]').setInputFiles(arquivos)
  const barra = pagina.locator('.barra')
  await barra.getByLabel('Usar com os clientes prazos.txt').check()
  expect(await barra.getByLabel('Usar com os clientes precos.csv').isChecked()).toBe(true)
  await barra.getByText('O novo precos.csv entra no lugar').waitFor()
  await barra.getByText('também usa com os clientes fretes.csv').waitFor()
  await pagina.getByRole('log').getByLabel('Usar com os clientes precos.csv').click()
  await vi.waitFor(() => expect(usar.mock.calls).toEqual([['ziva', antiga, false]]))
  await pagina.getByRole('button', { name: 'Enviar' }).click()
  await pagina.getByText('Ziva está pensando...').waitFor()
  expect(enviar.mock.lastCall?.[3]).toEqual([
    '/anexos/1800000000000-precos.csv',
    '/anexos/1800000000000-prazos.txt',
  ])
})

test('em uma conversa longa, as marcas de uma mensagem antiga são desenhadas quando ela chega perto da vista', async () => {
  const historico = Array.from({ length: 300 }, (_, ordem) => mensagem('ant', `Pedido **${ordem}**`))
  const { lista } = await abrirChat(comHistorico(historico))
  await lista.getByRole('strong').getByText('299').waitFor()
  await lista.getByText('Pedido **200**').waitFor({ state: 'attached' })
  await lista.locator('[data-mensagem]').first().focus()
  await lista.getByRole('strong').getByText('200', { exact: true }).waitFor()
})

test('de uma conversa de anos chegam as mais novas, e subir traz as outras sem tirar nada do lugar', async () => {
  const historico = Array.from({ length: 1_000 }, (_, ordem) =>
    mensagem('ant', `${ordem} ${'palavra '.repeat(ordem % 90)}`, { id: `${ordem}`, pinned: ordem === 3 }),
  )
  let voltando = false
  const { pagina, lista, avisar } = await abrirChat({
    ...comHistorico(historico),
    'chat:naoLidas': () => ({ ziva: 1 }),
    'chat:history': async (_canal, onde) => {
      const lidas = trecho(historico, onde)
      if (voltando) await avisar('talvim:message', mensagem('ant', 'chegou durante a leitura'))
      return lidas
    },
    'entregas:listar': () => entregueEm(historico[450]),
  })
  const naLista = lista.locator('[data-mensagem]')
  await lista.locator('[data-mensagem="999"]').waitFor()
  await expect.poll(() => naLista.count()).toBe(TRECHO)
  await pagina.getByRole('region', { name: 'Mensagens fixadas' }).getByText('3 palavra').waitFor()

  // Até o topo de uma vez, como quem arrasta a barra.
  await pagina.evaluate("document.querySelector('.mensagens').scrollTo({ top: 0, behavior: 'instant' })")
  await expect.poll(() => naLista.count()).toBe(2 * TRECHO)
  expect(await pagina.evaluate(VISTA_ASSENTADA)).toMatch(/^90\d/)

  await pagina.getByRole('button', { name: 'Arquivos' }).click()
  await pagina.getByText('Ir para a mensagem').click()
  await expect.poll(() => pagina.locator(':focus').getAttribute('data-mensagem')).toBe('450')
  await expect.poll(() => pagina.evaluate(FOCO_A_VISTA)).toBe(true)

  historico.push(mensagem('ant', 'chegou agora'))
  await avisar('talvim:message', ...historico.slice(-1))
  const naoVista = pagina.getByTitle('1 mensagem sem visualizar')
  await naoVista.waitFor()
  voltando = true
  await pagina.getByRole('button', { name: 'Voltar às mais novas' }).click()
  for (const chegada of ['chegou agora', 'chegou durante a leitura']) await lista.getByText(chegada).waitFor()
  await naoVista.waitFor({ state: 'detached' })
  await expect.poll(() => pagina.evaluate(FALTA_ATE_O_FIM)).toBe(0)
})

test('de uma altura antiga ele desce até as mais novas sem sair do lugar, e enviar leva ao fim', async () => {
  const historico = Array.from({ length: 700 }, (_, ordem) =>
    mensagem('ant', `${ordem} ${'palavra '.repeat(ordem % 90)}`, { id: `${ordem}` }),
  )
  const seguradas: (() => void)[] = []
  const { pagina, lista, caixa, avisar } = await abrirChat({
    ...comHistorico(historico),
    'chat:history': async (_canal, onde) => {
      const lidas = trecho(historico, onde)
      if (onde && 'depoisDe' in onde) await new Promise<void>((soltar) => seguradas.push(soltar))
      return lidas
    },
    'chat:send': (_canal, text) => {
      historico.push(mensagem('gestor', text))
      return historico.slice(-1)[0] as HillMessage
    },
    'entregas:listar': () => entregueEm(historico[450]),
  })
  const ultimaDaLista = () => lista.locator('[data-mensagem]').last().getAttribute('data-mensagem')
  const irParaAntiga = async () => {
    await pagina.getByRole('button', { name: 'Arquivos' }).click()
    await pagina.getByText('Ir para a mensagem').click()
    await expect.poll(ultimaDaLista).toBe('549')
  }
  const chegar = (id: string) => {
    historico.push(mensagem('ant', id))
    return avisar('talvim:message', ...historico.slice(-1))
  }
  await irParaAntiga()
  await chegar('enquanto ele lia')
  for (const ultima of ['649', 'durante a leitura']) {
    await pagina.evaluate(ATE_O_FIM_DA_LISTA)
    const vista = await pagina.evaluate(VISTA_ASSENTADA)
    await expect.poll(() => seguradas.length).toBe(1)
    if (ultima !== '649') await chegar(ultima)
    seguradas.pop()?.()
    await expect.poll(ultimaDaLista).toBe(ultima)
    expect(await pagina.evaluate(VISTA_ASSENTADA)).toBe(vista)
  }
  const ids = await pagina.evaluate(IDS_DA_LISTA)
  expect(ids).toEqual(historico.slice(350).map(({ id }) => id))

  const voltar = pagina.getByRole('button', { name: 'Voltar às mais novas' })
  await voltar.click()
  await expect.poll(() => pagina.evaluate(FALTA_ATE_O_FIM)).toBe(0)
  await voltar.waitFor({ state: 'detached' })

  await pagina.getByRole('button', { name: /^Lia/ }).click()
  await pagina.getByRole('button', { name: /^Ziva/ }).click()
  await irParaAntiga()
  await caixa.fill('E hoje?')
  await caixa.press('Enter')
  await expect.poll(ultimaDaLista).toBe('E hoje?')
  await expect.poll(() => pagina.evaluate(FALTA_ATE_O_FIM)).toBe(0)
})

const IDS_DA_LISTA = `[...document.querySelectorAll('[data-mensagem]')].map(({ dataset }) => dataset.mensagem)`

const ATE_O_FIM_DA_LISTA = `(() => {
  const lista = document.querySelector('.mensagens')
  lista.scrollTo({ top: lista.scrollHeight, behavior: 'instant' })
})()`

const estaAVista = (parte: Locator): Promise<boolean> =>
  parte.evaluate((elemento) => {
    const { x, bottom } = elemento.getBoundingClientRect()
    return elemento.contains(elemento.ownerDocument.elementFromPoint(x + 12, bottom - 6))
  })

const FOCO_A_VISTA = `(() => {
  const lista = document.querySelector('.mensagens').getBoundingClientRect()
  const { top, bottom } = document.activeElement.getBoundingClientRect()
  return top >= lista.top && bottom <= lista.bottom
})()`

function entregueEm(mensagem: HillMessage | undefined): ListaDeEntregas {
  const origem = mensagem && deEntrega(mensagem)
  const nota = { nome: 'nota.pdf', caminho: '/nota.pdf', bytes: 4, em: '', origem }
  return { pasta: '/', arquivos: [nota], truncado: false }
}

const deEntrega = ({ id, createdAt }: HillMessage) => ({
  mensagemId: id,
  obrela: 'Ziva',
  em: createdAt,
  pedido: '',
})

test('o cartão de dias atrás está a um clique, é decidido só com o teclado, e o que houve fica no lugar dele', async () => {
  const oQue = { tipo: 'texto', texto: 'Chegou a sua torneira.' } as const
  const destinos = [{ para: '5541988880001@c.us', slot: 0, nome: '+55 41 98888-0001 · Marcos' }]
  const doTalvim = (texto: string, decisao: HillMessage['decisao']) =>
    mensagem('sistema', texto, { from: O_TALVIM, decisao })
  const vencido = doTalvim('Cartão decidido há mais tempo', undefined)
  const cartao = doTalvim('Ziva escreveu uma mensagem', { oQue, destinos })
  const conversas = Array.from({ length: 3 * TRECHO }, (_, i) => mensagem('ant', `fala ${i}`))
  const historico = [vencido, cartao, ...conversas]
  const responder = vi.fn()
  const confirmar = vi.fn(() => false)
  const { pagina, avisar, lista, textos } = await abrirChat({
    ...comHistorico(historico),
    'chat:marcadas': () => [cartao],
    'decisoes:aEspera': () => ({ ziva: [cartao.id] }),
    'decisoes:responder': responder,
    'ui:confirmar': confirmar,
  })
  await lista.getByText(`fala ${3 * TRECHO - 1}`).waitFor()
  // O que muda em uma mensagem que não está na tela não vai para o fim da conversa.
  await avisar('talvim:message', vencido)
  expect((await textos()).at(-1)).toBe(`fala ${3 * TRECHO - 1}`)

  const faixa = pagina.getByRole('region', { name: 'À sua espera' })
  await faixa.waitFor()
  expect(await defeitosDaTela(pagina)).toEqual([])
  await faixa.getByRole('button', { name: 'Ver e decidir' }).press('Enter')
  await lista.getByText('Chegou a sua torneira.').waitFor()
  await faixa.waitFor({ state: 'detached' })
  await lista.getByRole('button', { name: 'Apagar' }).click()
  expect(confirmar).toHaveBeenCalledWith(expect.any(String), expect.stringContaining('não vai sair'))

  const desfecho = 'Saiu às 14:03 para Marcos.'
  responder.mockImplementation(() =>
    avisar('talvim:message', { ...cartao, decisao: { oQue, destinos, desfecho } }),
  )
  await lista.getByRole('button', { name: 'Mandar' }).press('Enter')
  await lista.getByText(desfecho).waitFor()
  expect(responder.mock.calls).toEqual([[cartao.id, true]])
  await expect.poll(() => pagina.evaluate('document.activeElement.dataset.mensagem')).toBe(cartao.id)
})
