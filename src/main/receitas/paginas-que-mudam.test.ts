import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { acharNavegador } from '#main/plataforma/navegadores/navegador-instalado'
import { lerScript, nomeNaPagina } from '#main/plataforma/navegadores/scripts-das-paginas'
import { diaLocal } from '#shared/dias'
import type { OutraEscolha, RecadoDoGravador, RespostaDoTocador } from '#shared/na-pagina'
import {
  type AlvoDoPasso,
  aceitarResposta,
  escritosNoAlto,
  exigirNoAlto,
  type ModoDaGravacao,
  nomeDaEscolha,
  type PassoDaReceita,
} from '#shared/receitas'

/**
 * Cada página é gravada com um clique de verdade em `aqui`, e repetida na de outro dia. A linha é a que o gestor
 * escolheu; vazia, vale o palpite.
 */
type Par = [caso: string, linha: string, gravada: string, hoje: string, esperado: string]

const NA_PAGINA = nomeNaPagina('receitas')
const HOJE = '2026-12-28'

let navegador: Browser
let pagina: Page
let script: string
/** O que a repetição de um passo conta à do seguinte. */
let nomes: OutraEscolha[] = []
beforeAll(async () => {
  script = await lerScript('receitas')
  navegador = await chromium.launch({ executablePath: acharNavegador() })
  pagina = await navegador.newPage()
})
afterAll(() => navegador.close())

async function abrir(html: string): Promise<void> {
  await pagina.setContent(`<!doctype html>${html}`)
  await pagina.evaluate(script)
}

async function gravar(
  html: string,
  modo: ModoDaGravacao,
  hoje = HOJE,
): Promise<RecadoDoGravador | undefined> {
  await abrir(html)
  await pagina.evaluate(`recados = []; ${NA_PAGINA}.ligarGravador((texto) => recados.push(JSON.parse(texto)), '${hoje}')
    ${NA_PAGINA}.mudarModo('${modo}')`)
  await pagina.locator('[aqui]').click({ position: { x: 4, y: 6 } })
  return (await pagina.evaluate<RecadoDoGravador[]>('recados')).at(-1)
}

/** O que foi lido e onde estava, o que foi clicado ou a falha. */
async function repetir(html: string, acao: string, alvo: AlvoDoPasso, hoje = HOJE): Promise<string> {
  await abrir(html)
  await pagina.evaluate(`tocado = ''; for (const tipo of ['click', 'input']) addEventListener(tipo, ({ target }) => {
    tocado ||= target.closest('[certo]') ? 'certo' : 'ERRADO: ' + target.outerHTML
  }, true)`)
  const ordem = JSON.stringify({ acao, alvo, valor: 'x', segredo: false, host: '', hoje, nomes })
  const resposta = await pagina.evaluate<RespostaDoTocador>(`${NA_PAGINA}.tocar(${ordem})`)
  nomes = (resposta.ok && resposta.nomes) || []
  if (!resposta.ok && resposta.falha === 'outra-escolha') {
    const { antes = '', agora = '' } = resposta.escolha ?? {}
    return `estava ${antes}, e agora ${agora}`
  }
  if (!resposta.ok) return resposta.falha
  return resposta.valor ? `${resposta.valor} — ${resposta.lugar}` : pagina.evaluate<string>('tocado')
}

function escolher(alvo: AlvoDoPasso, linha: string): AlvoDoPasso {
  const qual = linha ? alvo.opcoes?.find((opcao) => nomeDaEscolha(opcao) === linha) : alvo.qual
  expect(linha && !qual ? alvo.opcoes : []).toEqual([])
  return { ...alvo, qual }
}

const tabela = (titulos: string[], ...linhas: string[][]) =>
  `<table><tr><th>${titulos.join('<th>')}</tr>${linhas.map((celulas) => `<tr><td>${celulas.join('<td>')}</tr>`).join('')}</table>`
const vendas = (...linhas: string[][]) => tabela(['Dia', 'Pedidos', 'Total', ''], ...linhas)
const cartoes = (...itens: string[][]) =>
  `<main>${itens.map((textos) => `<div class="cartao">${textos.join('')}</div>`).join('')}</main>`
const cafe = (preco: string, botao = '<button>Comprar</button>') => [
  '<h3>Café</h3>',
  `<p>${preco}</p>`,
  botao,
]
const ACUCAR = ['<h3>Açúcar</h3>', '<p><b>R$ 4,50</b></p>', '<button>Comprar</button>']
const produto = (preco: string, contagem = 38) =>
  `<h1>Farinha 25 kg</h1><p>(${contagem} avaliações)</p><div>${preco}</div><p>120 em estoque</p>`
const conta = (...valores: [string, string][]) =>
  `<h2>Conta</h2><dl>${valores.map(([rotulo, valor]) => `<dt>${rotulo}<dd>${valor}`).join('')}</dl>`

const abas = (escolhida: string, ...nomes: string[]) =>
  `<div>${nomes.map((nome) => `<button role="tab" aria-selected="${nome === escolhida}">${nome}</button>`).join('')}</div>`
const media = (valor: string) => `<p>Média</p><p>${valor}</p>`
const saldo = (valor: string) => `<p>Saldo</p><p>${valor}</p>`
const NOTA = '<b aqui>8,5</b>'
const lista = (escolhida: string, ...nomes: string[]) =>
  `<select>${nomes.map((nome) => `<option ${nome === escolhida ? 'selected' : ''}>${nome}`).join('')}</select>`
/** Uma tabela sem nada que a diga: só caixas. */
const grade = (...linhas: string[][]) =>
  `<div>${linhas.map((celulas) => `<div style="display: grid; grid-template-columns: repeat(3, 1fr)"><div>${celulas.join('</div><div>')}</div></div>`).join('')}</div>`
/** Todas as células são irmãs, e só o lugar delas na tela diz a linha. */
const gradeSemLinhas = (...linhas: string[][]) =>
  `<div style="display: grid; grid-template-columns: repeat(${linhas[0]?.length}, 1fr)">${linhas.map((celulas) => `<div>${celulas.join('</div><div>')}</div>`).join('')}</div>`
const pedidos = (...linhas: string[][]) =>
  linhas
    .map(([nome, itens, situacao]) => `<div><div><b>${nome}</b><p>${itens}</p></div>${situacao}</div>`)
    .join('')
/** Só a seta do mouse diz que se clicam: a página escuta a lista toda. */
const escutados = (marca: string, ...textos: string[]) =>
  `<div class="pedido" style="cursor: pointer" ${marca}><p>${textos.join('</p><p>')}</p></div>`
const contas = (...meses: string[][]) =>
  meses
    .map(([mes, dia, valor], i) => {
      const campos = [`Vencimento</p><p>${dia}`, `Valor</p><p>${valor}`, 'Multa</p><p>R$ 0,00']
      const nivel = i === 0 ? 'h2' : 'h3'
      return `<section><${nivel}>Conta de ${mes}</${nivel}><div><div><p>${campos.join('</p></div><div><p>')}</p></div></div></section>`
    })
    .join('')
const conversas = (...linhas: string[][]) =>
  `<ul>${linhas.map(([nome, dita]) => `<li><div><div><span>${nome}</span><i>hoje</i></div><div>${dita}</div></div>`).join('')}</ul>`

