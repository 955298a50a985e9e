import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { acharNavegador } from '#main/plataforma/navegadores/navegador-instalado'
import { lerScript, nomeNaPagina } from '#main/plataforma/navegadores/scripts-das-paginas'
import type { RecadoDoGravador, RespostaDoTocador } from '#shared/na-pagina'
import type { AlvoDoPasso, ModoDaGravacao } from '#shared/receitas'

/** Cada página é gravada com um clique de verdade em `aqui`, e repetida na de outro dia. */
type Par = [caso: string, gravada: string, hoje: string, esperado: string]

const NA_PAGINA = nomeNaPagina('receitas')
const ESTILO = `<style>.antes { text-decoration: line-through } .lado { display: flex } .menos::before { content: "- " }
  .pequeno { font-size: 9px; vertical-align: top } .oculto { position: absolute; width: 1px; height: 1px; overflow: hidden }</style>`

let navegador: Browser
let pagina: Page
let script: string
beforeAll(async () => {
  script = await lerScript('receitas')
  navegador = await chromium.launch({ executablePath: acharNavegador() })
  pagina = await navegador.newPage()
})
afterAll(() => navegador.close())

async function abrir(html: string): Promise<void> {
  await pagina.setContent(`<!doctype html>${ESTILO}${html}`)
  await pagina.evaluate(script)
}

async function gravar(html: string, modo: ModoDaGravacao): Promise<RecadoDoGravador | undefined> {
  await abrir(html)
  await pagina.evaluate(`recados = []; ${NA_PAGINA}.ligarGravador((texto) => recados.push(JSON.parse(texto)))
    ${NA_PAGINA}.mudarModo('${modo}')`)
  await pagina.locator('[aqui]').click({ position: { x: 4, y: 6 } })
  return (await pagina.evaluate<RecadoDoGravador[]>('recados')).at(-1)
}

async function repetir(html: string, acao: string, alvo: AlvoDoPasso): Promise<string> {
  await abrir(html)
  await pagina.evaluate(`tocado = ''; for (const tipo of ['click', 'input']) addEventListener(tipo, ({ target }) => {
    tocado ||= target.closest('[certo]') ? 'certo' : 'ERRADO: ' + target.outerHTML
  }, true)`)
  const ordem = JSON.stringify({ acao, alvo, valor: 'x', segredo: false, entrando: false, host: '' })
  const resposta = await pagina.evaluate<RespostaDoTocador>(`${NA_PAGINA}.tocar(${ordem})`)
  if (!resposta.ok) return resposta.falha
  return resposta.valor ?? pagina.evaluate<string>('tocado')
}

const produto = (preco: string, nome = 'Farinha 25 kg') => `<nav><a href="#">Início</a></nav><h1>${nome}</h1>
  <p>4,8 (1.234)</p><div>${preco}</div><button>Comprar</button><footer>Frete grátis acima de R$ 299,00</footer>`
const DE_189 = produto('<b aqui>R$ 189,00</b>')
const extrato = (...linhas: string[][]) =>
  `<table><tr><th>Data<th>Histórico<th>Valor<th></tr>${emLinhas(linhas)}</table>`
const cotacoes = (...linhas: string[][]) => `<table><tr><th>Data<th>Venda</tr>${emLinhas(linhas)}</table>`
const emLinhas = (linhas: string[][]) =>
  linhas.map((celulas) => `<tr><td>${celulas.join('<td>')}</tr>`).join('')
const saldo = (valor: string) =>
  `<table><tr><td>Saldo<td>${valor}</tr><tr><td>Limite<td>R$ 500,00</tr></table>`

