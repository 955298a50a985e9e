import type { OrdemAoTocador } from '#shared/na-pagina'
import type { AlvoDoPasso } from '#shared/receitas'
import { acharDados, descreverDado } from './dados'
import {
  CLICAVEIS,
  comecoDe,
  conteudoDe,
  ehCampo,
  ehCampoDeSenha,
  limpar,
  ROTULOS,
  TETO_DO_TEXTO,
} from './elementos'

const COM_TEXTO = 'a, button, input, select, textarea, td, th, span, div, h1, h2, h3, p, li, label'

/** Mais de um só quando a página tem linhas que não se distinguem. */
export function procurar(ordem: OrdemAoTocador): Element[] {
  const { dado } = ordem.alvo
  if (dado) return acharDados(dado).filter(queServe(ordem))
  const achado = procurarNoLugar(ordem)
  // Era o único na página, e agora há linhas como a dele: a que está no lugar pode ser outra.
  const emLinha = dado === null && ordem.acao === 'ler' && achado && descreverDado(achado)
  return achado && !emLinha ? [achado] : []
}

function queServe({ acao, segredo }: OrdemAoTocador): (elemento: Element) => boolean {
  if (segredo) return ehCampoDeSenha
  return acao === 'digitar' || acao === 'escolher' ? ehCampo : () => true
}

function procurarNoLugar(ordem: OrdemAoTocador): Element | undefined {
  const { acao, alvo } = ordem
  const serve = queServe(ordem)
  const noLugar = [porId(alvo), porCss(alvo), porTabela(alvo)]
    .filter((achado) => achado != null)
    .filter(serve)
  // De vários botões "Ver", o que está onde o gestor clicou.
  const escolher = (achados: Element[]) => {
    const servem = achados.filter(serve)
    return noLugar.find((elemento) => servem.includes(elemento)) ?? servem[0]
  }
  const peloRotulo = () => escolher(porRotulo(alvo))
  const peloTexto = () => escolher(porTexto(alvo, ehIgual))
  const peloTrecho = () => escolher(porTexto(alvo, (conteudo, texto) => conteudo.includes(texto)))
  if (acao === 'clicar' || acao === 'aguardar')
    return peloTexto() ?? peloTrecho() ?? peloRotulo() ?? noLugar[0]

  // O texto de um dado ou de um campo é o valor do dia da gravação: hoje ele pode estar em outro lugar.
  const soTemTexto = !alvo.id && !alvo.css && !alvo.tabela
  return peloRotulo() ?? noLugar[0] ?? peloTexto() ?? (soTemTexto ? peloTrecho() : undefined)
}

const todos = (seletor: string): Element[] => [...document.querySelectorAll(seletor)]

const ehIgual = (conteudo: string, texto: string): boolean =>
  conteudo === texto || comecoDe(conteudo, TETO_DO_TEXTO) === texto

/** Os clicáveis primeiro, e nunca a caixa em volta: ela tem o mesmo texto, e o clique nela não faz nada. */
function porTexto({ texto }: AlvoDoPasso, casa: (conteudo: string, texto: string) => boolean): Element[] {
  if (!texto) return []
  const achados = todos(COM_TEXTO).filter((elemento) => casa(conteudoDe(elemento), texto))
  const deDentro = achados.filter((elemento, i) => !elemento.contains(achados[i + 1] ?? null))
  return [...achados.filter((elemento) => elemento.matches(CLICAVEIS)), ...deDentro]
}

function porRotulo({ rotulo }: AlvoDoPasso): Element[] {
  if (!rotulo) return []
  return ROTULOS.flatMap((nome) =>
    todos(`[${nome}]`).filter((elemento) => limpar(elemento.getAttribute(nome)) === limpar(rotulo)),
  )
}

const porId = ({ id }: AlvoDoPasso): Element | null => (id ? document.getElementById(id) : null)

function porCss({ css }: AlvoDoPasso): Element | null {
  try {
    return css ? document.querySelector(css) : null
  } catch {
    return null
  }
}

function porTabela({ tabela: lugar }: AlvoDoPasso): Element | undefined {
  if (!lugar) return undefined
  const { linha, coluna, dentroDe } = lugar
  const tabelas = [...document.querySelectorAll('table')]
  const daLegenda = tabelas.find(({ caption }) => dentroDe && limpar(caption?.textContent).includes(dentroDe))
  return (daLegenda ?? tabelas[0])?.querySelectorAll('tr')[linha - 1]?.children[coluna - 1]
}
