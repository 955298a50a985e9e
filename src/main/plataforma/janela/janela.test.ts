/*
 * These tests drive one real window, opened once and shared by them all, from both of its ends.
 * Expressions evaluated in the page call `talvim`, the handlers registered before the first test
 * answer them, and notices sent from the main process go back to the listeners set in the page.
 * The order of the tests matters: the list of saved names grows from one to the next, and the last
 * test closes the page that the others need.
 */
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { abrirJanelaDeTeste, type JanelaDeTeste } from '#apoio/janela'
import { aoFecharTodasAsJanelas } from '#main/plataforma/ciclo/ciclo'
import type { Atendentes } from '#shared/canais'
import { type Aviso, avisosDisponiveis, criarAviso } from './avisos'
import { avaliarAParte, chamarAParte } from './navegador'
import { lerDaPagina } from './pagina-do-disco'
import { atenderPedidos, terminarPedidos } from './pedidos'

let aberta: JanelaDeTeste
/**
 * Filled by the slow `ants:setApelido` handler, so a name in here proves that the handler ran to
 * its end, not merely that the request arrived.
 */
const guardados: string[] = []
const naPagina = (expressao: string) => aberta.pagina.evaluate(expressao)
/** Sem o aplicativo saber: os avisos têm nomes em ordem. */
const fecharNaCentral = async () => {
  // The number of the notice on screen is not known here, so it tries `aviso-1` to `aviso-9`.
  for (let n = 1; n < 10; n++) await chamarAParte(aberta.pagina, 'fecharAviso', `aviso-${n}`)
}

beforeAll(async () => {
  aberta = await abrirJanelaDeTeste()
  atenderPedidos({
    'ants:list': (...recebidos: unknown[]) =>
      recebidos.map((valor) => (valor === undefined ? 'ausente' : valor)),
    'chat:anexar': (...recebidos: unknown[]) => String(recebidos[1]).length,
    'ants:setApelido': async (apelido: string) => {
      // The delay leaves time for a window or an application that doesn't wait to finish first,
      // and then the name would be missing from the list.
      await new Promise((passou) => setTimeout(passou, 300))
      guardados.push(apelido)
    },
    'ants:start': () => Promise.reject(new Error('Obrela não encontrada: x')),
  } as unknown as Atendentes)
})
afterAll(() => aberta.fechar())

test('a ponte chega antes do primeiro script, que não acha o fio por baixo dela', async () => {
  const visto = (await naPagina('vistoNoComeco')) as string[]
  expect(visto).toContain('talvim')
  expect(visto.filter((nome) => nome.startsWith('__'))).toEqual([])
})

test('o argumento ausente chega ausente e o nulo chega nulo', async () => {
  // Plain JSON would turn an `undefined` inside a list into null. Four arguments must arrive as
  // four, including the last one, which is absent.
  expect(await naPagina("talvim.pedir('ants:list', 0, undefined, null, undefined)")).toEqual([
    0,
    'ausente',
    null,
    'ausente',
  ])
})

test('um arquivo de 34 MB passa inteiro', async () => {
  // Base64 spends 4 characters on every 3 bytes, rounded up: 34 MB is 35,651,584 bytes, which
  // gives 11,883,862 groups and 47,535,448 characters.
  const tamanho = Math.ceil((34 * 2 ** 20) / 3) * 4
  expect(await naPagina(`talvim.pedir('chat:anexar', 'foto.png', 'A'.repeat(${tamanho}))`)).toBe(tamanho)
})

test('uma falha derruba só o seu pedido', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The three requests leave together: one handler rejects, one channel has no handler, and the
  // last, called with no arguments, must still answer with an empty list.
  const pedidos = `Promise.allSettled([
    talvim.pedir('ants:start', 'x'), talvim.pedir('canal:novo'), talvim.pedir('ants:list')
  ]).then((todos) => todos.map(({ reason, value }) => reason?.message ?? value))`
  expect(await naPagina(pedidos)).toEqual([
    'Obrela não encontrada: x',
    'O Talvim ainda não atende este pedido (canal:novo).',
    [],
  ])
})

test('um canal não troca de atendente', () => {
  // `ants:list` already got its handler before the first test, so this second registration must
  // throw and name the channel.
  expect(() => atenderPedidos({ 'ants:list': () => [] })).toThrow('ants:list')
})

test('os avisos chegam em ordem, e quem deixou de ouvir não recebe', async () => {
  await naPagina(`{
    globalThis.recebidos = []
    const parar = talvim.ouvir('talvim:notification', () => recebidos.push('quem parou'))
    talvim.ouvir('talvim:notification', (carga) => recebidos.push(carga.title))
    talvim.ouvir('talvim:antsChanged', (...cargas) => recebidos.push(cargas.length))
    parar()
  }`)
  // Sending returns nothing to wait for, hence the polling below. The 0 in the expected list shows
  // that a notice without a payload calls its listener with no arguments at all, not with one
  // `undefined`.
  aberta.janela.enviar('talvim:notification', { title: 'primeiro', body: '' })
  aberta.janela.enviar('talvim:antsChanged')
  aberta.janela.enviar('talvim:notification', { title: 'último', body: '' })
  await expect.poll(() => naPagina('recebidos')).toEqual(['primeiro', 0, 'último'])
})