const LEITURAS: Par[] = [
  [
    'o preço mudou, e há um banner',
    DE_189,
    `<p>Cupom de R$ 20,00</p>${produto('<i>R$ 195,00</i>')}`,
    'R$ 195,00',
  ],
  ['está riscado', DE_189, produto('<del><span>R$ 189,00</span></del> <b>R$ 159,00</b>'), 'R$ 159,00'],
  [
    'está riscado pelo estilo',
    DE_189,
    produto('<p class=antes><i>R$ 189,00</i></p><b>R$ 159,00</b>'),
    'R$ 159,00',
  ],
  ['é o "de" de um "por"', DE_189, produto('De R$ 189,00 por R$ 159,00'), 'R$ 159,00'],
  [
    'o "de" e o "por" estão à parte',
    DE_189,
    produto('<p>De:</p><p>R$ 189,00</p><p>Por:</p><p>R$ 159,00</p>'),
    'R$ 159,00',
  ],
  ['a parcela vem antes', DE_189, produto('<p>10x de R$ 18,90</p><p>R$ 189,00</p>'), 'R$ 189,00'],
  ['o do Pix vem antes', DE_189, produto('<p>R$ 170,00 <img alt="Pix"></p><p>R$ 189,00</p>'), 'R$ 189,00'],
  ['há dois, e nada diz qual é', DE_189, produto('<p>R$ 170,00</p><p>R$ 189,00</p>'), 'linhas-iguais'],
  ['é outro produto', DE_189, produto('<b>R$ 189,00</b>', 'Fubá 25 kg'), 'sem-linha'],
  ['os centavos são pequenos', DE_189, produto('R$ 18<sup>90</sup>'), 'R$ 18,90'],
  [
    'os centavos são de outra caixa',
    DE_189,
    produto('<p class=lado><i>R$</i><i>1.018</i><i>90</i></p>'),
    'R$1.018,90',
  ],
  [
    'um leitor de tela ouve o antigo',
    DE_189,
    produto('<i class=oculto>Era R$ 200,00</i><b>R$ 9,00</b>'),
    'R$ 9,00',
  ],
  ...emCadaMontagem(),
  ['o menos está à parte', saldo('<b aqui>R$ 80,00</b>'), saldo('<i>−</i> <b>R$ 80,00</b>'), '− R$ 80,00'],
  ['o menos é do estilo', saldo('<b aqui>R$ 80,00</b>'), saldo('<b class=menos>R$ 80,00</b>'), '- R$ 80,00'],
  [
    'há um D em outra coluna',
    '<table><tr><td>Saldo<td aqui>80,00<td>C</table>',
    '<table><tr><td>Saldo<td>80,00<td>D</table>',
    '80,00 D',
  ],
  [
    'a linha começa por uma data, e há outra acima',
    extrato(['26/12', 'Aluguel', '<b aqui>900,00</b>', 'D'], ['25/12', 'Luz', '200,00', 'D']),
    extrato(
      ['27/12', 'Pix', '50,00', 'C'],
      ['26/12', 'Aluguel', '900,00', 'D'],
      ['25/12', 'Luz', '200,00', 'D'],
    ),
    '900,00 D',
  ],
  [
    'a linha só tem a data: vale a última',
    cotacoes(['23/12/2025', '5,4000'], ['26/12/2025', '<b aqui>5,4320</b>']),
    cotacoes(['23/12/2025', '5,4000'], ['26/12/2025', '5,4320'], ['27/12/2025', '5,5020']),
    '5,5020',
  ],
  [
    'a linha só tem um código, e ele saiu',
    cotacoes(['88121', '<b aqui>10,00</b>'], ['88120', '20,00']),
    cotacoes(['88130', '5,00'], ['88120', '20,00']),
    'sem-linha',
  ],
  [
    'é um texto',
    '<p>Situação: <b aqui>Em trânsito</b></p><p>Entrega: hoje</p>',
    '<p>Entrega: já</p><p>Situação: <b>Entregue</b></p>',
    'Entregue',
  ],
  [
    'é um código, e não um número',
    '<p>Código: <b aqui>83610000003-1</b></p>',
    '<p>Código: <b>83610000007-4</b></p>',
    '83610000007-4',
  ],
  ['o aviso de cookies vem antes do título', DE_189, `<p>Usamos cookies.</p>${DE_189}`, 'R$ 189,00'],
  [
    'o banco abriu em outra empresa',
    `${saldo('<b aqui>R$ 80,00</b>')}<p>Empresa: <b>Padaria Sol</b></p>`,
    `${saldo('<b>R$ 9,00</b>')}<p>Empresa: <b>Ana Lima</b></p>`,
    'outra-identidade',
  ],
  [
    'a embalagem é outra',
    '<dl><dt>Embalagem<dd>Caixa com 12<dt>Preço<dd aqui>R$ 84,00</dl>',
    '<dl><dt>Embalagem<dd>Caixa com 6<dt>Preço<dd>R$ 45,60</dl>',
    'outra-identidade',
  ],
  [
    'a conta passou para a lista das pagas',
    `<div>${extrato(['10/05', 'NF 88', '<b aqui>90,00</b>'], ['10/06', 'NF 89', '70,00'])}</div>`,
    `<p>Nada em aberto.</p><h4>Últimas pagas</h4>${extrato(['10/05', 'NF 88', '90,00'])}`,
    'outro-titulo',
  ],
  [
    'o zero é de um saldo que não carregou',
    saldo('<b aqui>R$ 80,00</b>'),
    `${saldo('R$ 0,00')}<p>Não foi possível carregar o seu saldo.</p>`,
    'fora-do-ar',
  ],
  ['o saldo é mesmo zero', saldo('<b aqui>R$ 80,00</b>'), saldo('R$ 0,00'), 'R$ 0,00'],
  ['o valor está escondido', saldo('<b aqui>R$ 80,00</b>'), saldo('R$ ••••'), 'sem-valor'],
]

