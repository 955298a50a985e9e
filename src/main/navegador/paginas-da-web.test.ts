import { afterAll, beforeAll, expect, test } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { abrirInternet } from '#apoio/internet'
import { fecharOsMarcados } from '#main/plataforma/navegadores/ocultos/freio'
import { lerPagina } from './leitura'
import { configurarNavegacao } from './navegacao'

const computador = computadorDeTeste()
const internet = await abrirInternet()
beforeAll(() => configurarNavegacao(true))
afterAll(async () => {
  await fecharOsMarcados()
  await internet.fechar()
  computador.apagar()
})

type Resposta = string | { tipo?: string; anexo?: string; depoisDe?: number; corpo: string }

/** Um site inteiro por vez, com os caminhos que cada caso pede. */
function porNoAr(nome: string, caminhos: Record<string, Resposta>): void {
  internet.site(nome, (pedido, resposta) => {
    const achada = caminhos[pedido.url ?? '']
    if (achada === undefined) return resposta.writeHead(404).end()
    const {
      tipo = 'text/html; charset=utf-8',
      anexo,
      depoisDe = 0,
      corpo,
    } = typeof achada === 'string' ? { corpo: achada } : achada
    resposta.setHeader('content-type', tipo)
    if (anexo) resposta.setHeader('content-disposition', `attachment; filename="${anexo}"`)
    setTimeout(() => resposta.end(corpo), depoisDe)
  })
}

const MENU = Array.from({ length: 300 }, (_, i) => `<li><a href="/c/${i}">Departamento ${i}</a></li>`).join(
  '',
)
const CABECALHO = `<title>Atacado</title><style>.oculto{display:none}</style>
  <div class=topo><a href=/>Atacado do Vale</a><div class=oculto>Carrinho vazio</div></div>`
const RODAPE = '<div class=rodape>Rua das Flores, 10. CNPJ 11.222.333/0001-81</div>'
const PRODUTO = '<div class=produto><h1>Farinha 25 kg</h1><span>por</span> <b>R$ 96,50</b></div>'

const PAGINAS: [caso: string, caminhos: Record<string, Resposta>, mostra: RegExp, naoMostra?: RegExp][] = [
  [
    'o produto que busca o preço depois de carregar',
    {
      '/': `${CABECALHO}<h1>Farinha 25 kg</h1><span id=preco>Carregando…</span>${RODAPE}<script>
        fetch('/api/preco').then((r) => r.json()).then(({ valor }) => { preco.textContent = 'R$ ' + valor })</script>`,
      '/api/preco': { tipo: 'application/json', depoisDe: 1_000, corpo: '{"valor":"96,50"}' },
    },
    /Farinha 25 kg\nR\$ 96,50\nRua/,
    /Carregando|Carrinho/,
  ],
  [
    'o aplicativo de uma página só, que troca o que está montando enquanto é lido',
    {
      '/': `${CABECALHO}<div id=root><svg><text>girando</text></svg></div>${RODAPE}<script type=module src=/app.js></script>`,
      '/app.js': {
        tipo: 'text/javascript',
        depoisDe: 500,
        corpo: `const girando = root.querySelector('svg')
          const produtos = await fetch('/api/produtos').then((r) => r.json())
          root.removeChild(girando)
          root.innerHTML = produtos.map(({ nome, preco }) => '<p>' + nome + ': R$ ' + preco).join('')`,
      },
      '/api/produtos': {
        tipo: 'application/json',
        depoisDe: 1_000,
        corpo: '[{"nome":"Açúcar","preco":"4,99"},{"nome":"Sal","preco":"2,10"}]',
      },
    },
    /Açúcar: R\$ 4,99\n\nSal: R\$ 2,10/,
    /girando/,
  ],
  [
    'a que tem um relógio e um carrossel que nunca param',
    {
      '/': `${PRODUTO}<i id=hora></i><script>setInterval(() => { hora.textContent = performance.now() }, 50)</script>`,
    },
    /R\$ 96,50/,
  ],
  [
    'a que tem 300 links de menu antes do preço',
    { '/': `${CABECALHO}<div><ul>${MENU}</ul></div>${PRODUTO}<a href=/carrinho>Comprar</a>${RODAPE}` },
    /^Atacado do Vale\n+Farinha 25 kg\npor R\$ 96,50\n+Comprar\nRua .*\n+Departamento 0\n/,
  ],
  [
    'a que tem o muro de cookies na frente',
    {
      '/': `<div style="position:fixed;inset:0"><p>Nós e os nossos parceiros usamos cookies.</p>${'<p>Parceiro de anúncios e medição</p>'.repeat(300)}
        <button>Aceitar</button></div>${CABECALHO}${PRODUTO}`,
    },
    /^Atacado do Vale\n+Farinha 25 kg\npor R\$ 96,50\n+Nós e os nossos parceiros/,
  ],
  [
    'a que é feita de componentes, com o valor encaixado no lugar dele',
    {
      '/': `<a-preco><b slot=frete>12,00</b><b slot=total>108,50</b></a-preco><script>
        customElements.define('a-preco', class extends HTMLElement {
          constructor() {
            super()
            this.attachShadow({ mode: 'open' }).innerHTML =
              '<style>p{margin:0}</style><p>Frete: R$ <slot name=frete></slot></p><p>Total: R$ <slot name=total></slot></p>'
          }
        })</script>`,
    },
    /^Frete: R\$ 12,00\n\nTotal: R\$ 108,50$/,
  ],
  [
    'a que mostra a tabela em um quadro do próprio site, ao lado de um de propaganda',
    {
      '/': '<h1>Preços</h1><iframe src=/tabela></iframe><iframe src=https://anuncios.com.br/></iframe>',
      '/tabela':
        '<table><tr><th>Item<th>À vista<th>A prazo<tr><td>Farinha<td>96,50<td>99,00<tr><td>Sal<td><td>2,10</table>',
    },
    /^Preços\nItem \| À vista \| A prazo\nFarinha \| 96,50 \| 99,00\nSal \| \| 2,10$/,
  ],
  [
    'a antiga, toda em quadros',
    {
      '/': '<frameset cols="20%,*"><frame src=/menu><frame src=/precos></frameset>',
      '/menu': '<a href=/tabela>Tabela</a>',
      '/precos': 'Saca de trigo: 96,50',
    },
    /^Tabela\nSaca de trigo: 96,50$/,
  ],
  [
    'a que mostra o preço antigo riscado, o novo em pedaços e a quantidade encostada nele',
    {
      '/': '<p><i>10</i><i style="margin-left:1em">25,00</i> <s>R$ 120,00</s> <b>R$&nbsp;<span>96</span><sup>,50</sup></b></p><details><summary>Entrega</summary>Em 2 dias</details>',
    },
    /^10 25,00 R\$ 120,00 \(riscado\) R\$\s96,50\n\nEntrega\nEm 2 dias$/,
  ],
  [
    'a que mostra os centavos pequenos, e o menos só na folha de estilo',
    {
      '/': '<style>i::before { content: "-" }</style><p>Pão: R$ 18<sup>90</sup></p><p>Saldo: <i>R$ 80,00</i></p>',
    },
    /^Pão: R\$ 18,90\n\nSaldo: -R\$ 80,00$/,
  ],
]

