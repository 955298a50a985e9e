import type { EscopoDaOpcao } from '#main/agents/origens/servido'
import { apara } from '#main/base/texto'

/** Ausente fora de uma opção do menu, e então nenhuma regra daqui restringe nada. */
type Escopo = EscopoDaOpcao | undefined
type Valores = EscopoDaOpcao['valores']

const LETRA_OU_NUMERO = /[\p{L}\p{M}\p{N}]/u
export type AlvoDaOpcao = Pick<EscopoDaOpcao, 'ferramenta' | 'alvo'>

export const nomeComparavel = (nome: string): string => nome.trim().toLowerCase()

/** A opção alcança uma conexão só, e só pela ferramenta dela. */
export function restringirAoAlvo<T extends { nome: string }>(
  escopo: AlvoDaOpcao | undefined,
  ferramenta: EscopoDaOpcao['ferramenta'],
  itens: T[],
): T[] {
  if (!escopo) return itens
  if (escopo.ferramenta !== ferramenta) return []
  return itens.filter(({ nome }) => !alvoForaDoEscopo(escopo, nome)).slice(0, 1)
}

export function alvoForaDoEscopo(escopo: AlvoDaOpcao | undefined, nome: string): boolean {
  return escopo !== undefined && nomeComparavel(nome) !== nomeComparavel(escopo.alvo)
}

/** O primeiro campo que o gestor não declarou, ou `null`; o nome vazio também é um campo. */
export function chaveForaDoEscopo(escopo: Escopo, valores: Valores): string | null {
  if (!escopo) return null
  const declarados = camposDeclarados(escopo)
  return Object.keys(valores).find((chave) => !declarados.includes(chave)) ?? null
}

export function detalheDeChaveFora(escopo: Escopo, chave: string): string {
  const campos = camposDeclarados(escopo).join(', ') || 'nenhum'
  return `"${chave}" não é um campo desta opção do menu (o gestor declarou: ${campos}) — e nesta tarefa você não escolhe os outros campos`
}

/**
 * Os do app vencem: o cliente que dita outro telefone não recebe o pedido de outra pessoa. Da resposta dele, o modelo
 * pode separar o dado: ele podia ter escrito só isso.
 */
export function valoresFinais(escopo: Escopo, valores: Valores): Valores {
  const respondidos = Object.entries(escopo?.respostas ?? {}).map(([campo, resposta]) => {
    const dado = apara(valores[campo])
    return [campo, estaEscritoEm(resposta, dado) ? dado : resposta]
  })
  return { ...valores, ...Object.fromEntries(respondidos), ...escopo?.valores }
}

/** Só palavras inteiras: o pedaço de um número pode ser o número de outra pessoa. */
function estaEscritoEm(resposta: string, dado: string): boolean {
  if (!dado) return false
  for (let i = resposta.indexOf(dado); i >= 0; i = resposta.indexOf(dado, i + 1)) {
    const vizinhos = [resposta[i - 1], resposta[i + dado.length]]
    if (!vizinhos.some((vizinho) => vizinho && LETRA_OU_NUMERO.test(vizinho))) return true
  }
  return false
}

/** O primeiro campo declarado que ficou sem valor, ou `null`: sem o filtro, viria a linha de todo mundo. */
export function campoSemValor(escopo: Escopo, valores: Valores): string | null {
  const finais = valoresFinais(escopo, valores)
  return camposDeclarados(escopo).find((campo) => !(campo && apara(finais[campo]))) ?? null
}

/** O fim da descrição da ferramenta; `nome` é o alvo como está cadastrado. */
export function linhasDoEscopo(escopo: Escopo, nome: string): string[] {
  if (!escopo) return []
  const doApp = Object.keys(escopo.valores)
  const respondidos = Object.keys(escopo.respostas ?? {})
  const dela = camposDele(escopo)
  return [
    `Nesta tarefa esta ferramenta alcança SOMENTE "${nome}" — não existe outro nome aceito.`,
    doApp.length > 0
      ? `Os campos ${doApp.join(', ')} já vão preenchidos pelo app: o que você mandar neles é ignorado.`
      : 'O app não preenche nenhum campo nesta tarefa.',
    dela.length > 0
      ? `Você preenche só ${dela.join(', ')}; qualquer outro campo faz a chamada ser recusada.`
      : 'Não há campo nenhum para você preencher: chame a ferramenta sem campos.',
    ...respondidos.map((campo) => `Em ${campo} só vale o que está escrito na resposta dele.`),
  ]
}

/** O pedido e a resposta da ferramenta dizem isto com as mesmas palavras. */
export function quandoNadaVem(escopo: EscopoDaOpcao): string {
  if (escopo.ultimaVez || camposDele(escopo).length === 0) return 'responda PASSAR.'
  const comecos = Object.keys(escopo.respostas ?? {}).map((campo) => `"PERGUNTAR ${campo}:"`)
  if (escopo.livres.length > 0) comecos.push('"PERGUNTAR:"')
  return `diga que não achou nada com esse dado e peça outro, começando por ${comecos.join(' ou ')}. Se você já pediu outro, ou se ele não tem outro, responda PASSAR.`
}

/** Os que só valem pelo que o cliente disser. */
export const camposDele = ({ respostas = {}, livres }: EscopoDaOpcao): string[] => [
  ...Object.keys(respostas),
  ...livres,
]

export function camposDeclarados(escopo: Escopo): string[] {
  if (!escopo) return []
  return [...new Set([...Object.keys(escopo.valores), ...camposDele(escopo)])]
}
