import { setTimeout as esperar } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterEach, expect, test, vi } from 'vitest'
import { gravadorDeTeste } from '#apoio/gravacao'
import { diaLocal } from '#shared/dias'
import { comBarras, type GravacaoEncerrada } from '#shared/receitas'
import { comecarGravacao, encerrarGravacao, modoDaGravacao, nomearLeitura } from './gravador'
import { passosLegiveis } from './legiveis'
import { executarReceita } from './tocador'

const UM_DIA = 24 * 60 * 60_000
const DEMORAS = [50, 400, 1_500]

const { internet, avisos, acharJanela } = await gravadorDeTeste()
afterEach(() => {
  vi.useRealTimers()
})

let html = ''
let demora = 0
/** O que o site aceitou. */
let feito: string[] = []
internet.site('painel.com.br', async (pedido, resposta) => {
  const { pathname, searchParams } = new URL(pedido.url ?? '', 'https://painel.com.br')
  const campo = searchParams.get('de') ?? ''
  if (pathname === '/') return resposta.end(`<title>Painel</title>${html}`)
  if (pathname === '/novidades') return resposta.writeHead(200).write('…')
  await esperar(demora)
  if (pathname === '/recusa') return resposta.writeHead(503).end()
  if (pathname === '/cai') return resposta.destroy()
  if (pathname === '/pausar') feito.push(campo)
  if (pathname === '/cidades') return resposta.end('Belém,Campina Grande,Campinas')
  if (pathname === '/total')
    return resposta.end(`<p>Total: <b>R$ ${Number(campo.replace(/\D/g, ''))},00</b></p>`)
  return resposta.end(campo)
})

async function gravar(pagina: string, fazer: (janela: Page) => Promise<unknown>): Promise<GravacaoEncerrada> {
  html = pagina
  demora = 0
  feito = []
  expect(await comecarGravacao('https://painel.com.br/')).toEqual({ ok: true })
  const janela = await acharJanela()
  await fazer(janela)
  return encerrarGravacao()
}

async function repetir(gravada: GravacaoEncerrada, demorando = 0): Promise<string[]> {
  feito = []
  demora = demorando
  const { dados, falhou, avisos = [] } = await executarReceita({ ...gravada, parametros: [] })
  return [
    ...feito,
    ...avisos,
    ...dados.map(({ valor }) => valor),
    ...(falhou ? [`${falhou.passo}: ${falhou.motivo}`] : []),
  ]
}

const passos = () => expect.poll(() => avisos.at(-1)?.passos.length)

/** A loja escolhida só muda quando o site responde, e quem aperta antes pausa a outra. */
const lojas = (escolher: string, sempre = '') => `<button onclick="escolher()">Praia</button>
  <button onclick="fetch('/pausar?de=' + loja, { method: 'POST' })">Pausar pedidos</button>
  <script>let loja = 'Centro'
    const buscar = async () => { loja = await (await fetch('/loja?de=Praia')).text() }
    const escolher = ${escolher}; ${sempre}</script>`

test.for([
  ['responde ao clique', lojas('buscar')],
  [
    'só pede depois de uma espera, e duas vezes',
    lojas(`() => setTimeout(() => fetch('/a').then(buscar), 800)`),
  ],
  [
    'pergunta por novidades o tempo todo, com dois canais abertos',
    lojas(
      'buscar',
      `const ver = () => fetch('/x').then(() => setTimeout(ver, 300)); ver()
       new EventSource('/novidades'); fetch('/novidades')`,
    ),
  ],
  [
    'abre outra página',
    `<form action="/loja" onsubmit="event.preventDefault(); setTimeout(() => location = '/#Praia', 300)"><button>Praia</button></form>
     <button onclick="setTimeout(() => fetch('/pausar?de=' + (location.hash.slice(1) || 'Centro')), 300)">Pausar pedidos</button>`,
  ],
])('o segundo clique espera o primeiro, e o último chega ao site que %s', async ([, site = '']) => {
  const gravada = await gravar(site, async (janela) => {
    await janela.getByText('Praia').click()
    await janela.getByText('Pausar').click()
    // A loja que se pausa ao gravar não conta.
    await expect.poll(() => feito).toHaveLength(1)
    await passos().toBe(3)
  })
  for (const quanto of DEMORAS) expect([quanto, await repetir(gravada, quanto)]).toEqual([quanto, ['Praia']])
})