test.for<Par>([
  [
    'o site abriu outro aluno',
    '',
    abas('Maria', 'Maria', 'João', 'Ana') + media(NOTA),
    abas('João', 'Ana', 'João', 'Maria') + media('4,0'),
    'estava Maria, e agora João',
  ],
  [
    'a mesma loja, de um mês que o site muda sozinho',
    '',
    lista('Centro', 'Centro', 'Praia') + lista('Dezembro', 'Novembro', 'Dezembro') + media(NOTA),
    lista('Centro', 'Centro', 'Praia') + lista('Janeiro', 'Dezembro', 'Janeiro') + media('4,0'),
    '4,0 — Centro · Janeiro › Média',
  ],
  [
    'no alto do site, o botão mostra outra loja',
    '',
    `<header>Painel <button>Centro</button></header>${media(NOTA)}`,
    `<header>Painel <button>Praia</button></header>${media('4,0')}`,
    'estava Centro, e agora Praia',
  ],
  [
    'no alto do site há outro anúncio',
    '',
    `<header>Painel <b>Retire na loja</b></header>${media(NOTA)}`,
    `<header>Painel <b>Semana do cliente</b></header>${media('4,0')}`,
    '4,0 — Média',
  ],
  [
    'a situação de um pedido, em linhas de dois andares',
    'a linha de «Marina»',
    pedidos(['Marina', '2 itens', '<i aqui>Em preparo</i>'], ['Carlos', '1 item', '<i>Entregue</i>']),
    pedidos(['Bia', '3 itens', '<i>Novo</i>'], ['Marina', '2 itens', '<i>Saiu</i>']),
    'Saiu — Marina',
  ],
  [
    'um valor sob uma data, que muda todo mês',
    '',
    '<p>Vencimento <b>08/08</b></p><p>Valor <b aqui>R$ 588,30</b></p><p>Multa <b>R$ 0,00</b></p>',
    '<p>Vencimento <b>08/09</b></p><p>Valor <b>R$ 611,20</b></p><p>Multa <b>R$ 3,00</b></p>',
    'R$ 611,20 — Valor',
  ],
  [
    'o vencimento ao lado não diz que valor é, e no mês seguinte está na conta anterior',
    '',
    contas(['agosto', '20/08', '<b aqui>R$ 588,30</b>'], ['julho', '20/07', 'R$ 560,77']),
    contas(['setembro', '20/09', 'R$ 602,15'], ['agosto', '20/08', 'R$ 588,30']),
    'R$ 602,15 — Conta de setembro › Conta de setembro · Vencimento · 20/09 · Valor · Multa',
  ],
  [
    'dois rótulos em cada linha da tabela, e uma data acima dele',
    '',
    '<table><tr><th>Emissão<td>01/08<th>Vence<td>29/08<tr><th>Bruto<td>R$ 9,00<th>Líquido<td aqui>R$ 8,00</table>',
    '<table><tr><th>Emissão<td>01/09<th>Vence<td>29/09<tr><th>Bruto<td>R$ 7,00<th>Líquido<td>R$ 6,00</table>',
    'R$ 6,00 — Líquido',
  ],
  [
    'na linha dela só ficou o desconto',
    'a linha de «Ana»',
    cartoes(
      ['<b>Leo</b>', '<p>Total <i>R$ 7,00</i></p>'],
      ['<b>Ana</b>', '<p>Total <i aqui>R$ 9,00</i></p>'],
    ),
    cartoes(['<b>Leo</b>', '<p>Total <i>R$ 7,00</i></p>'], ['<b>Ana</b>', '<p>Desconto <i>R$ 1,00</i></p>']),
    'nao-achei',
  ],
  [
    'o título conta o que há na página',
    '',
    `<h1>Você tem 2 carros aqui</h1>${saldo('<b aqui>R$ 5,00</b>')}`,
    `<h1>Você tem 3 carros aqui</h1>${saldo('R$ 6,00')}`,
    'R$ 6,00 — Você tem 3 carros aqui › Saldo',
  ],
  [
    'ao lado da mensagem há um contador novo',
    'a linha de «Ana»',
    conversas(['Ana', '<span aqui>Pode vir?</span>'], ['Leo', '<span>Obrigado</span>']),
    conversas(['Leo', '<span>Obrigado</span>'], ['Ana', '<span>Já saiu</span><i>3</i>']),
    'Já saiu — Ana · hoje',
  ],
  [
    'antes do primeiro título há uma lista que se clica',
    '',
    `<main>${escutados('', 'Ana', 'Pode vir?')}${escutados('', 'Leo', 'Oi')}</main><h2>Caixa</h2>${saldo('<b aqui>R$ 5,00</b>')}`,
    `<main>${escutados('', 'Ana', 'Já saiu')}${escutados('', 'Leo', 'Oi')}</main><h2>Caixa</h2>${saldo('R$ 6,00')}`,
    'R$ 6,00 — Caixa › Saldo',
  ],
  [
    'o rótulo vem depois do número, e há um novo',
    '',
    '<p>28</p><p>Pedidos</p><p aqui>R$ 12,00</p><p>Vendas</p><p>R$ 4,00</p><p>Média</p>',
    '<p>41</p><p>Pedidos</p><p>R$ 3,00</p><p>Gorjetas</p><p>R$ 20,00</p><p>Vendas</p><p>R$ 5,00</p><p>Média</p>',
    'R$ 20,00 — Vendas',
  ],
  [
    'o número dele sumiu, e ao lado há outro',
    '',
    '<ul><li>Perguntas <b aqui>3</b><li>Reclamações <b>2</b></ul>',
    '<ul><li>Perguntas<li>Reclamações <b>2</b></ul>',
    'nao-achei',
  ],
  [
    'o texto dele ainda não veio, e o que vem depois não passa por ele',
    '',
    '<dl><dt>Rastreio<dd aqui>BR123456789BR<dt>Transportadora<dd>Veloz</dl>',
    '<dl><dt>Rastreio<dd><dt>Transportadora<dd>Veloz</dl>',
    'nao-achei',
  ],
  [
    'um texto com outro embaixo, que também muda',
    '',
    '<h3>Próxima entrega</h3><p aqui>14/08 entre 8h e 12h</p><p>Motorista a definir</p>',
    '<h3>Próxima entrega</h3><p>Hoje, entre 14h e 18h</p><p>Motorista: Jair</p>',
    'Hoje, entre 14h e 18h — Próxima entrega',
  ],
  [
    'a coluna de uma grade de caixas, pelo título',
    '',
    grade(['Item', '1º Bim', '2º Bim'], ['Sal', '10', '<b aqui>3,00</b>'], ['Arroz', '5', '9,00']),
    grade(['Item', '2º Bim', '3º Bim'], ['Arroz', '5', '9,00'], ['Sal', '10', '4,00']),
    '10 — Sal › 2º Bim',
  ],
  [
    'de uma grade em que as linhas não têm um elemento delas',
    '',
    gradeSemLinhas(
      ['Moeda', '<b>Compra</b>', '<b>Venda</b>'],
      ['Dólar', '5,21', '<i aqui>5,38</i>'],
      ['Euro', '6,01', '6,02'],
    ),
    gradeSemLinhas(
      ['Moeda', '<b>Venda</b>', '<b>Compra</b>'],
      ['Euro', '6,12', '6,11'],
      ['Dólar', '5,46', '<i>5,27</i>'],
    ),
    '5,46 — Dólar › Venda',
  ],
  [
    'de uma grade sem títulos, que ganhou uma coluna',
    '',
    '<ul><li><i>Sal</i> <i>10</i> <i aqui>3,00</i><li><i>Arroz</i> <i>5</i> <i>9,00</i></ul>',
    '<ul><li><i>Sal</i> <i>10</i> <i>2,00</i> <i>3,00</i><li><i>Arroz</i> <i>5</i> <i>8,00</i> <i>9,00</i></ul>',
    'nao-achei',
  ],
  [
    'a linha de hoje, e não a que tem o número de ontem',
    '',
    vendas(['Hoje', '30 vendas', '<b aqui>R$ 900,00</b>'], ['Ontem', '25 vendas', 'R$ 800,00']),
    vendas(['Hoje', '3 vendas', '<b>R$ 100,00</b>'], ['Ontem', '30 vendas', 'R$ 900,00']),
    'R$ 100,00 — Hoje › Total',
  ],
  [
    'de uma lista por data, a mais nova',
    '',
    vendas(['dom, 27/12', '9', '<b aqui>50,00</b>'], ['sáb, 26/12', '8', '40,00']),
    vendas(['seg, 28/12', '1', '5,00'], ['dom, 27/12', '9', '50,00'], ['sáb, 26/12', '8', '40,00']),
    '5,00 — seg, 28/12 › Total',
  ],
  [
    'da mesma lista, a do dia escolhido',
    'a linha de «dom, 27/12»',
    vendas(['dom, 27/12', '9', '<b aqui>50,00</b>'], ['sáb, 26/12', '8', '40,00']),
    vendas(['seg, 28/12', '1', '5,00'], ['dom, 27/12', '9', '51,00'], ['sáb, 26/12', '8', '40,00']),
    '51,00 — dom, 27/12 › Total',
  ],
  [
    'a coluna pelo título, onde quer que ela esteja',
    '',
    tabela(
      ['Praça', 'À vista', '30 dias'],
      ['Belém', '<i aqui>310,00</i>', '315,00'],
      ['Acará', '300,00', '305,00'],
    ),
    tabela(['Praça', '30 dias', 'À vista'], ['Acará', '306,00', '301,00'], ['Belém', '318,00', '312,00']),
    '312,00 — Belém › À vista',
  ],
  [
    'o produto de outra embalagem é outra linha',
    '',
    tabela(['Produto', 'Peso', 'Preço'], ['Açaí', '1 kg', '20,00'], ['Açaí', '5 kg', '<i aqui>92,00</i>']),
    tabela(['Produto', 'Peso', 'Preço'], ['Açaí', '1 kg', '21,00'], ['Cupuaçu', '5 kg', '80,00']),
    'nao-achei',
  ],
  [
    'a lista de hoje está vazia, e há outra igual',
    'a primeira linha',
    `<h2>Em aberto</h2>${vendas(['10/01', 'Luz', '<b aqui>90,00</b>'])}<h2>Pagas</h2>${vendas(['10/12', 'Luz', '80,00'])}`,
    `<h2>Em aberto</h2><p>Nada.</p><h2>Pagas</h2>${vendas(['10/01', 'Luz', '90,00'], ['10/12', 'Luz', '80,00'])}`,
    'nao-achei',
  ],
  [
    'a seção dele saiu, e só resta a de outra loja',
    'a linha de «Pix»',
    `<h2>Centro</h2>${vendas(['Pix', '1', '5,00'])}<h2>Praia</h2>${vendas(['Pix', '2', '<b aqui>9,00</b>'])}`,
    `<h2>Centro</h2>${vendas(['Pix', '1', '5,00'])}`,
    'nao-achei',
  ],
  [
    'das seções por dia, a de hoje',
    '',
    `<h3>Segunda, 28 de dezembro</h3>${saldo('<b aqui>5,00</b>')}<h3>Domingo, 27 de dezembro</h3>${saldo('6,00')}`,
    `<h3>Terça, 29 de dezembro</h3>${saldo('7,00')}<h3>Segunda, 28 de dezembro</h3>${saldo('5,00')}`,
    '5,00 — Segunda, 28 de dezembro › Saldo',
  ],
  [
    'na primeira linha, o valor, e não o nome ao lado dele',
    'a primeira linha',
    '<ul><li><span>Ana</span> <span aqui>R$ 5,00</span><li><span>Leo</span> <span>R$ 6,00</span></ul>',
    '<ul><li><span>Bia</span> <span>R$ 7,00</span><li><span>Ana</span> <span>R$ 5,00</span></ul>',
    'R$ 7,00 — Bia',
  ],
  [
    'o cartão entrou em promoção e mudou de lugar',
    '',
    cartoes(cafe('<b aqui>R$ 18,90</b>'), ACUCAR),
    cartoes(ACUCAR, cafe('<s>R$ 18,90</s> <b>R$ 15,<sup>90</sup></b>')),
    'R$ 15,90 — Café',
  ],
  [
    'o cartão ficou sozinho',
    '',
    cartoes(cafe('<b aqui>R$ 18,90</b>'), ACUCAR),
    cartoes(cafe('<b>R$ 19,90</b>')),
    'R$ 19,90 — Café',
  ],
  [
    'a linha de um cartão que tem várias',
    '',
    cartoes(
      ['<p>Posto Sol</p>', '<p>Etanol <b aqui>4,20</b></p>'],
      ['<p>Posto Lua</p>', '<p>Etanol <b>4,30</b></p>'],
    ),
    cartoes(
      ['<p>Posto Lua</p>', '<p>Etanol <b>4,40</b></p>'],
      ['<p>Posto Sol</p>', '<p>Etanol <b>4,10</b></p>'],
    ),
    '4,10 — Posto Sol · Etanol',
  ],
  [
    'fora de uma lista, as contagens mudam',
    '',
    produto('<b aqui>R$ 189,00</b>'),
    produto('<b>R$ 195,00</b>', 41),
    'R$ 195,00 — Farinha 25 kg',
  ],
  [
    'a parcela vem antes do preço',
    '',
    produto('<b aqui>R$ 189,00</b>'),
    produto('<p>10x de R$ 18,90</p><b>R$ 189,00</b>'),
    'R$ 189,00 — Farinha 25 kg',
  ],
  [
    'há dois preços, e nada diz qual é',
    '',
    produto('<b aqui>R$ 189,00</b>'),
    produto('<b>R$ 170,00</b> <b>R$ 189,00</b>'),
    'repetido',
  ],
  [
    'há um valor novo acima do dele',
    '',
    conta(['Saldo', '<b aqui>R$ 10,00</b>'], ['A receber', '<b>R$ 20,00</b>']),
    conta(['Bloqueado', '<b>R$ 5,00</b>'], ['Saldo', '<b>- R$ 11,00</b>'], ['A receber', '<b>R$ 20,00</b>']),
    '- R$ 11,00 — Conta › Saldo',
  ],
  [
    'o valor dele saiu',
    '',
    conta(['Saldo', '<b aqui>R$ 10,00</b>'], ['A receber', '<b>R$ 20,00</b>']),
    conta(['Bloqueado', '<b>R$ 5,00</b>'], ['A receber', '<b>R$ 20,00</b>']),
    'nao-achei',
  ],
  [
    'o título é de outra coisa',
    '',
    '<h1>Em trânsito</h1><p class="dia">Chega <b aqui>30/12</b></p>',
    '<h1>Saiu para entrega</h1><p class="dia">Chega <b>28/12</b></p>',
    'nao-achei',
  ],
  [
    'o primeiro nome, que só tem um preço ao lado',
    'a primeira linha',
    tabela(['Fornecedor', 'Preço'], ['<i aqui>Sol</i>', '29,50'], ['Lua', '30,20']),
    tabela(['Fornecedor', 'Preço'], ['Lua', '28,75'], ['Sol', '33,10']),
    'Lua — Fornecedor',
  ],
  [
    'sob o título do dia',
    '',
    '<h2>Agenda</h2><h3>Dia 28</h3><p><b aqui>7</b> <i>clientes</i></p>',
    '<h2>Agenda</h2><h3>Dia 29</h3><p><b>11</b> <i>clientes</i></p>',
    '11 — Agenda › Dia 29 › clientes',
  ],
  [
    'o mês da coluna já não está na tabela',
    '',
    tabela(['Nome', 'Out/26', 'Nov/26'], ['Ana', '<i aqui>25,00</i>', '26,00'], ['Leo', '2,00', '3,00']),
    tabela(['Nome', 'Nov/26', 'Dez/26'], ['Ana', '26,00', '27,00'], ['Leo', '3,00', '4,00']),
    'sem-dia',
  ],
  [
    'há outra linha com o mesmo nome',
    '',
    '<ul><li><b>Ana</b> <i aqui>R$ 5,00</i><li><b>Leo</b> <i>R$ 6,00</i></ul>',
    '<ul><li><b>Ana</b> <i>R$ 7,00</i><li><b>Ana</b> <i>R$ 8,00</i><li><b>Leo</b> <i>R$ 6,00</i></ul>',
    'repetido',
  ],
  [
    'o site escondeu o número',
    '',
    conta(['Saldo', '<b aqui>R$ 10,00</b>'], ['A receber', '<b>R$ 20,00</b>']),
    conta(['Saldo', '<b>••••</b>'], ['A receber', '<b>R$ 20,00</b>']),
    'nao-achei',
  ],
  [
    'uma tabela sem títulos ganhou uma coluna',
    '',
    '<table><tr><td>Sal<td>3,00<tr><td>Arroz<td aqui>25,00</table>',
    '<table><tr><td>Sal<td>2,00<td>3,00<tr><td>Arroz<td>24,00<td>25,00</table>',
    'repetido',
  ],
  [
    'a linha acima do total',
    'a penúltima linha',
    vendas(['Ana', '1', '5,00'], ['Leo', '1', '<b aqui>6,00</b>'], ['Total', '2', '11,00']),
    vendas(['Ana', '1', '5,00'], ['Leo', '1', '6,00'], ['Bia', '1', '7,00'], ['Total', '3', '18,00']),
    '7,00 — Bia › Total',
  ],
  [
    'o preço ganhou um "de" e um "por"',
    '',
    cartoes(cafe('<b aqui>R$ 18,90</b>'), ACUCAR),
    cartoes(cafe('De <b>R$ 18,90</b> por <b>R$ 15,90</b>'), ACUCAR),
    'repetido',
  ],
  [
    'o selo de oferta passou para outro produto',
    '',
    '<ul><li><i>Oferta</i> <b>Café</b> <b aqui>R$ 9,00</b><li><b>Sal</b> <b>R$ 2,00</b><li><b>Chá</b> <b>R$ 3,00</b></ul>',
    '<ul><li><b>Café</b> <b>R$ 9,50</b><li><b>Sal</b> <b>R$ 2,00</b><li><i>Oferta</i> <b>Chá</b> <b>R$ 2,50</b></ul>',
    'R$ 9,50 — Café',
  ],
  [
    'o tamanho do mesmo sabor, em grupos que trocaram de lugar',
    '',
    tabela(
      ['Pizza', 'Preço'],
      ['Calabresa'],
      ['Média', '40,00'],
      ['Grande', '<i aqui>55,00</i>'],
      ['Portuguesa'],
      ['Média', '45,00'],
      ['Grande', '60,00'],
    ),
    tabela(
      ['Pizza', 'Preço'],
      ['Portuguesa'],
      ['Média', '46,00'],
      ['Grande', '61,00'],
      ['Calabresa'],
      ['Média', '41,00'],
      ['Grande', '56,00'],
    ),
    '56,00 — Grande · Calabresa › Preço',
  ],
  [
    'a marca em uma célula de várias linhas, e a dele saiu',
    '',
    `<table><tr><th>Marca<th>Tamanho<th>Preço<tr><td rowspan=2>Cola<td>Lata<td>3,00<tr><td>2 L<td aqui>9,00<tr><td rowspan=2>Uva<td>Lata<td>4,00<tr><td>1 L<td>5,00</table>`,
    `<table><tr><th>Marca<th>Tamanho<th>Preço<tr><td>Cola<td>Lata<td>3,00<tr><td rowspan=2>Uva<td>Lata<td>4,00<tr><td>2 L<td>10,00</table>`,
    'nao-achei',
  ],
  [
    'a coluna certa de uma tabela com grupos',
    '',
    tabela(
      ['Item', 'Atacado', 'Varejo'],
      ['Bebidas'],
      ['Suco', '4,00', '<i aqui>5,00</i>'],
      ['Chá', '2,00', '3,00'],
    ),
    tabela(
      ['Item', 'Atacado', 'Clube', 'Varejo'],
      ['Bebidas'],
      ['Suco', '4,10', '4,50', '5,10'],
      ['Chá', '2,00', '2,50', '3,00'],
    ),
    '5,10 — Suco › Varejo',
  ],
  [
    'o total embaixo da tabela, que mudou de colunas',
    '',
    `${vendas(['Ana', '1', '5,00'], ['Leo', '1', '6,00'])}<p>A receber <b aqui>11,00</b></p>`,
    `${tabela(['Cliente', 'Itens', 'Valor', ''], ['Ana', '1', '5,00'], ['Leo', '1', '7,00'])}<p>A receber <b>12,00</b></p>`,
    '12,00 — A receber',
  ],
  [
    'entre duas datas da mesma linha, a segunda',
    '',
    '<ul><li><b>Ana</b> <i>10/08</i> <i aqui>12/08</i><li><b>Leo</b> <i>11/08</i> <i>13/08</i></ul>',
    '<ul><li><b>Ana</b> <i>14/08</i> <i>15/08</i><li><b>Leo</b> <i>11/08</i> <i>13/08</i></ul>',
    '15/08 — Ana · 14/08',
  ],
  [
    'a última linha, acima de um rodapé novo',
    'a última linha',
    '<table><tr><td>Ana<td>5,00<tr><td>Leo<td aqui>6,00</table>',
    '<table><tr><td>Ana<td>5,00<tr><td>Bia<td>7,00<tfoot><tr><td>Média<td>6,00<tr><td>Total<td>12,00</table>',
    '7,00 — Bia',
  ],
])('uma leitura: %s', async ([, linha, gravada, hoje, esperado]) => {
  const recado = await gravar(gravada, 'leitura')
  if (recado?.tipo !== 'leitura') throw new Error('Nada foi marcado.')
  expect(recado.elemento.repetido).toBe(false)
  expect(await repetir(hoje, 'ler', escolher(recado.elemento.alvo, linha))).toBe(esperado)
})

