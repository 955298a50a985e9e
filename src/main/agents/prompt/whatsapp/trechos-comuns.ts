import { PAUSA_MS } from '#main/agents/memoria/conversas'
import type { AnexosDaMensagem } from '#main/agents/prompt/arquivo'
import type { ApresentacaoDoRemetente } from '#main/agents/terceiros/remetente'
import { haQuantoTempo, quandoCurto } from '#main/base/tempo'

/** Com `escritaEm`, a mensagem chegou atrasada. */
type Escrita = { escritaEm?: string | undefined }

export const apresentacaoDoRemetente = ({ linha, alertas }: ApresentacaoDoRemetente): string =>
  [linha, ...alertas].join('\n')

/** Com uma linha só dela, antes do texto citado; nada para o que chegou logo. */
export const quandoFoiEscrita = ({ escritaEm }: Escrita, agora = Date.now()): string =>
  escritaEm
    ? `Escrita ${haQuantoTempo(escritaEm, agora)} (${quandoCurto(escritaEm, agora)}): só chegou agora.\n`
    : ''

/** O computador dormiu, ou ficou sem internet, e o pedido pode ser de ontem. */
export const escritaHaHoras = (falas: Escrita[], agora = Date.now()): boolean =>
  falas.some(({ escritaEm }) => escritaEm && agora - Date.parse(escritaEm) >= PAUSA_MS)

export const regraDoAtraso = (falas: Escrita[]): string =>
  escritaHaHoras(falas)
    ? '- O que foi escrito há horas não é um pedido de agora, e a pessoa pode já ter resolvido. Peça desculpas pela demora e pergunte se ainda precisa, antes de fazer, marcar ou prometer algo. Se avisar o gestor, diga quando foi escrito.\n'
    : ''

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