test.for([
  ['com um erro', `fetch('/recusa')`, '2: o site respondeu com o erro 503 a este passo'],
  ['com nada', `fetch('/cai', { method: 'POST' })`, '2: o site não respondeu a este passo'],
  ['com nada no lugar da página', `location = '/cai'`, '2: a página não carregou'],
  ['na segunda vez', `fetch('/recusa').then(() => fetch('/recusa?de=1'))`, '2: o site respondeu'],
])('o site que responde ao último clique %s não deu certo', async ([, aoClicar, falha = '']) => {
  const gravada = await gravar(`<button onclick="${aoClicar}">Pausar</button>`, async (janela) => {
    await janela.getByText('Pausar').click()
    await passos().toBe(2)
  })
  expect(await repetir(gravada)).toEqual([expect.stringContaining(falha)])
})

const HOJE = diaLocal(new Date())
const AMANHA = diaLocal(new Date(Date.now() + UM_DIA))
const opcoes = [HOJE, AMANHA].map((dia) => `<option value="${dia}">${comBarras(dia)}</option>`).join('')

test.for([
  [
    'digitado e enviado com Enter',
    `<input id="dia" onkeydown="if (event.key === 'Enter') location = '/total?de=' + this.value.split('/').reverse().join('')">`,
    async (janela: Page) => {
      await janela.focus('#dia')
      await janela.keyboard.type(`${comBarras(HOJE)}\n`)
    },
  ],
  [
    'escolhido em uma lista',
    `<select id="dia" onchange="location = '/total?de=' + this.value"><option>Escolha${opcoes}</select>`,
    async (janela: Page) => {
      await janela.focus('#dia')
      await janela.keyboard.press('ArrowDown')
    },
  ],
] as const)('o dia %s é o de hoje também amanhã', async ([, site, escolher]) => {
  const gravada = await gravar(site, async (janela) => {
    await escolher(janela)
    const total = janela.getByText('R$')
    await total.waitFor()
    modoDaGravacao('leitura')
    const marcar = async () => {
      await total.click()
      return avisos.at(-1)?.leitura?.amostra
    }
    await expect.poll(marcar).toContain('R$')
    nomearLeitura('total')
  })
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + UM_DIA })
  expect(await repetir(gravada, 400)).toEqual([`R$ ${Number(AMANHA.replaceAll('-', ''))},00`])
})

test('a mesma pergunta tem a resposta da gravação, e outra para tudo sem ser respondida', async () => {
  const site = (loja: string) => `<button onclick="
      if (confirm('Pausar a loja ${loja}?') && !confirm('Avisar os clientes?')) fetch('/pausar?de=' + prompt('Por quanto tempo?'))
      else fetch('/pausar?de=errado')
      alert('Pronto')">Pausar</button>`
  const respostas = [true, false, '2 horas', true]
  const gravada = await gravar(site('Praia'), async (janela) => {
    janela.on('dialog', async (caixa) => {
      const resposta = respostas.shift()
      await (resposta ? caixa.accept(resposta === true ? undefined : resposta) : caixa.dismiss())
    })
    await janela.getByText('Pausar').click()
    await expect.poll(() => avisos.at(-1)?.passos.at(-1)?.perguntas).toHaveLength(3)
  })
  expect(passosLegiveis(gravada.passos)[1]).toBe(
    '2. Clicar em "Pausar" e responder "OK" a «Pausar a loja Praia?» e responder "Cancelar" a «Avisar os clientes?» e responder "2 horas" a «Por quanto tempo?»',
  )
  expect(await repetir(gravada)).toEqual(['2 horas', 'Pronto'])
  html = site('Centro')
  expect(await repetir(gravada)).toEqual([
    expect.stringContaining('2: o site perguntou «Pausar a loja Centro?»'),
  ])
})

