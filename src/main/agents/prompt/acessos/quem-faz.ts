import { TRABALHOS } from '#main/agents/kit/equipe/trabalhos'
import type { TrabalhosDaColega } from '#main/agents/runtime/contratos'
import { CONTROLES, TELAS } from '#shared/telas'

type QuemFaz = {
  /** O que ela faz nesta execução, e o que faria se fosse o gestor a pedir, no aplicativo. */
  aqui: readonly string[]
  comOGestor: readonly string[]
  colegas: readonly Omit<TrabalhosDaColega, 'id'>[]
}

/** O que ela não faz agora. Sem isto, ela manda o gestor liberar o que não falta, ou pedir a quem não consegue. */
export function quemFazOQue({ aqui, comOGestor, colegas }: QuemFaz): string {
  const todos = [TRABALHOS[0]?.oQue ?? '', ...comOGestor, ...colegas.flatMap((colega) => colega.comOGestor)]
  const porQuem = new Map<string, string[]>()
  for (const oQue of new Set(todos)) {
    if (aqui.includes(oQue)) continue
    const quem = [
      ...(comOGestor.includes(oQue) ? ['você mesma (não falta acesso nenhum)'] : []),
      ...colegas.filter((colega) => colega.comOGestor.includes(oQue)).map(comoPedirA),
    ]
    const acesso = comOGestor.includes(oQue)
      ? undefined
      : TRABALHOS.find((trabalho) => trabalho.oQue === oQue)?.acesso
    const falta = acesso ? ` A você falta o acesso ${acesso}, que ele libera em "${TELAS.equipe}".` : ''
    const linha = `${quem.join(', ') || 'ninguém da equipe'}.${falta}`
    porQuem.set(linha, [...(porQuem.get(linha) ?? []), oQue])
  }
  if (porQuem.size === 0) return ''
  return [
    `Quem faz o que você não faz nesta tarefa, e só quando o GESTOR pede a ela, no ${TELAS.obreleiro} (a pedido de uma colega, ninguém faz):`,
    ...[...porQuem].map(([quem, oQue]) => `- ${oQue.join('; ')}: ${quem}`),
    'Se é disso que ele precisa, diga a quem ele deve pedir, e o acesso que falta, se falta. Não peça a uma colega.',
  ].join('\n')
}

/** Sem isto, ele pede a quem não o atende. */
const comoPedirA = ({ nome, parada }: Pick<TrabalhosDaColega, 'nome' | 'parada'>): string =>
  parada
    ? `${nome} (${parada}: antes, ele clica em "${CONTROLES.iniciarTrabalho}", em ${TELAS.equipe})`
    : nome
