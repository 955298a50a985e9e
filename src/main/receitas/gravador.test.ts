import { mkdirSync, rmdirSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { apertarNaBarra } from '#apoio/fornecedor'
import { gravadorDeTeste } from '#apoio/gravacao'
import { ondeAindaEsta } from '#apoio/rastros'
import { abrirTela } from '#apoio/tela'
import { arquivoDoCliente } from '#main/conta/conta'
import { configurarNavegacao, pararTudo } from '#main/navegador/navegacao'
import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'
import * as scripts from '#main/plataforma/navegadores/scripts-das-paginas'
import * as confirmacao from '#main/tela/confirmacao'
import type { AlvoDoPasso } from '#shared/receitas'
import { executarSalva } from './execucoes'
import {
  comecarGravacao,
  corrigirReceita,
  encerrarGravacao,
  escolherQual,
  gravacaoNaTela,
  gravarDeNovo,
  modoDaGravacao,
  nomearLeitura,
  remarcarPasso,
  terminarGravacao,
  testarGravacao,
  tirarPasso,
} from './gravador'
import { apagarReceita, salvarReceita } from './receitas'
import { canaisDasReceitas } from './tela'
import { executarReceita } from './tocador'

const LOJA = 'https://www.loja.com.br/'
const SENHA = 'jabuticaba-7391'
const OUTRA = '<p>Outra página</p><a href="https://parceira.com.br/">Parceira</a>'

const { raiz, internet, avisos, idas, acharJanela } = await gravadorDeTeste()
let html = ''
internet.site('www.loja.com.br', ({ url, headers }, resposta) => {
  if (url === '/nota.pdf') resposta.setHeader('content-disposition', 'attachment')
  resposta.setHeader('content-security-policy', "style-src 'none'")
  resposta.end(url === '/' ? html : `${OUTRA}<i>${headers.cookie ?? 'sem cookies'}</i>`)
})
internet.site('parceira.com.br', '<button>Da parceira</button>')

const linhas = () =>
  expect.poll(() =>
    avisos
      .at(-1)
      ?.legiveis.map((linha) => linha.replace(/^\d+\. /, ''))
      .slice(1),
  )
const marcada = () => expect.poll(() => avisos.at(-1)?.leitura?.amostra)

async function gravar(pagina: string): Promise<Page> {
  html = pagina
  expect(await comecarGravacao(LOJA)).toEqual({ ok: true })
  return acharJanela()
}

/** O destaque tracejado diz que o modo de leitura já chegou à página. */
async function marcar(janela: Page, seletor: string, position?: { x: number; y: number }): Promise<void> {
  const elemento = janela.locator(seletor)
  const contorno = async () => {
    await janela.mouse.move(900, 700)
    await elemento.hover({ position })
    return janela.evaluate(`getComputedStyle(document.querySelector('${seletor}')).outlineStyle`)
  }
  await expect.poll(contorno).toBe('dashed')
  await elemento.click({ position })
}

test('cliques e campos viram passos, uma vez cada, e repetidos deixam a página igual; ela não grava nada sozinha', async () => {
  const janela = await gravar(`
    <div><b></b><button onpointerdown="filtros++"><b>Filtrar</b></button></div>
    <label><input type="checkbox" id="mostrar-senha"><span>Só em estoque</span></label>
    <input id="f:1" title="Observação"> <select id="uf" aria-label="Estado"><option>AM<option>PA</select>
    <iframe></iframe>
    <a href="/nova" target="_blank" onpointerdown="this.search = [filtros, caixa.checked, campo.value.length, uf.value]">Em outra janela</a>
    <script>
      var filtros = 0
      const [caixa, campo] = document.querySelectorAll('input')
      addEventListener('click', (clique) => clique.stopImmediatePropagation(), true)
      onload = () => document.querySelector('button').click()
    </script>`)
  expect(await janela.evaluate('Object.keys(window).filter((nome) => /talvim/i.test(nome))')).toEqual([])
  await janela.getByText('Filtrar').click()
  await janela.getByText('Só em estoque').click()
  await janela.getByRole('checkbox').click()
  await janela.keyboard.press('Tab')
  await janela.keyboard.insertText('a'.repeat(300))
  await janela.keyboard.press('Tab')
  await janela.keyboard.press('ArrowDown')
  // Só agora: o playwright que se liga com o quadro de outro site ainda carregando o toma pela página.
  await janela.evaluate(`document.querySelector('iframe').src = 'https://parceira.com.br/'`)
  await janela.frameLocator('iframe').getByRole('button').click()
  await janela.getByText('Em outra janela').click()
  await janela.getByText('Parceira').click()
  await janela.getByText('Da parceira').waitFor()
  await expect.poll(() => janela.context().pages()).toHaveLength(1)

  await linhas().toEqual([
    'Clicar em "Filtrar"',
    'Clicar em "Só em estoque"',
    'Clicar em "Só em estoque"',
    `Digitar "${'a'.repeat(200)}" em "Observação"`,
    'Selecionar "PA" em "Estado"',
    'Clicar em "Em outra janela"',
    'Clicar em "Parceira"',
  ])
  const gravada = encerrarGravacao()
  expect(gravada.dominios).toEqual(['loja.com.br', 'parceira.com.br'])
  expect(await executarReceita({ ...gravada, parametros: [] })).toMatchObject({ ok: true })
  const estados = internet.pedidos.filter((pedido) => pedido.includes('/nova?'))
  expect(estados).toEqual([300, 200].map((letras) => `${LOJA}nova?1,false,${letras},PA`))
})

test('uma senha não sai da página: nem à mostra, nem marcada, nem no endereço, nem no perfil', async () => {
  const janela = await gravar(`
    <input id="a" placeholder="Sua SENHA"> <input id="b" name="pwd"> <input id="c" name="pwdx" placeholder="Apelido">
    <input id="d" type="password" onfocus="this.type = 'text'">
    <form action="/entrou"><input type="hidden" name="loja" value="7"><input id="e" name="senha"></form>`)
  for (const campo of 'abcd') {
    await janela.click(`#${campo}`)
    await janela.keyboard.type(campo === 'c' ? 'oi' : SENHA)
  }
  modoDaGravacao('leitura')
  await marcar(janela, '#d')
  await janela.focus('#e')
  await janela.keyboard.type(`${SENHA}\n`)
  await janela.getByText('Outra página').waitFor()
  // Só o que ele apertou para voltar e avançar vira um endereço.
  for (const [tecla, andar] of [
    ['ArrowLeft', () => janela.goBack()],
    ['ArrowRight', () => janela.goForward()],
  ] as const) {
    await janela.keyboard.press(`Alt+${tecla}`)
    await andar()
  }
  await linhas().toEqual([
    'Digitar a senha guardada',
    'Digitar a senha guardada',
    'Digitar "oi" em "Apelido"',
    'Digitar a senha guardada',
    'Digitar a senha guardada e apertar Enter',
    `Abrir ${LOJA}`,
    `Abrir ${LOJA}entrou?loja=7`,
  ])
  expect(nomearLeitura('senha')).toBe(false)
  expect(JSON.stringify([avisos, encerrarGravacao()])).not.toContain(SENHA)
  await fecharOsMarcados()
  expect(ondeAindaEsta(raiz, SENHA)).toEqual([])
})

test('um link para outro programa deixa a página onde está, e ela não enche a gravação sozinha', async () => {
  const janela =
    await gravar(`<input id="a"><input id="b"><a href="mailto:a@b.c">Carta</a><button onclick="encher()">Encher</button>
    <script>function encher() {
      for (let i = 0; i < 600; i++) (i % 2 ? a : b).focus(), document.execCommand('insertText', false, 'x')
      location = 'https://parceira.com.br/'
    }</script>`)
  await janela.getByText('Carta').click()
  await janela.getByText('Encher').click()
  await janela.getByText('Da parceira').waitFor()
  await linhas().toHaveLength(499)
  expect(encerrarGravacao().passos).toHaveLength(500)
})

test('o que é marcado espera o nome, sem chegar à página, e o modo vale para o documento seguinte', async () => {
  const janela = await gravar(`<table cellspacing="20" onclick="this.remove()" onmousedown="this.remove()">
    <caption>Preços</caption><tr><td>Açaí<td class="v">18,90</table>`)
  modoDaGravacao('leitura')
  await marcar(janela, 'caption')
  await marcar(janela, '.v')
  await marcada().toBe('18,90')
  expect([nomearLeitura('?!'), nomearLeitura(' Preço (R$) '), nomearLeitura('de novo')]).toEqual([
    false,
    true,
    false,
  ])
  await janela.reload()
  await marcar(janela, 'table', { x: 4, y: 50 })
  await marcada().toContain('Açaí 18,90')
  nomearLeitura('tudo')

  await linhas().toEqual(['Ler preco_r — o número, junto de «Açaí»', `Abrir ${LOJA}`, 'Ler tudo — a tabela'])
})

test('a gravação terminada espera o teste no disco, e o que muda nela pede outro', async () => {
  const confirmar = vi
    .spyOn(confirmacao, 'confirmarPelaTela')
    .mockImplementationOnce(async () => {
      // Quem espera é a pergunta, e não o site.
      expect(gravacaoNaTela().terminando).toBe(false)
      return false
    })
    .mockResolvedValue(true)
  const janela = await gravar('<p>Saldo <b>R$ 7,00</b><p>Multa <i>R$ 1,00</i><button>Atualizar</button>')
  modoDaGravacao('leitura')
  await marcar(janela, 'b')
  await marcada().toBe('R$ 7,00')
  expect(avisos.at(-1)?.leitura?.onde).toBe('o valor, na linha de «Saldo»')
  nomearLeitura('saldo')
  await marcar(janela, 'i')
  await marcada().toBe('R$ 1,00')
  // Ele ainda não disse que dado é: só termina se quiser ficar sem ele.
  await terminarGravacao()
  expect(avisos.at(-1)).toMatchObject({ gravando: true, leitura: { amostra: 'R$ 1,00' } })
  mkdirSync(arquivoDoCliente('receitas.json.tmp'), { recursive: true })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await terminarGravacao()
  expect(avisos.at(-1)).toMatchObject({
    gravando: true,
    erro: expect.stringContaining('não consegui gravar'),
  })
  rmdirSync(arquivoDoCliente('receitas.json.tmp'))
  await terminarGravacao()
  expect(confirmar).toHaveBeenCalledTimes(3)

  // Como depois de o Talvim fechar: só o arquivo sabe dela, e ela não está entre as salvas.
  expect(canaisDasReceitas['receitas:listar']()).toEqual([])
  const { id = '', passos = [] } = gravacaoNaTela().rascunho ?? {}
  expect(passos).toMatchObject([{ acao: 'abrir' }, { acao: 'ler', nome: 'saldo' }])
  expect(await testarGravacao()).toMatchObject({ ok: true, dados: [{ valor: 'R$ 7,00' }] })
  expect(gravacaoNaTela()).toMatchObject({ testando: false, rascunho: { id, ultima: { ok: true } } })
  const teste = testarGravacao()
  await expect.poll(() => gravacaoNaTela().rascunho?.emCurso).toBeTruthy()
  expect(tirarPasso(1)).toBe(true)
  await teste
  expect(gravacaoNaTela().rascunho?.ultima).toBeUndefined()

  salvarReceita({ nome: 'Saldo', dominios: ['loja.com.br'], passos })
  expect(gravacaoNaTela()).toMatchObject({ passos: [], rascunho: undefined })
  apagarReceita('saldo')
})

test('uma correção só troca o alvo do passo remarcado, e o de uma leitura nunca por uma senha', async () => {
  const passos = [
    { acao: 'abrir', url: LOJA },
    { acao: 'ler', nome: 'preco', alvo: { coisa: 'sumiu' } },
  ]
  salvarReceita({ nome: 'Preço', dominios: ['loja.com.br'], passos })
  html =
    '<input id="s" type="password"><p>Açaí: <b id="novo">21,40</b></p><p><a href="https://parceira.com.br/">Parceira</a></p>'
  expect(await corrigirReceita('preco')).toMatchObject({ ok: true, receita: { id: 'preco' } })
  expect(avisos[0]).toMatchObject({ passos, corrigindo: null, receitaId: 'preco', nome: 'Preço' })

  const janela = await acharJanela()
  remarcarPasso(1)
  modoDaGravacao('clique')
  expect(avisos.at(-1)).toMatchObject({ corrigindo: null, modo: 'clique' })
  expect([remarcarPasso(-1), remarcarPasso(1)]).toEqual([false, true])
  await marcar(janela, '#s')
  await marcar(janela, '#novo')
  await linhas().toEqual(['Ler preco — o número, junto de «Açaí:»'])
  await janela.getByText('Parceira').click()
  await janela.getByText('Da parceira').click()
  expect(encerrarGravacao()).toMatchObject({
    passos: [{}, { acao: 'ler' }],
    dominios: ['loja.com.br', 'parceira.com.br'],
  })
})

test('a automação de uma versão anterior não roda nem se corrige, e é gravada de novo no lugar dela', async () => {
  const alvo = { texto: 'Ir', css: 'button' } as unknown as AlvoDoPasso
  const passos = [
    { acao: 'abrir', url: LOJA },
    { acao: 'clicar', alvo },
  ]
  salvarReceita({ nome: 'Antiga', dominios: ['loja.com.br'], passos })
  const motivo = expect.stringContaining('Grave-a de novo')
  expect(await executarSalva('antiga')).toMatchObject({ falhou: { passo: 0, motivo } })
  expect(await corrigirReceita('antiga')).toEqual({ ok: false, motivo })

  html = `<script>if (!document.cookie) { document.cookie = 'veio=1'; location.reload() }</script><p>Loja`
  expect(await gravarDeNovo('antiga')).toEqual({ ok: true })
  const janela = await acharJanela()
  const fio = await janela.context().newCDPSession(janela)
  await expect
    .poll(async () => JSON.stringify(await fio.send('DOM.getDocument', { depth: -1, pierce: true })))
    .toContain('Clique também no que já estiver escolhido, como a loja ou o mês.')
  await terminarGravacao()
  expect(gravacaoNaTela().rascunho).toMatchObject({
    noLugarDe: 'antiga',
    nome: 'Antiga',
    passos: [passos[0]],
  })
})

test.for([
  ['pelo gestor', (janela: Page) => janela.close()],
  ['pelo freio', pararTudo],
] as const)(
  'fechada a janela %s, a gravação espera o fim, e a próxima começa sem o login dela',
  async ([quem, fechar]) => {
    const cookie = `sessao=${encodeURIComponent(quem)}`
    const janela = await gravar(`<a href="/painel" onclick="document.cookie = '${cookie}'">Entrar</a>`)
    await janela.getByText('Entrar').click()
    await janela.getByText('Outra página').click()
    await linhas().toHaveLength(2)
    await fechar(janela)
    await expect.poll(() => remarcarPasso(0)).toBe(false)
    expect(await comecarGravacao(LOJA)).toEqual({ ok: false, motivo: 'já existe uma gravação aberta.' })
    expect(encerrarGravacao().passos).toHaveLength(3)

    await comecarGravacao(`${LOJA}painel`)
    const outra = await acharJanela()
    await outra.getByText('sem cookies').waitFor()
  },
)

test('o que impede uma gravação de começar é dito', async () => {
  const motivo = (texto: string) => ({ ok: false, motivo: expect.stringContaining(texto) })
  expect(await comecarGravacao('http://192.168.0.1/')).toEqual(motivo('rede interna'))
  expect(await corrigirReceita('nenhuma')).toEqual(motivo('automação não encontrada.'))

  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(scripts, 'lerScript').mockRejectedValue(new Error('sem o arquivo'))
  const duas = await Promise.all([comecarGravacao(LOJA), comecarGravacao(LOJA)])
  expect(duas).toEqual([{ ok: true }, motivo('já existe')])
  expect(avisos[0]?.erro).toContain('dentro da página (sem o arquivo). Feche a janela')

  configurarNavegacao(false)
  expect(await comecarGravacao(LOJA)).toEqual(motivo('está desligada'))
})

test('um teclado de senha não se grava, e o gestor fica sabendo na hora', async () => {
  const janela = await gravar([...'7391046285'].map((tecla) => `<button>${tecla}</button>`).join(''))
  const fio = await janela.context().newCDPSession(janela)
  for (const tecla of '7391') await janela.getByRole('button', { name: tecla }).click()
  await expect
    .poll(async () => JSON.stringify(await fio.send('DOM.getDocument', { depth: -1, pierce: true })))
    .toContain('Este teclado não dá para gravar')
  await linhas().toEqual(['Digitar no teclado de senha do site — isto não dá para repetir'])
  expect(encerrarGravacao().passos).toEqual([{ acao: 'abrir', url: LOJA }, { acao: 'teclado' }])
})

test('o que o site faz com o Enter é gravado: com um botão, o clique nele; sem um, a própria tecla', async () => {
  const janela =
    await gravar(`<form onsubmit="return false"><input id="busca" title="O que você procura?"><button>Buscar</button></form>
    <input id="senha" type="password" onkeydown="if (event.key === 'Enter') this.remove()">`)
  await janela.focus('#busca')
  await janela.keyboard.type('açaí\n')
  await janela.focus('#senha')
  await janela.keyboard.type(`${SENHA}\n`)
  await linhas().toEqual([
    'Digitar "açaí" em "O que você procura?"',
    'Clicar em "Buscar"',
    'Digitar a senha guardada e apertar Enter',
  ])
})

test('a lupa que abre o campo de mesmo nome é um passo, e o clique no próprio campo não', async () => {
  const janela = await gravar(`<header>
    <button aria-label="Buscar" onclick="campo.hidden = false"><svg width="20" height="20"><path d="M0 0h9" /></svg></button>
    <input id="campo" placeholder="Buscar" hidden><input type="submit" value="Buscar"></header>`)
  await janela.locator('button').click()
  await janela.getByPlaceholder('Buscar').click()
  await janela.keyboard.type('açaí')
  await linhas().toEqual([expect.stringMatching(/^Clicar em "Buscar", n/), 'Digitar "açaí" em "Buscar"'])
  await janela.locator('[type=submit]').click()
  await janela.getByPlaceholder('Buscar').pressSequentially('mel')
  await linhas().toHaveLength(4)
  expect(await executarReceita({ ...encerrarGravacao(), parametros: [] })).toMatchObject({ ok: true })
})

test('um download não fica na gravação, e o gestor sabe na hora; a linha que ele escolhe, sim', async () => {
  const janela = await gravar(`<a href="/nota.pdf">Baixar</a>
    <table><tr><th>Dia<th>Total<th></tr><tr><td>Hoje<td class="v">9,00<td><a href="#h">Ver</a></tr>
    <tr><td>Ontem<td>8,00<td><a href="#o">Ver</a></tr></table>`)
  const fio = await janela.context().newCDPSession(janela)
  await janela.getByText('Ver').first().click()
  await janela.getByText('Baixar').click()
  await expect
    .poll(async () => JSON.stringify(await fio.send('DOM.getDocument', { depth: -1, pierce: true })))
    .toContain('não guarda arquivos')
  modoDaGravacao('leitura')
  await marcar(janela, '.v')
  await marcada().toBe('9,00')
  const naBarra = expect.poll(async () =>
    JSON.stringify(await fio.send('DOM.getDocument', { depth: -1, pierce: true })),
  )
  await naBarra.toContain('O Talvim espera a sua resposta')
  const escolhas = gravacaoNaTela().leitura?.alvo.opcoes ?? []
  expect([escolherQual(null, escolhas.length - 1), escolherQual(1, 99)]).toEqual([true, false])
  nomearLeitura('total')
  await naBarra.not.toContain('O Talvim espera a sua resposta')
  await linhas().toEqual([
    'Clicar em "Ver", na linha de «Hoje»',
    'Ler total — o número, na primeira linha, coluna «Total»',
  ])
  expect(escolherQual(1, escolhas.length - 1)).toBe(true)
  await linhas().toContain('Clicar em "Ver", na primeira linha')
  expect([tirarPasso(0), tirarPasso(1)]).toEqual([false, true])
  await linhas().toEqual(['Ler total — o número, na primeira linha, coluna «Total»'])
})

test('o que uma automação não alcança é dito na janela, e a página de um quadro se abre nela', async () => {
  const janela = await gravar(`<button onclick="window.open('/outra', '', 'noopener')">Abrir</button>
    <ul><li>18,90<li>7,00<li>5,00</ul><iframe></iframe>`)
  const fio = await janela.context().newCDPSession(janela)
  // O recado fica fora do alcance da página, e do playwright.
  const recados = async () => JSON.stringify(await fio.send('DOM.getDocument', { depth: -1, pierce: true }))
  await janela.getByText('Abrir').click()
  await expect.poll(recados).toContain('O site quis abrir outra janela')
  await janela.evaluate(`document.querySelector('iframe').src = 'https://parceira.com.br/'`)
  modoDaGravacao('leitura')
  await marcar(janela, 'li:nth-of-type(2)')
  await expect.poll(recados).toContain('Nada na página distingue este')
  modoDaGravacao('clique')
  await janela.frameLocator('iframe').getByRole('button').click()
  await expect.poll(recados).toContain('não é gravado')
  modoDaGravacao('leitura')
  await expect.poll(() => janela.evaluate('document.activeElement.localName')).toBe('body')
  await janela.frameLocator('iframe').getByRole('button').click()
  await expect.poll(() => janela.url()).toBe('https://parceira.com.br/')
  await expect.poll(recados).toContain('marque o dado de novo')
  await marcar(janela, 'button')
  await marcada().toBe('Da parceira')
  await linhas().toEqual(['Clicar em "Abrir"', 'Abrir a página que está encaixada nesta'])
})

test('na tela de um notebook, a janela cabe, e a barra dela faz tudo sem virar um passo nem obedecer à página', async () => {
  const tela = await abrirTela('1093x614')
  vi.stubEnv('DISPLAY', tela.nome)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    tela.fechar()
  })
  const janela = await gravar(`<button onclick="aviso.showModal()">Preços</button>
    <dialog id="aviso" onclick="this.title = 'clicado'">Açaí <b class="v">18,90</b></dialog>
    <script>onload = () => setTimeout(() => {
      const barra = document.documentElement.lastElementChild
      const { left, right, top, bottom } = barra.getBoundingClientRect()
      for (let clientX = left; clientX < right; clientX += 9)
        barra.dispatchEvent(new MouseEvent('click', { clientX, clientY: (top + bottom) / 2, detail: 1, bubbles: true }))
      barra.remove()
    }, 500)</script>`)
  expect(
    await janela.evaluate(
      'screenX >= 0 && screenY >= 0 && screenX + outerWidth <= 1093 && screenY + outerHeight <= 614',
    ),
  ).toBe(true)

  await janela.getByText('Preços').click()
  await apertarNaBarra(janela, 'Mover')
  await apertarNaBarra(janela, 'Marcar leitura')
  await expect.poll(() => gravacaoNaTela().modo).toBe('leitura')
  await marcar(janela, '.v')
  await marcada().toBe('18,90')
  nomearLeitura('preco')
  await apertarNaBarra(janela, 'Voltar a gravar cliques')
  await expect.poll(() => gravacaoNaTela().modo).toBe('clique')
  expect(await janela.evaluate('aviso.title')).toBe('')
  expect(gravacaoNaTela().gravando).toBe(true)
  await janela.reload()
  await apertarNaBarra(janela, 'Terminei')
  // Esteja o Talvim na tela que estiver.
  await expect.poll(() => avisos.at(-1)?.gravando).toBe(false)
  expect(idas.at(-1)).toEqual({ tela: 'configuracoes', onde: 'automacoes' })
  await linhas().toEqual(['Clicar em "Preços"', 'Ler preco — o número, junto de «Açaí»', `Abrir ${LOJA}`])
})