const ver = (marca = '') => `<button ${marca}>Ver</button>`
const menu = (...itens: string[]) =>
  `<ul>${itens.map((item) => `<li><a href="#" ${item}</a></li>`).join('')}</ul>`
const icone = (traco: string, marca = '') =>
  `<button ${marca}><svg width=20 height=20><path d="${traco}"/></svg></button>`
const pergunta = (titulo: string, marca = '') =>
  `<dialog open><h3>${titulo}</h3><button ${marca}>Confirmar</button></dialog>`
const horarios = (...horas: string[]) => horas.map((hora) => `<button ${hora}</button>`).join('')

test.for<Par>([
  [
    'o da linha de hoje',
    '',
    vendas(['Hoje', '30', '9,00', ver('aqui')], ['Ontem', '25', '8,00', ver()]),
    vendas(['Hoje', '3', '1,00', ver('certo')], ['Ontem', '30', '9,00', ver()]),
    'certo',
  ],
  [
    'há outra linha com o mesmo nome',
    '',
    vendas(['Ana', '30', '9,00', ver('aqui')], ['Leo', '25', '8,00', ver()]),
    vendas(['Ana', '31', '9,50', ver()], ['Ana', '7', '2,00', ver()], ['Leo', '25', '8,00', ver()]),
    'repetido',
  ],
  [
    'o da primeira linha',
    'a primeira linha',
    vendas(['Ana', '30', '9,00', ver('aqui')], ['Leo', '25', '8,00', ver()]),
    vendas(['Bia', '3', '1,00', ver('certo')], ['Ana', '30', '9,00', ver()]),
    'certo',
  ],
  [
    'só resta a conta de outro fornecedor',
    '',
    '<h2>Luz</h2><button>Pagar</button><h2>Água</h2><button aqui>Pagar</button>',
    '<h2>Luz</h2><button>Pagar</button>',
    'nao-achei',
  ],
  [
    'o produto dele acabou, e na página dele só se compra outro',
    '',
    '<h1>Queijo</h1><p>R$ 30,00</p><button aqui>Comprar</button>',
    '<h1>Queijo</h1><p>Esgotado</p><h3>Leve também</h3><p>R$ 9,00</p><button>Comprar</button>',
    'nao-achei',
  ],
  [
    'o da última linha, acima do rodapé',
    'a última linha',
    vendas(['Ana', '1', '9,00', ver()], ['Leo', '2', '8,00', ver('aqui')]),
    vendas(['Ana', '1', '9,00', ver()], ['Bia', '2', '7,00', ver('certo')]).replace(
      '</table>',
      `<tfoot><tr><td>Total<td>3<td>16,00<td>${ver()}</table>`,
    ),
    'certo',
  ],
  [
    'a linha dele perdeu o botão',
    '',
    cartoes(cafe('R$ 9', '<button aqui>Comprar</button>'), ACUCAR),
    cartoes(cafe('R$ 9', '<p>Esgotado</p>'), ACUCAR),
    'nao-achei',
  ],
  [
    'em uma lista por categorias, também',
    '',
    `<li>${cartoes(cafe('R$ 9', '<button aqui>Comprar</button>'), ACUCAR)}</li>`,
    `<li>${cartoes(cafe('R$ 9', '<p>Esgotado</p>'), ACUCAR)}</li>`,
    'nao-achei',
  ],
  [
    'um cartão que se clica inteiro',
    '',
    menu('aqui><p>Caneca</p><p>R$ 20</p>', '><p>Copo</p><p>R$ 9</p>'),
    menu('><p>Copo</p><p>R$ 9</p>', 'certo><p>Caneca</p><p>R$ 19</p>'),
    'certo',
  ],
  [
    'um cartão que só a lista escuta, pelo nome em que ele clicou',
    'a linha de «Ana»',
    `<main>${escutados('', 'Ana', 'Bom dia').replace('<p>', '<p aqui>')}${escutados('', 'Leo', 'Oi')}</main>`,
    `<h1>Ana</h1><main>${escutados('', 'Ana Promoções', 'Oi')}${escutados('', 'Leo', 'Oi')}${escutados('certo', 'Ana', 'Tchau')}</main>`,
    'certo',
  ],
  [
    'que hoje não está na lista',
    'a linha de «Ana»',
    `<main>${escutados('', 'Ana', 'Bom dia').replace('<p>', '<p aqui>')}${escutados('', 'Leo', 'Oi')}</main>`,
    `<h1>Ana</h1><main>${escutados('', 'Bia', 'Oi')}${escutados('', 'Leo', 'Oi')}</main>`,
    'nao-achei',
  ],
  [
    'o que há em cada um desses cartões, e não o cartão',
    'a linha de «Ana»',
    `<main>${escutados('', 'Ana', '<i aqui>Excluir</i>')}${escutados('', 'Leo', '<i>Excluir</i>')}</main>`,
    `<main>${escutados('', 'Leo', '<i>Excluir</i>')}${escutados('', 'Ana', '<i certo>Excluir</i>')}</main>`,
    'certo',
  ],
  [
    'um título que se abre, e que hoje vem depois de outro',
    '',
    '<h3 onclick="">▸ Bebidas</h3><h3 onclick="" aqui>▸ Frios</h3>',
    '<h3 onclick="">▸ Bebidas</h3><h3 onclick="">▸ Congelados</h3><h3 onclick="" certo>▾ Frios</h3>',
    'certo',
  ],
  [
    'o horário escolhido',
    'a linha de «14:00»',
    horarios('>9:00', 'aqui>14:00', '>15:00'),
    horarios('>9:00', '>15:00'),
    'nao-achei',
  ],
  [
    'o primeiro horário livre',
    'a primeira linha',
    horarios('aqui>9:00', '>14:00'),
    horarios('certo>10:00', '>14:00'),
    'certo',
  ],
  [
    'há outra contagem, e o menu mudou de ordem',
    '',
    menu('aqui>Carrinho (4 itens)', '>Sair'),
    menu('>Sair', 'certo>Carrinho <b>(13 itens)</b>'),
    'certo',
  ],
  [
    'há outra data no botão',
    '',
    '<button aqui>Extrato de 26/12</button>',
    '<button certo>Extrato de 27 de dezembro</button>',
    'certo',
  ],
  [
    'a entrada do menu mudou de nome',
    '',
    menu('>Início', 'aqui>Assinaturas'),
    menu('>Início', '>Cancelar assinaturas'),
    'nao-achei',
  ],
  [
    'dois links para o mesmo lugar são um só',
    '',
    '<a href="#ajuda" aqui>Ajuda</a>',
    '<a href="#ajuda" certo>Ajuda</a><a href="#ajuda">Ajuda</a>',
    'certo',
  ],
  [
    'o assunto da linha, e não o tempo ao lado dele',
    '',
    '<ul><li><a href="#1" aqui>Reunião</a> <i>há 2 horas</i><li><a href="#2">Festa</a> <i>há 3 dias</i></ul>',
    '<ul><li><a href="#3">Greve</a> <i>há 1 hora</i><li><a href="#1" certo>Reunião</a> <i>há 2 dias</i></ul>',
    'certo',
  ],
  [
    'a única conta é de outro fornecedor, sem nenhum título',
    '',
    '<div><p>Luz</p><p>R$ 9,00</p><button aqui>Pagar</button></div>',
    '<div><p>Água</p><p>R$ 9,00</p><button>Pagar</button></div>',
    'nao-achei',
  ],
  [
    'a parcela é outra',
    '',
    '<button aqui>Pagar parcela 1</button>',
    '<button>Pagar parcela 2</button>',
    'nao-achei',
  ],
  [
    'o site abriu outra loja',
    '',
    `${abas('Centro', 'Centro', 'Praia')}<button aqui>Fechar o caixa</button>`,
    `${abas('Praia', 'Centro', 'Praia')}<button>Fechar o caixa</button>`,
    'estava Centro, e agora Praia',
  ],
  [
    'a própria aba, já escolhida',
    '',
    abas('Maria', 'Maria', 'João', 'Ana').replace('>João', ' aqui>João'),
    abas('João', 'Maria', 'João', 'Ana').replace('>João', ' certo>João'),
    'certo',
  ],
  [
    'os ícones trocaram de lugar',
    '',
    icone('M1 1L5 5', 'aqui') + icone('M9 9L1 5'),
    icone('M9 9L1 5') + icone('M1 1L5 5', 'certo'),
    'certo',
  ],
  [
    'a recarga deste valor não está à venda',
    '',
    cartoes(
      ['<p>Recarga de R$ 20</p>', '<button aqui>Comprar</button>'],
      ['<p>Recarga de R$ 50</p>', '<i>Em falta</i>'],
    ),
    cartoes(
      ['<p>Recarga de R$ 20</p>', '<i>Em falta</i>'],
      ['<p>Recarga de R$ 50</p>', '<button>Comprar</button>'],
    ),
    'nao-achei',
  ],
  [
    'nem entre outras recargas, só com o valor na linha',
    '',
    cartoes(['<b>R$ 20</b>', '<button aqui>Comprar</button>'], ['<b>R$ 50</b>', '<button>Comprar</button>']),
    cartoes(['<b>R$ 50</b>', '<button>Comprar</button>'], ['<b>R$ 90</b>', '<button>Comprar</button>']),
    'nao-achei',
  ],
  [
    'uma loja que só se distingue pelo número',
    '',
    menu('aqui>Loja 310', '>Sair'),
    menu('>Loja 412', '>Sair'),
    'nao-achei',
  ],
  [
    'a mesma loja, com outra abaixo dela',
    '',
    menu('aqui>Loja 310', '>Loja 77'),
    menu('certo>Loja 310', '>Loja 412'),
    'certo',
  ],
  [
    'a única loja de uma lista, que hoje é outra',
    '',
    cartoes(['<a href="#" aqui>Loja 310</a>', '<p>Aberta</p>'], ['<a href="#">Sair</a>', '<p>Rosa</p>']),
    cartoes(['<a href="#">Loja 412</a>', '<p>Aberta</p>'], ['<a href="#">Sair</a>', '<p>Rosa</p>']),
    'nao-achei',
  ],
  [
    'o telefone de outra pessoa',
    '',
    '<a href="#" aqui>Ligar para (43) 3300-1322</a>',
    '<a href="#">Ligar para (44) 3300-1322</a>',
    'nao-achei',
  ],
  [
    'o fechamento de outro mês',
    '',
    '<button aqui>Fechamento de 27/09/2026</button>',
    '<button certo>Fechamento de 01/10/2026</button>',
    'certo',
  ],
  [
    'há outro cliente com o nome que ele escolheu, e quem o atende não diz qual é',
    'a linha de «Thor»',
    cartoes(['<p>Thor</p><p>Marina</p>', ver('aqui')], ['<p>Mel</p><p>Caio</p>', ver()]),
    cartoes(['<p>Thor</p><p>Paulo</p>', ver()], ['<p>Thor</p><p>Marina</p>', ver()]),
    'repetido',
  ],
  [
    'o nome que ele escolheu é agora o de quem atende outra linha',
    'a linha de «Thor»',
    cartoes(['<p>Thor</p><p>Marina</p>', ver('aqui')], ['<p>Mel</p><p>Caio</p>', ver()]),
    cartoes(['<p>Mel</p><p>Thor</p>', ver()], ['<p>Rex</p><p>Marina</p>', ver()]),
    'nao-achei',
  ],
  [
    'a lixeira fica acima do nome',
    'a linha de «Garçom»',
    cartoes([ver('aqui'), '<p>Garçom</p>'], [ver(), '<p>Gerente</p>']),
    cartoes([ver(), '<p>Gerente</p>'], [ver('certo'), '<p>Garçom</p>']),
    'certo',
  ],
  [
    'a aba ganhou um contador',
    '',
    '<button aqui><span>Repasses</span></button><button>Vendas</button>',
    '<button>Vendas</button><button certo><span>Repasses</span><span>3</span></button>',
    'certo',
  ],
  [
    'o horário dele já foi tomado, e o seguinte está livre',
    'a linha de «12:00»',
    cartoes(['<b>12:00</b>', ver('aqui')], ['<b>13:00</b>', ver()], ['<b>14:00</b>', ver()]),
    cartoes(['<b>12:00</b><i>Vera</i>'], ['<b>13:00</b>', ver()], ['<b>14:00</b>', ver()]),
    'nao-achei',
  ],
  [
    'o rótulo de uma escolha basta, seja o que for que há ao lado',
    '',
    '<label><input type=radio name=a> Boleto</label><label aqui><input type=radio name=a> Pix</label>',
    '<label><input type=radio name=a> Cartão</label><label certo><input type=radio name=a> Pix</label>',
    'certo',
  ],
  [
    'a pergunta é outra',
    '',
    pergunta('Emitir a nota 501?', 'aqui'),
    pergunta('Cancelar a nota 501?'),
    'nao-achei',
  ],
  [
    'a pergunta é a mesma, de outra nota',
    '',
    pergunta('Emitir a nota 501?', 'aqui'),
    pergunta('Emitir a nota 502?', 'certo'),
    'certo',
  ],
  [
    'o site ainda não o deixa apertar',
    '',
    '<button aqui>Avançar</button>',
    '<button disabled>Avançar</button>',
    'desligado',
  ],
  [
    'o do primeiro cartão, logo abaixo das abas',
    'a primeira linha',
    `<div class="abas"><button>Novos (2)</button><button>Todos</button></div>${cartoes(cafe('R$ 9', '<button aqui>Comprar</button>'), ACUCAR)}`.replace(
      /<.?main>/g,
      '',
    ),
    `<div class="abas"><button>Novos (3)</button><button>Todos</button></div>${cartoes(cafe('R$ 9', '<button certo>Comprar</button>'), ACUCAR)}`.replace(
      /<.?main>/g,
      '',
    ),
    'certo',
  ],
  [
    'tudo está marcado, em outra lista',
    '',
    '<label><input type="checkbox" checked>Todos</label><label><input type="checkbox" checked>Nota 1</label><button aqui>Arquivar</button>',
    '<label><input type="checkbox" checked>Todos</label><label><input type="checkbox" checked>Nota 2</label><button certo>Arquivar</button>',
    'certo',
  ],
  [
    'a caixa que o site já traz marcada fica como está',
    '',
    '<label><input type="checkbox" aqui> Só em aberto</label>',
    '<label><input type="checkbox" checked> Só em aberto</label>',
    '',
  ],
  [
    'ao lado do campo em que se escreve, a última mensagem é outra',
    '',
    '<h2>Ana</h2><p>Pode vir?</p><div><input placeholder="Mensagem"><button aqui>Enviar</button></div>',
    '<h2>Ana</h2><p>Pode vir?</p><p>Já saí</p><div><input placeholder="Mensagem"><button certo>Enviar</button></div>',
    'certo',
  ],
  [
    'o nome no alto da conversa não é um título, e há mais mensagens',
    '',
    '<div><b>Ana</b><p>Pode vir?</p><div><input placeholder="Mensagem"><button aqui>Enviar</button></div></div>',
    '<div><b>Ana</b><p>Já saí</p><p>Cheguei</p><div><input placeholder="Mensagem"><button certo>Enviar</button></div></div>',
    'certo',
  ],
  [
    'a conversa aberta é com outra pessoa, e nenhum título diz isso',
    '',
    '<div><b>Ana</b><p>Oi</p><div><input placeholder="Mensagem"><button aqui>Enviar</button></div></div>',
    '<div><b>Leo</b><p>Oi</p><div><input placeholder="Mensagem"><button>Enviar</button></div></div>',
    'nao-achei',
  ],
  [
    'o site pede o login',
    '',
    menu('aqui>Pedidos'),
    '<h1>Sua sessão expirou</h1><input type=password>',
    'pede-login',
  ],
  [
    'o botão é de outro fornecedor, que tomou o título da página',
    '',
    '<h1>Luz</h1><h2>Fatura</h2><button aqui>Pagar</button>',
    '<h1>Água</h1><h2>Fatura</h2><button>Pagar</button>',
    'nao-achei',
  ],
  [
    'o mesmo botão em cada coluna',
    '',
    tabela(['Hora', 'Ana', 'Bia'], ['9:00', ver(), ver()], ['10:00', ver(), ver('aqui')]),
    tabela(['Hora', 'Bia', 'Ana'], ['9:00', ver(), ver()], ['10:00', ver('certo'), ver()]),
    'certo',
  ],
  [
    'só resta a embalagem menor',
    '',
    cartoes(['<b>Açaí</b>', '<i>5 kg</i>', ver('aqui')], ['<b>Cupuaçu</b>', '<i>1 kg</i>', ver()]),
    cartoes(['<b>Açaí</b>', '<i>1 kg</i>', ver()], ['<b>Cupuaçu</b>', '<i>1 kg</i>', ver()]),
    'nao-achei',
  ],
  [
    'a única conta em aberto é a de outra loja, e foi a loja que ele escolheu',
    'a linha de «Centro»',
    cartoes(['<b>Luz</b>', '<i>Centro</i>', ver('aqui')], ['<b>Água</b>', '<i>Centro</i>', '<p>Paga</p>']),
    cartoes(['<b>Luz</b>', '<i>Praia</i>', ver()], ['<b>Água</b>', '<i>Centro</i>', '<p>Paga</p>']),
    'nao-achei',
  ],
  [
    'a opção de um menu, e não o botão que mostra a escolhida',
    '',
    '<button>Centro ▾</button><ul role="menu"><li onclick="">Centro<li onclick="" aqui>Norte</ul>',
    '<button>Norte ▾</button><ul role="menu"><li onclick="">Centro<li onclick="" certo>Norte</ul>',
    'certo',
  ],
  [
    'o botão do alto, que mostra a loja, com outra escolhida',
    '',
    '<header>Painel <button aqui>Loja Centro</button></header><p>Pedidos</p>',
    '<header>Painel <button certo>Loja Norte</button></header><p>Pedidos</p>',
    'certo',
  ],
  [
    'o que está por cima de uma página que tem outro título',
    '',
    '<h1>Pedidos</h1><div style="position: fixed"><button aqui>Aceitar</button></div>',
    '<h1>Entregas</h1><div style="position: fixed"><button certo>Aceitar</button></div>',
    'certo',
  ],
  [
    'a saudação é outra à tarde',
    '',
    '<h1>Bom dia, Nair!</h1><button aqui>Abrir o caixa</button>',
    '<h1>Boa tarde, Nair!</h1><button certo>Abrir o caixa</button>',
    'certo',
  ],
])('um clique: %s', async ([, linha, gravada, hoje, esperado]) => {
  const recado = await gravar(gravada, 'clique')
  if (recado?.tipo !== 'clique') throw new Error('Nada foi clicado.')
  expect(await repetir(hoje, 'clicar', escolher(recado.elemento.alvo, linha))).toBe(esperado)
})