const saidas: [como: string, gesto: string][] = [
  ['um endereço de fora', "location.href = 'https://fora.example/'"],
  ['uma página em branco', "location.href = 'about:blank'"],
  ['uma janela nova', "void open('https://fora.example/')"],
  ['um link para outra janela', "document.querySelector('a').click()"],
]
for (const [como, gesto] of saidas)
  test(`a página não sai do aplicativo por ${como}`, async () => {
    // A gesture that starts a navigation can destroy the context in which it is being evaluated;
    // that rejection is expected and says nothing about the result.
    await naPagina(gesto).catch(() => {})
    await expect
      .poll(async () => [
        aberta.pagina.context().pages().length,
        await naPagina('document.title').catch(() => ''),
      ])
      .toEqual([1, 'Talvim'])
    // The right title is not enough: the bridge must also answer again on the page that stayed or
    // was loaded anew.
    await expect.poll(() => naPagina("talvim.pedir('ants:list', 1)").catch(() => '')).toEqual([1])
  })

test('nem uma janela que chega a abrir alcança a rede, ainda que o endereço seja deste computador', async () => {
  // Counts any connection that gets through and drops it at once, so that none keeps the server
  // from closing.
  const conexoes = vi.fn((conexao) => conexao.destroy())
  const servidor = createServer(conexoes).listen(0, '127.0.0.1')
  onTestFinished(() => void servidor.close())
  // The port is chosen by the system, and `address()` only knows it once the server is listening.
  await once(servidor, 'listening')
  const contexto = aberta.pagina.context()
  // The wait starts before the window is opened; started afterwards, it could miss the event. The
  // call goes through the world apart because the page's own `open` was replaced by one that does
  // nothing.
  const abriu = contexto.waitForEvent('page')
  await avaliarAParte(
    aberta.pagina,
    `void open('http://127.0.0.1:${(servidor.address() as AddressInfo).port}/')`,
  )
  await abriu
  await expect.poll(() => contexto.pages().length).toBe(1)
  expect(conexoes).not.toHaveBeenCalled()
})

test('antes de fechar, espera-se o ouvinte que demora, apesar do que falha; o que trava tem prazo', async () => {
  await naPagina(`{
    talvim.ouvir('talvim:antesDeFechar', () => { throw new Error('quebrei') })
    talvim.ouvir('talvim:antesDeFechar', () => new Promise(() => {}))
    talvim.ouvir('talvim:antesDeFechar', async () => {
      await new Promise((passou) => setTimeout(passou, 100))
      await talvim.pedir('ants:setApelido', 'Lili')
    })
  }`)
  // One listener never settles, so this returns only when the deadline of 3,000 ms runs out. The
  // slow one needs about 400 ms, 100 of its own and 300 in the handler, and fits well within it.
  await aberta.janela.recolherPendencias()
  expect(guardados).toEqual(['Lili'])
})

test('a página só lê o que está na pasta dela', async () => {
  // The URL parser already reduces `/%2e%2e/` to `/`, which is why it gets the index and a 200.
  // `..%2f` survives the parser and is refused only after decoding, and the last path is a broken
  // escape that cannot be decoded.
  const lidos = ['/', '/..%2f..%2fetc%2fpasswd', '/%2e%2e/', '/nada.js', '/%E0%A4%A'].map((caminho) =>
    lerDaPagina(aberta.casa, `https://app.talvim.example${caminho}`),
  )
  expect((await Promise.all(lidos)).map(({ status }) => status)).toEqual([200, 404, 200, 404, 404])
})

test.each<[caso: string, terminar: (aviso: Aviso) => unknown]>([
  ['fechado', (aviso) => aviso.fechar()],
  ['largado', (aviso) => aviso.largar()],
  ['fechado pelo gestor, na central do sistema', fecharNaCentral],
])('um aviso do sistema aparece, e %s encerra a espera', async (_caso, terminar) => {
  expect(avisosDisponiveis()).toBe(true)
  const aviso = criarAviso({ titulo: 'Notificação Talvim:', corpo: 'Uma\n"frase"' })
  // The listener is in place before the notice is shown, so no closing can slip by. If none comes,
  // the test ends by timeout.
  const fechou = new Promise<void>((resolver) => aviso.aoFechar(resolver))
  aviso.mostrar()
  await terminar(aviso)
  await fechou
})

test('fechada a janela, o aplicativo sabe, atende o último pedido dela e os avisos se perdem sem falha', async () => {
  const fecharam = new Promise<void>((resolver) => aoFecharTodasAsJanelas(resolver))
  await naPagina("addEventListener('beforeunload', () => void talvim.pedir('ants:setApelido', 'último'))")
  // With `runBeforeUnload`, this call doesn't wait for the page to close, so the closing is
  // awaited separately, and then the request that the page made on its way out.
  await aberta.pagina.close({ runBeforeUnload: true })
  await fecharam
  await terminarPedidos()
  expect(guardados).toContain('último')
  expect(aberta.janela.destruida()).toBe(true)
  aberta.janela.enviar('talvim:antsChanged')
  expect(avisosDisponiveis()).toBe(false)
})