/** "Saldo" e "A receber", com uma linha nova acima e, depois, sem o saldo. */
function emCadaMontagem(): Par[] {
  const montagens: Record<string, (rotulo: string, valor: string) => string> = {
    'um título e um parágrafo': (rotulo, valor) => `<h3>${rotulo}</h3><p>${valor}</p>`,
    'um rótulo e um span': (rotulo, valor) => `<label>${rotulo}</label> <span>${valor}</span> `,
    'linhas quebradas': (rotulo, valor) => `${rotulo} ${valor}<br>`,
    'uma lista de definições': (rotulo, valor) => `<dt>${rotulo}</dt><dd>${valor}</dd>`,
    'a legenda embaixo': (rotulo, valor) => `<div><strong>${valor}</strong><p>${rotulo}</p></div>`,
  }
  return Object.entries(montagens).flatMap(([montagem, montar]): Par[] => {
    const conta = (...valores: [string, string][]) =>
      `<h2>Conta</h2><div>${valores.map(([rotulo, valor]) => montar(rotulo, valor)).join('')}</div>`
    const gravada = conta(['Saldo', '<b aqui>R$ 10,00</b>'], ['A receber', 'R$ 20,00'])
    const bloqueado: [string, string] = ['Bloqueado', 'R$ 5,00']
    const comSaldo = conta(bloqueado, ['Saldo', 'R$ 11,00'], ['A receber', 'R$ 20,00'])
    return [
      [`com ${montagem}, há uma linha nova`, gravada, comSaldo, 'R$ 11,00'],
      [`com ${montagem}, ele saiu`, gravada, conta(bloqueado, ['A receber', 'R$ 20,00']), 'sem-linha'],
    ]
  })
}

test.for(LEITURAS)('uma leitura: %s', async ([, gravada, hoje, esperado]) => {
  const recado = await gravar(gravada, 'leitura')
  if (recado?.tipo !== 'leitura') throw new Error('Nada foi marcado.')
  expect(recado.elemento.repetido).toBe(false)
  expect(await repetir(hoje, 'ler', recado.elemento.alvo)).toBe(esperado)
})

const pedidos = (...linhas: [nome: string, botao: string][]) => `<table>${emLinhas(linhas)}</table>`
const menu = (...itens: string[]) =>
  `<ul>${itens.map((item) => `<li><a href="#" ${item}</a></li>`).join('')}</ul>`
const icone = (traco: string, marca = '') =>
  `<button ${marca}><svg width=20 height=20><path d="${traco}"/></svg></button>`
const cartoes = (...itens: [classe: string, nome: string, botao: string][]) =>
  itens
    .map(([classe, nome, botao]) => `<div class="${classe}"><p>${nome}</p><p>R$ 10,00</p>${botao}</div>`)
    .join('')
const VER_MOINHO = pedidos(['Moinho', '<button aqui>Ver</button>'], ['Fazenda', '<button>Ver</button>'])