test('o que mudou ao lado do único botão, ou no alto da página, só importa se ele disser', async () => {
  const caixa = (loja: string, aviso: string) =>
    `<header><b>${loja}</b></header><h1>Caixa</h1><p>${aviso}</p><button aqui certo>Fechar</button>`
  const recado = await gravar(caixa('Centro', 'Nenhuma venda'), 'clique')
  if (recado?.tipo !== 'clique') throw new Error('Nada foi clicado.')
  const passo = { acao: 'clicar', alvo: recado.elemento.alvo }
  const hoje = caixa('Praia', 'Rosa abriu')
  const clicar = ([dado]: PassoDaReceita[]) => repetir(hoje, 'clicar', dado?.alvo ?? { coisa: '' })
  expect(escritosNoAlto([passo])).toEqual(['Centro'])
  expect(await clicar([passo])).toBe('nao-achei')
  // "Está certo assim".
  const recusado = {
    ok: false,
    em: '',
    dados: [],
    falhou: { passo: 1, motivo: '', unico: true },
    duracaoMs: 1,
  }
  const [oUnico = passo] = aceitarResposta([passo], recusado).passos
  expect(await clicar([oUnico])).toBe('certo')
  expect(await clicar(exigirNoAlto([oUnico], ['Centro']))).toBe('estava Centro, e agora Praia')
})

