import { nomeDoArquivo } from '#main/caminhos/caminhos'
import { extensaoReal } from '#main/caminhos/escrita'
import { lerArquivoAteOTeto } from '#main/caminhos/leitura'
import { tipoDeFoto } from '#main/caminhos/tipo-de-arquivo'
import { TETO_DA_FOLHA } from '#main/plataforma/navegadores/impressora'

type ArteResolvida = {
  html: string
  usouLogo: boolean
  /** Os tokens que não viraram imagem, e um aviso para cada um que estava no meio do texto. */
  naoResolvidos: string[]
}

type Uso = { imagem: string | null; trocado: boolean; comoTexto: boolean }

const TOKEN_LOGO = '{{LOGO}}'
const TOKEN_ARQUIVO = /\{\{ARQUIVO:([^}]{1,120})\}\}/g
const TOKENS = new RegExp(`\\{\\{LOGO\\}\\}|${TOKEN_ARQUIVO.source}`, 'g')

const ANTES_DE_UM_ENDERECO = /(?:(?:src|href|content)\s*=|url\()\s*["']?$/i
const LETRAS_ANTES_DO_TOKEN = 24
const TETO_DA_IMAGEM = 8 * 1024 * 1024

/**
 * Embute cada imagem onde o token dela é um endereço, e tira os outros. Em uma passada só: tirar o logo do meio
 * de "{{ARQ{{LOGO}}UIVO:a.png}}" formaria um token que a origem da arte não contou.
 */
export async function resolverTokens(
  html: string,
  logo: string,
  disponiveis: readonly string[],
): Promise<ArteResolvida> {
  const usos = new Map<string, Uso>()
  let pagina = ''
  let lidoAte = 0
  for (const { 0: token, 1: nome, index } of html.matchAll(TOKENS)) {
    // Ela já não será desenhada, e uma foto repetida mil vezes encheria a memória.
    if (pagina.length > TETO_DA_FOLHA) break
    const imagemDele = () => (nome === undefined ? logo : comoDataUri(arquivoDeNome(nome, disponiveis)))
    const uso = usos.get(token) ?? { imagem: await imagemDele(), trocado: false, comoTexto: false }
    usos.set(token, uso)

    const antes = html.slice(lidoAte, index)
    const ehEndereco = ANTES_DE_UM_ENDERECO.test(antes.slice(-LETRAS_ANTES_DO_TOKEN))
    const imagem = (ehEndereco && uso.imagem) || ''
    uso.trocado ||= imagem !== ''
    uso.comoTexto ||= !ehEndereco
    pagina += antes + imagem
    lidoAte = index + token.length
  }
  return {
    html: pagina + html.slice(lidoAte),
    usouLogo: usos.get(TOKEN_LOGO)?.trocado === true,
    naoResolvidos: [...usos]
      .sort(([a], [b]) => Number(b === TOKEN_LOGO) - Number(a === TOKEN_LOGO))
      .flatMap(([token, uso]) => queixasDe(token, uso)),
  }
}

/** Também o pedido no meio do texto: a origem da arte nunca sai mais branda do que o que ela pediu. */
export function arquivosPedidosNaArte(html: string, disponiveis: readonly string[]): string[] {
  const pedidos = [...html.matchAll(TOKEN_ARQUIVO)].map(([, nome = '']) => arquivoDeNome(nome, disponiveis))
  return [...new Set(pedidos)].filter((arquivo) => arquivo !== undefined)
}

function arquivoDeNome(nome: string, disponiveis: readonly string[]): string | undefined {
  const procurado = nome.trim().toLowerCase()
  return disponiveis.find((arquivo) => nomeDoArquivo(arquivo).toLowerCase() === procurado)
}

async function comoDataUri(caminho = ''): Promise<string | null> {
  const tipo = extensaoReal(caminho) === 'svg' ? 'image/svg+xml' : tipoDeFoto(caminho)
  if (!tipo) return null
  const lido = await lerArquivoAteOTeto(caminho, TETO_DA_IMAGEM)
  return lido.ok ? `data:${tipo};base64,${lido.valor.toString('base64')}` : null
}

const queixasDe = (token: string, { trocado, comoTexto }: Uso): string[] => [
  ...(trocado ? [] : [token]),
  ...(comoTexto ? [`${token} usado como TEXTO (use em src="…")`] : []),
]
