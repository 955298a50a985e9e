import type { PedidoDeMensagem } from './roteiros'

const ABERTURA = 'Você organiza a memória de trabalho'
const FALA_DO_GESTOR = /^\[[\d :-]+\] (?:Você|Gestor \(WhatsApp\)): (.+)$/gm
const ITEM_DO_RESUMO = /^- (?!Gestor:)(.+)$/gm
const ITENS_POR_BLOCO = 6
const TAMANHO_DO_ITEM = 90

export const pedeUmResumo = ({ system }: PedidoDeMensagem): boolean =>
  typeof system === 'string' && system.startsWith(ABERTURA)

/** Não entende nada: reparte pelos blocos o que já estava no resumo e as últimas falas do gestor. */
export function resumir({ messages }: PedidoDeMensagem): string {
  const pedido = String(messages.at(-1)?.content)
  const achados = [...pedido.matchAll(ITEM_DO_RESUMO), ...pedido.matchAll(FALA_DO_GESTOR)]
  const ditos = [...new Set(achados.map(([, dito = '']) => dito.slice(0, TAMANHO_DO_ITEM).trim()))]
  const blocos = ['DECIDIDO', 'PENDENTE', 'NÃO QUER'].flatMap((titulo) => {
    const itens = ditos.filter((dito) => blocoDe(dito) === titulo).slice(-ITENS_POR_BLOCO)
    return itens.length > 0 ? [`${titulo}:`, ...itens.map((item) => `- ${item}`)] : []
  })
  return [...blocos, 'PESSOAS:', '- Gestor: é quem dá as ordens.'].join('\n')
}

function blocoDe(dito: string): string {
  if (/\b(?:não|nunca)\s/i.test(dito)) return 'NÃO QUER'
  return /\b(?:falta|amanhã|até)/i.test(dito) ? 'PENDENTE' : 'DECIDIDO'
}
