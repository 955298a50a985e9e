import type { AnexosDaMensagem } from '#main/agents/prompt/arquivo'
import type { ApresentacaoDoRemetente } from '#main/agents/terceiros/remetente'

export const apresentacaoDoRemetente = ({ linha, alertas }: ApresentacaoDoRemetente): string =>
  [linha, ...alertas].join('\n')

/** Com uma só fala, nada a dizer. */
export const avisoDeVariasFalas = (quantas: number): string =>
  quantas > 1
    ? 'São várias falas, na ordem em que chegaram. Cada uma vem com o seu remetente: não atribua a uma pessoa o que outra escreveu.\n\n'
    : ''

/** O que veio e ela não tem como abrir nem ouvir. */
export function formatosSemConteudo(anexos: AnexosDaMensagem[]): string[] {
  const semConteudo = anexos.filter(
    ({ tipo, arquivo, audioTranscrito }) => tipo && !arquivo && !audioTranscrito,
  )
  return [...new Set(semConteudo.map(({ tipo }) => tipo))]
}

export const semRepetir = (blocos: string[]): string => [...new Set(blocos)].join('')