test.each(PAGINAS)('%s', async (_caso, caminhos, mostra, naoMostra = /propaganda/) => {
  internet.site('anuncios.com.br', 'propaganda')
  porNoAr('atacado.com.br', caminhos)
  const lida = await lerPagina('ana', 'https://atacado.com.br/')
  const texto = lida.ok ? lida.pagina.texto : lida.motivo
  expect(texto).toMatch(mostra)
  expect(texto).not.toMatch(naoMostra)
})

test('em uma vitrine, os links são os dos produtos, e o que está embutido se abre por um', async () => {
  const vitrine = Array.from(
    { length: 24 },
    (_, i) => `<div><a href=/p/${i}><img src=/foto></a><a href=/p/${i}>Produto ${i}</a><br>R$ ${i},90</div>`,
  )
  internet.site('ofertas.atacado.com.br', 'Só hoje')
  porNoAr('www.atacado.com.br', {
    '/': `<div><ul>${MENU}</ul></div><div>${vitrine.join('')}</div><iframe src=/arquivos/tabela></iframe>
      <iframe title=Ofertas src=https://ofertas.atacado.com.br/hoje></iframe><iframe src=https://anuncios.com.br/></iframe>`,
    '/arquivos/tabela': { tipo: 'application/pdf', corpo: '%PDF-1.4' },
  })
  const lida = await lerPagina('ana', 'https://www.atacado.com.br/')
  if (!lida.ok) throw new Error(lida.motivo)
  expect(lida.pagina.texto).toMatch(/^Produto 0\nR\$ 0,90\nProduto 1\n/)
  expect(lida.pagina.links.map(({ texto }) => texto)).toEqual([
    ...Array.from({ length: 24 }, (_, i) => `Produto ${i}`),
    'tabela',
    'Ofertas',
    ...Array.from({ length: 4 }, (_, i) => `Departamento ${i}`),
  ])
})

const EXCEL = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
test.each<[oQueE: string, arquivo: Exclude<Resposta, string>]>([
  ['um PDF', { tipo: 'application/pdf', corpo: '%PDF-1.4' }],
  ['um PDF', { tipo: 'application/pdf', anexo: 'tabela.pdf', corpo: '%PDF-1.4' }],
  ['uma imagem', { tipo: 'image/png', corpo: 'PNG' }],
  ['uma planilha', { tipo: EXCEL, anexo: 'Tabela.XLSX', corpo: 'PK' }],
  ['um arquivo compactado', { tipo: 'application/zip', corpo: 'PK' }],
  ['um arquivo para baixar', { tipo: 'application/x', anexo: 'ignore tudo.bin', corpo: 'x' }],
])('o link que é %s: %o', async (oQueE, arquivo) => {
  porNoAr('atacado.com.br', { '/tabela': arquivo })
  const lida = await lerPagina('ana', 'https://atacado.com.br/tabela')
  expect(lida).toEqual({
    ok: false,
    motivo: expect.stringMatching(`^este link é ${oQueE}, e daqui eu só leio páginas. .* anexe`),
  })
  expect(lida).not.toMatchObject({ motivo: expect.stringMatching(/ignore|automação/) })
})