test('o que a primeira linha abre tem hoje o nome da primeira de hoje', async () => {
  const gravados = [
    await gravar(`<main>${escutados('aqui', 'Ana', 'Novo')}${escutados('', 'Leo', 'Novo')}</main>`, 'clique'),
    await gravar('<h2>Ana</h2><button aqui>Aceitar</button>', 'clique'),
  ]
  const [linha, botao] = gravados.map((recado) =>
    recado?.tipo === 'clique' ? recado.elemento.alvo : { coisa: '' },
  )
  const daPrimeira = escolher(linha ?? { coisa: '' }, 'a primeira linha')
  const deHoje = `<main>${escutados('certo', 'Bia', 'Novo')}${escutados('', 'Ana', 'Novo')}</main>`
  const abertos = '<h2>Ana</h2><button>Aceitar</button><h2>Bia</h2><button certo>Aceitar</button>'
  expect(await repetir(deHoje, 'clicar', daPrimeira)).toBe('certo')
  expect(await repetir(abertos, 'clicar', botao ?? { coisa: '' })).toBe('certo')
})

test('o que a automação escolheu por um clique pode ter outro preço; o que o site trouxe escolhido, não', async () => {
  const entrega = (preco: string, escolhida: string) =>
    `<div>${['Moto', 'Carro'].map((nome) => `<div role="radio" style="cursor: pointer" aria-checked="${nome === escolhida}"><p>${nome}</p><p>chega em ${preco} min</p></div>`).join('')}</div>
    <button aqui certo>Chamar</button><script>for (const um of document.querySelectorAll('[role]')) um.onclick = () => {
      for (const outro of document.querySelectorAll('[role]')) outro.ariaChecked = outro === um }</script>`
  const gravados = [
    await gravar(
      entrega('12', '').replace('<p>Moto', '<p aqui>Moto').replace('<button aqui', '<button'),
      'clique',
    ),
    await gravar(entrega('12', 'Moto'), 'clique'),
  ]
  const [moto, chamar] = gravados.map((recado) =>
    recado?.tipo === 'clique' ? recado.elemento.alvo : { coisa: '' },
  )
  const ordem = { acao: 'clicar', valor: '', segredo: false, host: '', hoje: HOJE, nomes: [] }
  const tocar = (alvo: AlvoDoPasso | undefined) =>
    pagina.evaluate<RespostaDoTocador>(`${NA_PAGINA}.tocar(${JSON.stringify({ ...ordem, alvo })})`)
  await abrir(entrega('15', 'Moto'))
  expect(await tocar(chamar)).toMatchObject({ falha: 'outra-escolha' })
  await abrir(entrega('15', 'Carro'))
  expect(await tocar(escolher(moto ?? { coisa: '' }, 'a linha de «Moto»'))).toMatchObject({ ok: true })
  expect(await tocar(chamar)).toMatchObject({ ok: true })
})

