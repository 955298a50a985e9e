import type { Internet } from './internet'

export type Produto = { nome: string; preco: string; antes?: string; embalagem?: string; selo?: string }
type Vitrine = { produtos: Produto[]; colunas: string[] }

export type Dia = Vitrine & {
  vitrine: keyof typeof VITRINES
  /** Quanto os preços demoram a chegar depois da página, em milissegundos. */
  demora: number
}

/** O site de um atacadista, que muda de um dia para o outro: `?dia=1` o mostra no segundo. */
export type Atacado = { endereco: string; dias: Dia[] }

const DOMINIO = 'atacado.com.br'

const riscado = ({ antes }: Produto) => (antes ? `<s>R$ ${antes}</s> ` : '')
const selo = ({ selo: texto }: Produto) => (texto ? `<span class="selo">${texto}</span>` : '')

/** Como os sites de verdade montam uma lista de preços. */
const VITRINES = {
  tabela: ({ produtos, colunas }: Vitrine) => {
    const celula = (produto: Produto, coluna: string) =>
      ({
        Código: '<td>0471</td>',
        Produto: `<td>${selo(produto)}<a href="#">${produto.nome}</a></td>`,
        Embalagem: `<td>${produto.embalagem ?? ''}</td>`,
        Varejo: '<td>R$ 99,90</td>',
        Preço: `<td>${riscado(produto)}<b>R$ ${produto.preco}</b></td>`,
      })[coluna]
    const linha = (produto: Produto) => colunas.map((coluna) => celula(produto, coluna)).join('')
    return `<table><thead><tr>${colunas.map((coluna) => `<th>${coluna}</th>`).join('')}</tr></thead>
      <tbody>${produtos.map((produto) => `<tr>${linha(produto)}</tr>`).join('')}</tbody></table>`
  },
  mesclada: ({ produtos, colunas }: Vitrine) => {
    const titulos = colunas.map((coluna) => `<td>${coluna === 'Preço' ? 'Em 28 dias' : coluna}</td>`)
    const linha = (embalagem: string, preco: string, nome = '') =>
      colunas.map((coluna) => {
        if (coluna === 'Embalagem') return `<td>${embalagem}</td>`
        if (coluna === 'Preço' || coluna === 'Varejo')
          return `<td>${coluna === 'Preço' ? preco : '99,90'}</td>`
        return nome && `<td rowspan="2">${coluna === 'Produto' ? nome : '0471'}</td>`
      })
    const linhas = produtos.flatMap(({ nome, preco }) => [
      linha('fardo', '99,00', nome),
      linha('caixa', preco),
    ])
    return `<table>${[titulos, ...linhas].map((celulas) => `<tr>${celulas.join('')}</tr>`).join('')}</table>`
  },
  grupos: ({ produtos }: Vitrine) => {
    const grupo = ({ nome, preco }: Produto) => `<tr><td colspan="2">${nome}</td></tr>
      <tr><td>fardo</td><td>99,00</td></tr><tr><td>caixa</td><td>${preco}</td></tr>`
    return `<table>${produtos.map(grupo).join('')}</table>`
  },
  unidades: ({ produtos }: Vitrine) => {
    const preco = (valor: string, medida: string) => `<p>R$ ${valor} <small>/${medida}</small></p>`
    const cartao = (produto: Produto) => `<div class="cartao"><h3>${produto.nome}</h3>
      ${produto.selo ? preco('99,00', 'fardo') : ''}${preco(produto.preco, 'cx')}${preco('1,80', 'un')}</div>`
    return `<div class="vitrine">${produtos.map(cartao).join('')}</div>`
  },
  cartoes: ({ produtos }: Vitrine) => {
    const valor = (preco: string) => {
      const [reais, centavos] = preco.split(',')
      return `<span class="valor"><i>R$</i> <span>${reais}</span><span>,</span><span>${centavos}</span></span>`
    }
    const cartao = (produto: Produto) => `<div class="cartao">${selo(produto)}<img alt="">
      <p class="nome">${produto.nome}</p><p class="embalagem">${produto.embalagem ?? ''}</p>
      <div class="precos">${riscado(produto)}${valor(produto.preco)}</div><button>Comprar</button></div>`
    return `<div class="vitrine">${produtos.map(cartao).join('')}</div>`
  },
  lista: ({ produtos }: Vitrine) =>
    `<ul>${produtos.map(({ nome, preco }) => `<li>${nome}: R$ ${preco}</li>`).join('')}</ul>`,
  definicoes: ({ produtos }: Vitrine) =>
    `<dl>${produtos.map(({ nome, preco }) => `<dt>${nome}</dt><dd>R$ ${preco}/kg</dd>`).join('')}</dl>`,
  reformado: ({ produtos }: Vitrine) =>
    produtos.map(({ nome, preco }) => `<section>${nome} por apenas <em>${preco}</em></section>`).join(''),
}

const ESTILO = `.vitrine { display: grid; grid-template-columns: repeat(3, 1fr) } .selo { display: inline-block }`

/** A página chega com os preços zerados, e um script busca os de verdade. */
const pagina = (cookies: string, zerada: string) => `<title>Atacado</title><style>${ESTILO}</style>
  ${cookies.includes('aceitou') ? '' : '<div id="aviso">Usamos cookies. <button>Aceitar</button></div>'}
  <h1>Preços de hoje</h1><main hidden>${zerada}</main><script>
    const main = document.querySelector('main')
    const mostrar = () => {
      main.hidden = false
      fetch('/precos' + location.search).then((resposta) => resposta.text()).then((precos) => { main.innerHTML = precos })
    }
    const aviso = document.getElementById('aviso')
    if (!aviso) mostrar()
    else aviso.querySelector('button').onclick = () => {
      document.cookie = 'aceitou=1; max-age=9999999'
      aviso.remove()
      mostrar()
    }
  </script>`

export function abrirAtacado(internet: Internet): Atacado {
  const atacado: Atacado = { endereco: `https://${DOMINIO}/`, dias: [] }
  internet.site(DOMINIO, ({ url = '', headers }, resposta) => {
    const { pathname, searchParams } = new URL(url, atacado.endereco)
    const dia = atacado.dias[Number(searchParams.get('dia'))]
    if (!dia) return resposta.writeHead(404).end()
    const montar = VITRINES[dia.vitrine]
    if (pathname === '/precos') return setTimeout(() => resposta.end(montar(dia)), dia.demora)
    const produtos = dia.produtos.map((produto) => ({ ...produto, preco: '0,00' }))
    return resposta.end(pagina(headers.cookie ?? '', montar({ ...dia, produtos })))
  })
  return atacado
}
