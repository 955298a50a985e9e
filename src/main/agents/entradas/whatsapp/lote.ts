import type { Lote } from '#main/agents/fila/fila'
import { PAUSA_MS } from '#main/agents/memoria/conversas'
import { quemEscreveu } from '#main/agents/prompt/fichas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { quemE } from '#main/agents/terceiros/quem-e'
import type { ApresentacaoDoRemetente } from '#main/agents/terceiros/remetente'
import { ehGrupo, numeroDoChatDireto } from '#main/base/chats'
import { quandoCurto } from '#main/base/tempo'
import { cortar, umaLinha } from '#main/base/texto'
import { comONomeDado } from '#main/whatsapp/nomes-dados'
import { numeroLegivel } from '#shared/numeros'

const ROTULO_DE_TRANSCRICAO = '[áudio transcrito]'
const TETO_DA_FALA = 4_000

type Escrita = { de?: string; escritaEm?: string | undefined }
type ComTexto = { texto: string; audioTranscrito?: boolean | undefined }

/** Com `escritaEm`, ela chegou atrasada. */
type Fala<M> = {
  remetente: ApresentacaoDoRemetente
  texto: string
  escritaEm: string | undefined
  mensagens: Lote<M>
}

/** Em um grupo o lote tem várias vozes, e o que uma disse nunca aparece como de outra. */
export function falasDoLote<M extends ComTexto & Escrita & { de: string; chatId: string }>(
  runtime: AntRuntime,
  lote: Lote<M>,
): Fala<M>[] {
  return escritasDeUmaVez(lote).map((mensagens) => ({
    remetente: quemEscreveu(runtime, mensagens[0].de, mensagens[0].chatId),
    texto: juntarLote(mensagens),
    escritaEm: mensagens.at(-1)?.escritaEm,
    mensagens,
  }))
}

/** O que uma pessoa escreveu sem ninguém falar no meio: o pedido de ontem não se junta ao "oi" de agora. */
export function escritasDeUmaVez<M extends Escrita>(lote: readonly M[]): Lote<M>[] {
  const quando = ({ escritaEm }: M) => (escritaEm ? Date.parse(escritaEm) : Date.now())
  const vezes: Lote<M>[] = []
  for (const mensagem of lote) {
    const vez: M[] = vezes.at(-1) ?? []
    const antes = vez.at(-1)
    if (antes && antes.de === mensagem.de && quando(mensagem) - quando(antes) < PAUSA_MS) vez.push(mensagem)
    else vezes.push([mensagem])
  }
  return vezes
}

/** A transcrição fica em uma linha só: é pelo rótulo que a Obrela a distingue do que foi digitado. */
export function juntarLote(mensagens: readonly ComTexto[]): string {
  const linhas = mensagens.map(({ texto, audioTranscrito }) =>
    audioTranscrito ? `${ROTULO_DE_TRANSCRICAO} ${umaLinha(texto)}` : texto,
  )
  return linhas.join('\n')
}

export const temAudio = (mensagens: readonly ComTexto[]): boolean =>
  mensagens.some(({ audioTranscrito }) => audioTranscrito)

/** Como o gestor lê, no canal dela, o que um contato escreveu. */
export function falaParaOGestor(
  remetente: ApresentacaoDoRemetente,
  chatId: string,
  { texto, escritaEm }: { texto: string; escritaEm?: string | undefined },
): string {
  const numero = numeroDoChatDireto(chatId)
  const semNumero = ehGrupo(chatId) ? 'em um grupo' : 'de quem o WhatsApp não mostra o número'
  const desconhecido = `${quemDizSer(remetente)}, ${numero ? numeroLegivel(numero) : semNumero}`
  const quando = escritaEm ? `, escrito ${quandoCurto(escritaEm, Date.now())}` : ''
  const linhas = limparTextoDeTerceiro(cortar(texto, TETO_DA_FALA)).split('\n')
  return [
    `De ${comONomeDado(chatId) || desconhecido}${quando}:`,
    linhas.map((linha) => `> ${linha}`).join('\n'),
  ].join('\n\n')
}

/** No canal dela, que ela relê, o nome de quem escreve é sempre uma alegação. */
export const quemDizSer = ({ nomeExibido }: ApresentacaoDoRemetente): string =>
  `quem diz ser "${nomeExibido || 'sem nome'}"`

/** No relatório. As aspas ficam: quem escreve escolhe o nome, que poderia se passar pelo resto da frase. */
export function nomeEntreAspas({ nomeExibido }: ApresentacaoDoRemetente): string {
  if (!nomeExibido) return 'alguém sem nome'
  // Quem não tem nome no WhatsApp chega com o número no lugar dele.
  return `"${/^\d{12,15}$/.test(nomeExibido) ? numeroLegivel(nomeExibido) : nomeExibido}"`
}

export const quemFalou = (falas: readonly { remetente: ApresentacaoDoRemetente }[]): string =>
  [...new Set(falas.map(({ remetente }) => nomeEntreAspas(remetente)))].join(', ')

/** O nome quem escreve escolhe, a não ser o que o gestor lhe deu; o número é o WhatsApp que diz. */
export function comTelefone(quem: string, chatId: string): string {
  const conhecido = comONomeDado(chatId)
  if (conhecido) return conhecido
  const digitos = numeroDoChatDireto(chatId)
  if (!digitos) return quem
  const numero = numeroLegivel(digitos)
  return quem === `"${numero}"` ? numero : `${quem} (${numero})`
}

/** O começo do que o relatório conta de um contato atendido pelo menu. */
export const peloMenu = (chatId: string): string =>
  `Atendimento por menu${numeroDoChatDireto(chatId) && ` (${quemE(chatId)})`}`