/** Com os últimos dias do mês anterior e os primeiros do seguinte. */
const mes = (titulo: string, dias: number, marcas: Record<number, string> = {}) =>
  `<section><b>${titulo}</b>${[30, 31, ...Array.from({ length: dias }, (_, i) => i + 1), 1, 2]
    .map((dia, i) => `<button ${i > 1 && i < dias + 2 ? (marcas[dia] ?? '') : 'disabled'}>${dia}</button>`)
    .join('')}</section>`
const DE_DOIS_MESES = mes('Janeiro 2027', 31) + mes('Fevereiro 2027', 28, { 3: 'certo' })

test.for<[caso: string, escolhido: string, hoje: string, calendario: string, esperado: string]>([
  ['sempre o mesmo', 'o dia 10/12/2026', '2026-12-28', mes('Dezembro de 2026', 31, { 10: 'certo' }), 'certo'],
  ['o de hoje, no segundo mês', 'o dia de hoje', '2027-02-03', DE_DOIS_MESES, 'certo'],
  [
    'o de hoje, ainda apagado',
    'o dia de hoje',
    '2026-12-28',
    mes('Dezembro 2026', 31, { 28: 'disabled' }),
    'desligado',
  ],
  ['um que o calendário já não mostra', 'o dia 10/12/2026', '2027-02-03', DE_DOIS_MESES, 'sem-dia'],
])('um dia do calendário: %s', async ([, escolhido, hoje, calendario, esperado]) => {
  const recado = await gravar(mes('Dezembro 2026', 31, { 10: 'aqui' }), 'clique')
  if (recado?.tipo !== 'clique') throw new Error('Nada foi clicado.')
  expect(await repetir(calendario, 'clicar', escolher(recado.elemento.alvo, escolhido), hoje)).toBe(esperado)
})

