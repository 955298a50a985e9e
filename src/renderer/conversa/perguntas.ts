import type { HillMessage } from '#shared/mensagens'

const TRECHO = 80
const O_QUE_SOME =
  'Ela sai desta conversa e do computador, sem como voltar — e a Obrela deixa de lembrar dela. Isso não apaga nada no WhatsApp de ninguém.'

/** A pergunta e o detalhe antes de apagar uma mensagem. */
export function perguntaDeApagar({ from, text }: HillMessage): [titulo: string, detalhe: string] {
  const letras = [...text.trim()]
  const trecho = letras.slice(0, TRECHO).join('') + (letras.length > TRECHO ? '…' : '')
  return [`Apagar esta mensagem de ${from.name}?`, trecho ? `"${trecho}"\n\n${O_QUE_SOME}` : O_QUE_SOME]
}
