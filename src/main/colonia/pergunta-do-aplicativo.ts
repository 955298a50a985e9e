import { comecoDe, umaLinha } from '#main/base/texto'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { publicarMensagem } from '#main/tela/mensagens'
import { type HillMessage, O_TALVIM } from '#shared/mensagens'

/** Ninguém lê uma pergunta em menos do que isto: era outro clique, ou a resposta a outra coisa. */
const TEMPO_DE_LER_MS = 1_000
const TETO_DA_PERGUNTA = 120
const TITULO = /^.*\*\*\n/
const CITADO = /^>.*$/gm

export const deuParaLer = ({ createdAt }: HillMessage): boolean =>
  Date.now() - Date.parse(createdAt) >= TEMPO_DE_LER_MS

/** O que ele só respondeu a uma pergunta do aplicativo não muda de assunto. */
export const ehFalaDele = ({ from, semMemoria }: HillMessage): boolean =>
  from.kind === 'gestor' && !semMemoria

/** A pergunta e a frase antes dela, que diz de quem é. */
export function emPoucasPalavras(texto: string): string {
  const frases = umaLinha(texto.replace(TITULO, '').replace(CITADO, ''), texto.length).split(/(?<=[.!?])\s+/)
  const fim = frases.findLastIndex((frase) => frase.includes('?')) + 1 || 2
  return comecoDe(frases.slice(Math.max(0, fim - 2), fim).join(' '), TETO_DA_PERGUNTA)
}

/**
 * O que se pergunta fica guardado na própria mensagem: quem fecha o aplicativo ainda a encontra, e o modelo não a muda.
 * Fora da memória dela: o texto de um estranho, ou o dado da empresa, não pode voltar por aqui.
 */
export function falar(
  channelId: string,
  text: string,
  marcas: Partial<HillMessage> = { semMemoria: true },
): HillMessage {
  const mensagem = novaMensagem({ channelId, from: O_TALVIM, text, ...marcas })
  publicarMensagem(mensagem)
  return mensagem
}
