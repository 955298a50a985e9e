/** O que ele respondeu, quando cada palavra da mensagem está na lista; com qualquer outra, é conversa com ela. */
export type Resposta = {
  /** `nada`: só disse quais. `os-dois`: um sim e um não na mesma mensagem. */
  diz: 'sim' | 'nao' | 'nada' | 'os-dois' | 'ler'
  numeros: number[]
  todas?: true
  /** "as duas": só são estas se esperam duas. */
  quantas?: number
}

type Sentido = 'sim' | 'vai' | 'nao' | 'para' | 'ler' | 'obrigado' | 'resto'

const PALAVRAS: Record<Sentido, string> = {
  sim: 'sim s ss 👍 👌 ✅',
  // Com um "não" ao lado, "pode" e "manda" dizem não.
  vai: 'pode manda mande mandar envia enviar grava gravar ok okay blz beleza isso certo certeza bom otimo claro perfeito show joia positivo aprovado fechado uhum aham responde responder anota anotar',
  nao: 'nao n nn nunca negativo nenhuma nenhum nada 👎 ❌',
  para: 'cancela cancelar esquece esquecer deixa apaga apagar descarta descartar recusa recusar parar',
  ler: 'ler',
  obrigado: 'obrigado obrigada valeu por favor',
  resto:
    'a as o os e com ta assim mesmo ai la ja logo de pra pro pras pros para todas todos tudo duas dois ambas ambos quieto precisa quero melhor acho jeito ser agora',
}
const SENTIDO = new Map(
  Object.entries(PALAVRAS).flatMap(([sentido, palavras]) =>
    palavras.split(' ').map((palavra) => [palavra, sentido as Sentido] as const),
  ),
)
const TODAS = new Set(['todas', 'todos', 'tudo', 'nenhuma', 'nenhum'])
const DUAS = new Set(['duas', 'dois', 'ambas', 'ambos'])
const ANTES_DE_QUANTAS = new Set(['as', 'os', 'todas', 'todos'])

const DESENHO_DA_LETRA = /[\p{M}\p{Emoji_Modifier}\u200D]/gu
const UMA_PALAVRA = /\p{L}+|\d+|[^\s.,;:!…]/gu

/** Depois do "pode", isto não o corrige. */
export const soAgradece = (escrito: string): boolean =>
  (escrito.toLowerCase().match(UMA_PALAVRA) ?? []).every((palavra) => SENTIDO.get(palavra) === 'obrigado')

export function lerResposta(escrito: string): Resposta | undefined {
  const lida: Resposta = { diz: 'nada', numeros: [] }
  const partes = escrito
    .normalize('NFD')
    .replace(DESENHO_DA_LETRA, '')
    .toLowerCase()
    .split(/[.,;:!…\n]/)
  const ditos = new Set<Resposta['diz']>()
  let disseSim = false
  for (const parte of partes) {
    const palavras = parte.match(UMA_PALAVRA) ?? []
    const sentidos = new Set<Sentido>()
    for (const [i, palavra] of palavras.entries()) {
      // Sozinho é uma ordem; com mais palavras, é o de "manda para todos".
      const pare = palavra === 'para' && palavras.length === 1
      const sentido = pare ? 'para' : /\d/.test(palavra) ? 'resto' : SENTIDO.get(palavra)
      if (!sentido) return undefined
      sentidos.add(sentido)
      if (TODAS.has(palavra)) lida.todas = true
      if (DUAS.has(palavra)) lida.quantas = 2
      if (!/\d/.test(palavra)) continue
      if (ANTES_DE_QUANTAS.has(palavras[i - 1] ?? '')) lida.quantas = Number(palavra)
      else lida.numeros.push(Number(palavra))
    }
    ditos.add(oQueDiz(sentidos))
    disseSim ||= sentidos.has('sim')
  }
  ditos.delete('nada')
  const [diz = 'nada', outro] = ditos
  lida.diz = outro ? 'os-dois' : diz
  // "Manda 2" pode ser quantas caixas.
  if (lida.diz === 'sim' && lida.numeros.length === 1 && !disseSim) lida.diz = 'nada'
  const dizQuais = lida.numeros.length > 0 || lida.todas || lida.quantas
  return lida.diz === 'nada' && !dizQuais ? undefined : lida
}

/** Em um pedaço só: "não pode" diz não, e "não cancela" pode dizer as duas coisas. */
function oQueDiz(sentidos: Set<Sentido>): Resposta['diz'] {
  const [sim, nao, para] = (['sim', 'nao', 'para'] as const).map((um) => sentidos.has(um))
  if (sentidos.has('ler')) return sim || nao || para || sentidos.has('vai') ? 'os-dois' : 'ler'
  if ([sim, nao, para].filter(Boolean).length > 1) return 'os-dois'
  if (nao || para) return 'nao'
  return sim || sentidos.has('vai') ? 'sim' : 'nada'
}