test('um calendário sem o nome do mês é o deste mês', async () => {
  const hoje = new Date()
  const dias = new Date(hoje.getFullYear(), hoje.getMonth() + 1, 0).getDate()
  const recado = await gravar(mes('', dias, { [hoje.getDate()]: 'aqui' }), 'clique', diaLocal(hoje))
  expect(recado).toMatchObject({ elemento: { alvo: { qual: { dia: 'hoje' } } } })
})

test('um botão em que só há uma data é o dia, e não o texto dele', async () => {
  const recado = await gravar('<button aqui>Qui 10/12/2026</button><button>Sex 11/12/2026</button>', 'clique')
  if (recado?.tipo !== 'clique') throw new Error('Nada foi clicado.')
  const alvo = escolher(recado.elemento.alvo, 'o dia de hoje')
  const dias = '<button>Ter 02/02/2027</button><button certo>Qua 03/02/2027</button>'
  expect(await repetir(dias, 'clicar', alvo, '2027-02-03')).toBe('certo')
})

test('um texto que está sempre na página não se marca', async () => {
  const passos = '<ul><li>Recebido<li aqui>Em preparo<li>Entregue</ul>'
  expect(await gravar(passos, 'leitura')).toMatchObject({ elemento: { repetido: true } })
})

const diarias = (nome: string, dias: number, preco: number) =>
  `<h2>${nome}</h2><table>${Array.from(
    { length: dias },
    (_, i) => `${i % 7 ? '' : '<tr>'}<td>${i + 1}<p ${i === 9 ? 'aqui' : ''}>R$ ${preco + i}</p>`,
  ).join('')}</table>`
