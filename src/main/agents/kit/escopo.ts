import type { EscopoDaOpcao } from '#main/agents/origens/servido'
import { apara } from '#main/base/texto'

/** Ausente fora de uma opção do menu, e então nenhuma regra daqui restringe nada. */
type Escopo = EscopoDaOpcao | undefined
type Valores = EscopoDaOpcao['valores']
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

/** Os do app vencem: o cliente que dita outro telefone não recebe o pedido de outra pessoa. */
export function valoresFinais(escopo: Escopo, valores: Valores): Valores {
  return { ...valores, ...escopo?.valores }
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
  return [
    `Nesta tarefa esta ferramenta alcança SOMENTE "${nome}" — não existe outro nome aceito.`,
    doApp.length > 0
      ? `Os campos ${doApp.join(', ')} já vão preenchidos pelo app: o que você mandar neles é ignorado.`
      : 'O app não preenche nenhum campo nesta tarefa.',
    escopo.livres.length > 0
      ? `Você preenche só ${escopo.livres.join(', ')}; qualquer outro campo faz a chamada ser recusada.`
      : 'Não há campo nenhum para você preencher: chame a ferramenta sem campos.',
  ]
}

export function camposDeclarados(escopo: Escopo): string[] {
  return escopo ? [...new Set([...Object.keys(escopo.valores), ...escopo.livres])] : []
}
