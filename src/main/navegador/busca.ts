import { primeirosCaracteres } from '#main/base/texto'
import { ehDaWeb, type Recusa, recusa } from './enderecos'
import type { LinkDaPagina } from './extrator'
import { lerPagina } from './leitura'
import { vezesQueParou } from './navegacao'

export type ResultadoDaBusca = { n: number; titulo: string; url: string; resumo: string }
type Busca = { ok: true; resultados: ResultadoDaBusca[]; resumoDaBusca: string } | Recusa

type Servico = { nome: string; pagina: string }

const TETO_DE_RESULTADOS = 8
const TETO_DO_RESUMO = 900

const DUCKDUCKGO: Servico = { nome: 'DuckDuckGo', pagina: 'https://html.duckduckgo.com/html/' }
const BRAVE: Servico = { nome: 'Brave', pagina: 'https://search.brave.com/search' }
const DE_BUSCADOR = /(^|\.)(duckduckgo|duck|brave|bing|google)\.com\.?$/

export async function pesquisar(antId: string, consulta: string): Promise<Busca> {
  const procurado = consulta.trim()
  if (!procurado) return recusa('diga o que pesquisar.')
  const paradas = vezesQueParou()
  const primeira = await pesquisarEm(DUCKDUCKGO, antId, procurado)
  // A busca que o freio derrubou não abre outra janela.
  return primeira.ok || paradas !== vezesQueParou() ? primeira : pesquisarEm(BRAVE, antId, procurado)
}

export function colherResultados(links: LinkDaPagina[]): ResultadoDaBusca[] {
  const porPagina = new Map<string, ResultadoDaBusca>()
  for (const link of links) {
    const alvo = alvoDoLink(link.url)
    if (!alvo || !ehDaWeb(alvo) || DE_BUSCADOR.test(alvo.hostname)) continue
    const pagina = alvo.host + alvo.pathname
    if (porPagina.has(pagina)) continue
    const titulo = link.texto.split('\n')[0]?.trim() || alvo.hostname
    porPagina.set(pagina, { n: porPagina.size + 1, titulo, url: alvo.href, resumo: '' })
  }
  return [...porPagina.values()].slice(0, TETO_DE_RESULTADOS)
}

async function pesquisarEm({ nome, pagina }: Servico, antId: string, consulta: string): Promise<Busca> {
  // Pelo Buffer: meio emoji faria `encodeURIComponent` lançar.
  const lida = await lerPagina(antId, `${pagina}?q=${encodeURIComponent(Buffer.from(consulta).toString())}`)
  if (!lida.ok) return lida
  const resultados = colherResultados(lida.pagina.links)
  if (resultados.length === 0)
    return recusa(`o ${nome} não devolveu resultado aproveitável (pode ter bloqueado a automação).`)
  return { ok: true, resultados, resumoDaBusca: primeirosCaracteres(lida.pagina.texto, TETO_DO_RESUMO) }
}

/** O buscador embrulha o destino em um endereço dele. */
function alvoDoLink(link: string): URL | undefined {
  if (!URL.canParse(link)) return undefined
  const { searchParams } = new URL(link)
  const alvo = searchParams.get('uddg') || searchParams.get('url') || link
  return URL.canParse(alvo) ? new URL(alvo) : undefined
}