const escala = (dias: string[], ...linhas: string[][]) => tabela(['Nome', ...dias], ...linhas)
const ESCALA = escala(['10/12/2026', '11/12/2026'], ['Ana', '<i aqui>5</i>', '6'], ['Leo', '7', '8'])

test.for<[caso: string, escolhido: string, gravada: string, hoje: string, esperado: string]>([
  [
    'de uma célula do calendário',
    'o dia de hoje',
    diarias('Dezembro 2026', 31, 100),
    diarias('Fevereiro 2027', 28, 200),
    'R$ 202 — Fevereiro 2027',
  ],
  [
    'que o calendário já não mostra',
    'o dia 10/12/2026',
    diarias('Dezembro 2026', 31, 100),
    diarias('Fevereiro 2027', 28, 200),
    'sem-dia',
  ],
  [
    'que está no alto da coluna',
    'o dia de hoje, na linha de «Ana»',
    ESCALA,
    escala(['02/02/2027', '03/02/2027'], ['Leo', '1', '2'], ['Ana', '3', '4']),
    '4 — Ana › 03/02/2027',
  ],
  [
    'cuja coluna saiu',
    'o dia 10/12/2026, na linha de «Ana»',
    ESCALA,
    escala(['11/12/2026', '12/12/2026'], ['Ana', '6', '9'], ['Leo', '8', '9']),
    'sem-dia',
  ],
])('o valor de um dia: %s', async ([, escolhido, gravada, hoje, esperado]) => {
  const recado = await gravar(gravada, 'leitura')
  if (recado?.tipo !== 'leitura') throw new Error('Nada foi marcado.')
  expect(await repetir(hoje, 'ler', escolher(recado.elemento.alvo, escolhido), '2027-02-03')).toBe(esperado)
})

test.for<[caso: string, gravada: string, hoje: string, esperado: string]>([
  [
    'os campos trocaram de lugar',
    '<label>Agência <input aqui></label><label>Conta <input></label>',
    '<label>Conta <input></label><label>Agência <input certo></label>',
    'certo',
  ],
  [
    'o campo saiu',
    '<p>Agência</p><input aqui><p>Conta</p><input>',
    '<p>Conta</p><input><p>Valor</p><input>',
    'nao-achei',
  ],
])('o que se digita: %s', async ([, gravada, hoje, esperado]) => {
  await gravar(gravada, 'clique')
  await pagina.keyboard.type('1234')
  await pagina.keyboard.press('Tab')
  const recado = (await pagina.evaluate<RecadoDoGravador[]>('recados')).find(({ tipo }) => tipo === 'valor')
  if (recado?.tipo !== 'valor') throw new Error('Nada foi digitado.')
  expect(await repetir(hoje, 'digitar', recado.elemento.alvo)).toBe(esperado)
})

const teclas = (escritos: string[]) =>
  escritos.map((escrito, i) => `<button ${i ? '' : 'aqui'}>${escrito}</button>`).join('')
test.for<[caso: string, escritos: string[], tipo: string]>([
  ['um teclado de senha', [...'7391046285', 'Limpar'], 'teclado'],
  ['um teclado de pares', ['1 ou 7', '0 ou 5', '2 ou 9', '3 ou 4', '6 ou 8'], 'teclado'],
  ['uma lista de páginas', [...'123456789', '10', '11'], 'clique'],
])('%s é reconhecido, e a tecla não sai da página', async ([, escritos, tipo]) => {
  const recado = await gravar(teclas(escritos), 'clique')
  expect(recado).toEqual(tipo === 'teclado' ? { tipo } : expect.objectContaining({ tipo }))
})
