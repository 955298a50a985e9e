import { expect, test } from 'vitest'
import { gravadorDeTeste } from '#apoio/gravacao'
import { aceitarResposta, type GravacaoEncerrada, type ResultadoDaReceita } from '#shared/receitas'
import { comecarGravacao, encerrarGravacao, gravacaoNaTela, terminarGravacao } from './gravador'
import { executarReceita } from './tocador'

const { internet, acharJanela } = await gravadorDeTeste()
let html = ''
/** O que o site responde ao pedido, e quanto demora. */
let resposta = ''
let demora = 0
let pedidos = 0
internet.site('gas.com.br', async ({ url }, saida) => {
  if (url === '/') return saida.end(html)
  if (url === '/pedir') pedidos++
  await new Promise((responder) => setTimeout(responder, demora))
  saida.end(resposta)
})

const noDia = (texto: string, receita: GravacaoEncerrada): Promise<ResultadoDaReceita> => {
  resposta = texto
  return executarReceita({ ...receita, parametros: [] })
}

/** Só um clique, em "Pedir", e a janela fica aberta. */
async function gravar(pagina: string, texto: string): Promise<void> {
  html = `${pagina}<p id="aqui"></p><script>
    const pedir = async () => (await fetch('/pedir', { method: 'POST' })).text()
    const avisar = (texto) => {
      const aviso = document.createElement('div')
      aviso.textContent = texto
      document.body.append(aviso)
      setTimeout(() => aviso.remove(), 2000)
    }</script>`
  resposta = texto
  expect(await comecarGravacao('https://gas.com.br/')).toEqual({ ok: true })
  const janela = await acharJanela()
  janela.on('dialog', (caixa) => void caixa.accept())
  await janela.getByText('Pedir', { exact: true }).click()
}

const AVISO = '<button onclick="pedir().then(avisar)">Pedir</button>'
const DEVAGAR = `<button onclick="aqui.append('Enviando…'); pedir().then((texto) => aqui.replaceChildren(texto))">Pedir</button>`
const OUTRA_PAGINA = '<h1>Gás do Povoado</h1><form action="/pedido"><button>Pedir</button></form>'
const SOZINHAS = `<p id="hora"></p><p>Carrinho (<b id="itens">1</b>)</p><ol id="lista"><li>Botijão<li>Água</ol>
  <button onclick="itens.textContent++; lista.prepend(lista.lastChild); pedir()">Pedir</button>
  <script>setInterval(() => { hora.textContent = new Date().toLocaleTimeString('pt-BR') }, 100)</script>`
const EM_CAIXA = '<button onclick="pedir().then(alert)">Pedir</button>'

const VEIO = 'Pedido 1187 confirmado para 12/08'

test.for<[caso: string, pagina: string, antes: string, agora: string, esperado: Partial<ResultadoDaReceita>]>(
  [
    [
      'com outro número e outra data, em um aviso que some',
      AVISO,
      VEIO,
      'Pedido 1201 confirmado para 14/08',
      { ok: true, resposta: { vieram: ['Pedido 1201 confirmado para 14/08'], faltam: [], outras: [] } },
    ],
    [
      'outra coisa, no mesmo aviso',
      AVISO,
      VEIO,
      'Limite diário atingido',
      { ok: false, resposta: { vieram: [], faltam: [VEIO], outras: ['Limite diário atingido'] } },
    ],
    [
      'nada, depois de um "Enviando…"',
      DEVAGAR,
      VEIO,
      '',
      { ok: false, resposta: { vieram: [], faltam: [VEIO], outras: ['Enviando…'] } },
    ],
    [
      'a entrada do site, em outra página',
      OUTRA_PAGINA,
      `<h1>Gás do Povoado</h1><p>${VEIO}</p>`,
      '<h1>Gás do Povoado</h1><p>A sua sessão acabou</p>',
      { ok: false, resposta: { vieram: [], faltam: [VEIO], outras: ['A sua sessão acabou'] } },
    ],
    [
      'só o que muda sozinho, o que se conta e a ordem de uma lista',
      SOZINHAS,
      '',
      '',
      {
        ok: true,
        resposta: { vieram: [], faltam: [], outras: [] },
        // O que se pediu pode não ser o da gravação, e é aqui que ele vê.
        emVolta: expect.stringContaining('Carrinho (1) · Botijão · Água · Pedir'),
      },
    ],
    [
      'outra coisa, em uma caixa do site',
      EM_CAIXA,
      VEIO,
      'Fora do horário',
      { ok: false, resposta: { vieram: [], faltam: [VEIO], outras: ['Fora do horário'] } },
    ],
  ],
)(
  'ao último clique o site responde %s',
  { timeout: 60_000 },
  async ([caso, pagina, antes, agora, esperado]) => {
    demora = pagina === DEVAGAR ? 1_500 : 50
    await gravar(pagina, antes)
    await expect.poll(() => gravacaoNaTela().passos.length, { timeout: 15_000 }).toBe(2)
    expect(await noDia(agora, encerrarGravacao()), caso).toMatchObject(esperado)
  },
)

test('quem termina logo não perde o que pediu, e a resposta que muda com o dia se aceita uma vez', async () => {
  demora = 1_000
  pedidos = 0
  await gravar(
    `<button onclick="pedir().then((texto) => { aqui.innerHTML = texto })">Pedir</button>`,
    'Pedido enviado<br>Quem leva é a Rosa',
  )
  await expect.poll(() => pedidos).toBe(1)
  const gravada = await terminarGravacao()
  const outroDia = 'Pedido enviado<br>Quem leva é o Davi'
  const recusado = await noDia(outroDia, gravada)
  expect(recusado.falhou?.motivo).toContain('não apareceu «Quem leva é a Rosa», e sim «Quem leva é o Davi»')
  const { passos, resultado } = aceitarResposta(gravada.passos, recusado)
  expect(resultado).toMatchObject({ ok: true, resposta: { vieram: ['Pedido enviado'] } })
  expect(await noDia(outroDia, { ...gravada, passos })).toMatchObject({ ok: true, resposta: { faltam: [] } })
  expect(await noDia('Limite atingido', { ...gravada, passos })).toMatchObject({ ok: false })
}, 60_000)