const CLIQUES: Par[] = [
  [
    'o botão da linha mudou',
    VER_MOINHO,
    pedidos(['Moinho', '<button>Cancelar pedido</button>'], ['Fazenda', '<button>Ver</button>']),
    'nao-achei',
  ],
  [
    'o produto esgotou, e só o outro ainda tem o botão',
    cartoes(['', 'Moinho', '<button aqui>Comprar</button>'], ['', 'Fazenda', '<button>Comprar</button>']),
    cartoes(['', 'Moinho', '<p>Esgotado</p>'], ['', 'Fazenda', '<button>Comprar</button>']),
    'nao-achei',
  ],
  [
    'o produto esgotou em uma lista por categorias',
    `<li>${cartoes(['', 'Moinho', '<button aqui>Ver</button>'], ['', 'Fazenda', '<button>Ver</button>'])}</li>`,
    `<li>${cartoes(['', 'Moinho', '<p>Esgotado</p>'], ['', 'Fazenda', '<button>Ver</button>'])}</li>`,
    'nao-achei',
  ],
  [
    'o botão da linha mudou, e as linhas têm classes diferentes',
    cartoes(['x par', 'Moinho', '<button aqui>Ver</button>'], ['x impar', 'Fazenda', '<button>Ver</button>']),
    cartoes(['x par', 'Moinho', '<button>Cancelar</button>'], ['x impar', 'Fazenda', '<button>Ver</button>']),
    'nao-achei',
  ],
  [
    'os cartões trocaram de lugar, com um detalhe junto do botão',
    cartoes(
      ['', 'Moinho', '<div>10 sacas <button aqui>Ver</button></div>'],
      ['', 'Fazenda', '<div>10 sacas <button>Ver</button></div>'],
    ),
    cartoes(
      ['', 'Fazenda', '<div>10 sacas <button>Ver</button></div>'],
      ['', 'Moinho', '<div>12 sacas <button certo>Ver</button></div>'],
    ),
    'certo',
  ],
  [
    'a linha mudou de lugar',
    VER_MOINHO,
    pedidos(['Fazenda', '<button>Ver</button>'], ['Moinho', '<button certo>Ver</button>']),
    'certo',
  ],
  [
    'era a única linha, e é outra',
    pedidos(['Moinho', '<button aqui>Ver</button>']),
    pedidos(['Fazenda', '<button>Ver</button>']),
    'nao-achei',
  ],
  [
    'a entrada do menu mudou de nome',
    menu('>Início', 'aqui>Assinaturas'),
    menu('>Início', '>Cancelar assinaturas'),
    'nao-achei',
  ],
  [
    'há um contador, outra caixa e outro lugar',
    menu('aqui>Carrinho (2)', '>Sair'),
    menu('>Sair', 'certo>CARRINHO <b>13</b>'),
    'certo',
  ],
  ['há uma data no rótulo', menu('aqui>Extrato de 26/12/2026'), menu('certo>Extrato de 27/12/2026'), 'certo'],
  [
    'os ícones trocaram de lugar',
    icone('M1 1L5 5', 'aqui') + icone('M9 9L1 5'),
    icone('M9 9L1 5') + icone('M1 1L5 5', 'certo'),
    'certo',
  ],
  ['o ícone virou outro', icone('M1 1L5 5', 'aqui'), icone('M9 9L1 5'), 'nao-achei'],
  [
    'é outra pergunta',
    '<h3>Emitir boleto?</h3><button aqui>Confirmar</button>',
    '<h3>Cancelar pedido?</h3><button>Confirmar</button>',
    'nao-achei',
  ],
  [
    'o site pede o login',
    menu('aqui>Pedidos'),
    '<h1>Sua sessão expirou</h1><input type=password><button>Entrar</button>',
    'pede-login',
  ],
  [
    'o pedido mudou de situação',
    pedidos(['7001<td>Aberto', '<button aqui>Abrir</button>'], ['7002<td>Aberto', '<button>Abrir</button>']),
    pedidos(
      ['7002<td>Aberto', '<button>Abrir</button>'],
      ['7001<td>Faturado', '<button certo>Abrir</button>'],
    ),
    'certo',
  ],
  [
    'o site pede um código do celular',
    menu('aqui>Pedidos'),
    '<p>Digite o código que enviamos por SMS</p><input><button>Entrar</button>',
    'pede-codigo',
  ],
  ['o site pede um captcha', menu('aqui>Pedidos'), '<p>Confirme que você não é um robô</p>', 'pede-prova'],
]

test.for(CLIQUES)('um clique: %s', async ([, gravada, hoje, esperado]) => {
  const recado = await gravar(gravada, 'clique')
  if (recado?.tipo !== 'clique') throw new Error('Nada foi clicado.')
  expect(await repetir(hoje, 'clicar', recado.elemento.alvo)).toBe(esperado)
})

/** Os cliques de versões antigas, sem a linha nem o título. */
test.for<[caso: string, hoje: string, esperado: string]>([
  ['está sozinho no mesmo lugar', '<div><button certo>Ver</button></div>', 'certo'],
  ['está em outro lugar', '<p>Cancelar?</p><ul><li><button>Ver</button></ul>', 'gravado-antes'],
  ['há outro igual', '<div><button>Ver</button></div><p><button>Ver</button></p>', 'gravado-antes'],
  ['é outro botão', '<div><button>Apagar</button></div>', 'nao-achei'],
])('um clique que só tem as palavras: %s', async ([, hoje, esperado]) => {
  expect(await repetir(hoje, 'clicar', { texto: 'Ver', css: 'div > button' })).toBe(esperado)
})

test.for<Par>([
  [
    'os campos trocaram de lugar',
    '<label>Agência <input aqui></label><label>Conta <input></label>',
    '<label>Conta <input></label><label>Agência <input certo></label>',
    'certo',
  ],
  [
    'o campo agora pede de outro jeito',
    '<input placeholder="Código" aqui>',
    '<input placeholder="Seu e-mail"><input placeholder="Digite o código" certo>',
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