test.for(['click', 'mousedown'])(
  'o campo que completa o que se digita, com a sugestão que vale no %s',
  async (quando) => {
    const site = `<label>Cidade <input id="cidade"></label><ul></ul><button>Ver</button><output></output>
    <script>
      const [lista] = document.getElementsByTagName('ul')
      let espera, escolhida = 'nenhuma'
      cidade.onkeyup = ({ key }) => {
        clearTimeout(espera)
        escolhida = 'nenhuma'
        espera = setTimeout(async () => {
          const cidades = (await (await fetch('/cidades')).text()).split(',')
          lista.innerHTML = cidades.filter((nome) => nome.startsWith(cidade.value)).map((nome) => '<li>' + nome).join('')
        }, 300)
      }
      cidade.onblur = () => { lista.innerHTML = '' }
      lista.onmousedown = (evento) => evento.preventDefault()
      lista.addEventListener('${quando}', ({ target }) => {
        cidade.value = escolhida = target.textContent
        lista.innerHTML = ''
      })
      document.querySelector('button').onclick = () => fetch('/pausar?de=' + escolhida)
    </script>`
    const gravada = await gravar(site, async (janela) => {
      await janela.getByLabel('Cidade').click()
      await janela.keyboard.type('Camp')
      await janela.getByText('Campinas').click()
      await janela.getByText('Ver').click()
      await expect.poll(() => feito).toEqual(['Campinas'])
      await passos().toBe(4)
    })
    expect(gravada.passos.map(({ acao, valor }) => valor ?? acao)).toEqual([
      'abrir',
      'Camp',
      'clicar',
      'clicar',
    ])
    for (const quanto of DEMORAS) expect(await repetir(gravada, quanto)).toEqual(['Campinas'])
  },
)

test('o menu que se abre por cima do botão assim que ele é apertado', async () => {
  const site = `<button onpointerdown="menu.hidden = false">Loja</button>
    <div id="menu" hidden style="position: fixed; inset: 0; background: #fff"><br><br><br>
      <button onclick="fetch('/pausar?de=loja')">Pausar</button></div>`
  const gravada = await gravar(site, async (janela) => {
    await janela.getByText('Loja').click()
    await janela.getByText('Pausar').click()
    await expect.poll(() => feito).toHaveLength(1)
    await passos().toBe(3)
  })
  expect(passosLegiveis(gravada.passos).slice(1)).toEqual(['2. Clicar em "Loja"', '3. Clicar em "Pausar"'])
  expect(await repetir(gravada)).toEqual(['loja'])
})

test('o campo que fica com as teclas e escreve ele mesmo', async () => {
  const site = `<input aria-label="Valor" value="0,00"><input aria-label="Recado"><button>Cobrar</button>
    <script>
      const [valor] = document.getElementsByTagName('input')
      let centavos = 0
      valor.onkeydown = (evento) => {
        if (evento.key === 'Tab') return
        evento.preventDefault()
        if (/\\d/.test(evento.key)) centavos = centavos * 10 + Number(evento.key)
        valor.value = (centavos / 100).toFixed(2).replace('.', ',')
      }
      document.querySelector('button').onclick = () => fetch('/pausar?de=' + valor.value)
    </script>`
  const gravada = await gravar(site, async (janela) => {
    await janela.getByLabel('Valor').focus()
    await janela.keyboard.type('8990')
    await janela.keyboard.press('Tab')
    await janela.keyboard.press('Tab')
    await janela.getByText('Cobrar').click()
    await expect.poll(() => feito).toHaveLength(1)
    await passos().toBe(3)
  })
  expect(gravada.passos.map(({ acao, valor }) => valor ?? acao)).toEqual(['abrir', '89,90', 'clicar'])
  expect(await repetir(gravada)).toEqual(['89,90'])
})

test('a página encaixada em outra é a que está lá no dia, e não a da gravação', async () => {
  const site = (de: number) =>
    `<button onclick="corpo.src = '/total?de=${de}'">Abrir a mais nova</button><iframe id="corpo"></iframe>`
  const gravada = await gravar(site(940), async (janela) => {
    await janela.getByText('Abrir').click()
    await janela.frameLocator('iframe').getByText('R$ 940,00').waitFor()
    modoDaGravacao('leitura')
    await janela.frameLocator('iframe').getByText('R$').click()
    await expect.poll(() => janela.url()).toContain('/total?de=940')
    const marcar = async () => {
      await janela.getByText('R$').click()
      return avisos.at(-1)?.leitura?.amostra
    }
    await expect.poll(marcar).toContain('R$')
    nomearLeitura('total')
  })
  html = site(1288)
  expect(await repetir(gravada, 1_500)).toEqual(['R$ 1288,00'])
  html = '<button>Abrir a mais nova</button>'
  expect(await repetir(gravada)).toEqual([expect.stringContaining('3: a página que estava encaixada nesta')])
})

test('o Enter que envia um texto de várias linhas, e o que só muda de linha', async () => {
  const site = (campo: string, quando: string, texto: string) => `${campo}
    <script>document.querySelector('[aria-label]').${quando} = (evento) => {
      if (evento.key !== 'Enter' || evento.shiftKey) return
      evento.preventDefault()
      fetch('/pausar?de=' + encodeURIComponent(evento.target.${texto}.trim()))
      evento.target.${texto} = ''
    }</script>`
  const area = '<textarea aria-label="Recado"></textarea>'
  const caixa = '<div contenteditable role="textbox" aria-label="Recado"></div>'
  for (const pagina of [
    site(area, 'onkeydown', 'value'),
    site(area, 'onkeyup', 'value'),
    site(caixa, 'onkeydown', 'innerText'),
  ]) {
    const gravada = await gravar(pagina, async (janela) => {
      await janela.getByLabel('Recado').focus()
      await janela.keyboard.type('Bom dia!')
      await janela.keyboard.press('Shift+Enter')
      await janela.keyboard.type('Até as 16h')
      // Quem digita depressa só solta uma tecla depois de apertar a seguinte.
      for (const tecla of ['.', 'Enter']) await janela.keyboard.down(tecla)
      await janela.keyboard.up('.')
      await esperar(50)
      await janela.keyboard.up('Enter')
      await expect.poll(() => avisos.at(-1)?.passos.at(-1)?.enter).toBe(true)
      await expect.poll(() => feito).toHaveLength(1)
    })
    expect(gravada.passos).toHaveLength(2)
    expect(await repetir(gravada)).toEqual(['Bom dia!\nAté as 16h.'])
  }
})

test('a senha com uma caixa para cada número é uma só, e não se guarda', async () => {
  const site = `${'<input type="tel" maxlength="1" style="-webkit-text-security: disc">'.repeat(4)}
    <script>
      const caixas = [...document.querySelectorAll('input')]
      for (const [i, caixa] of caixas.entries())
        caixa.oninput = () => {
          if (caixa.value === '9') caixa.blur()
          else caixas[i + 1]?.focus()
          if (i === 3) fetch('/pausar?de=' + caixas.map(({ value }) => value).join(''))
        }
    </script>`
  const gravada = await gravar(site, async (janela) => {
    await janela.focus('input')
    await janela.keyboard.type('4821')
    await expect.poll(() => feito).toEqual(['4821'])
  })
  expect(gravada.passos.map(({ acao, valor }) => valor ?? acao)).toEqual(['abrir', 'digitar'])
  feito = []
  await executarReceita({ ...gravada, parametros: [] }, { senha: '7306' })
  expect(feito).toEqual(['7306'])
  const pelaMetade = await executarReceita({ ...gravada, parametros: [] }, { senha: '7936' })
  expect(JSON.stringify(pelaMetade)).toContain('antes do fim da senha')
})
