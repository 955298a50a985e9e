/*
 * Answers, from the pilot configuration in the store, whether a WhatsApp conversation may reach
 * the Obrelas, receive a send or show in the feed. An incoming message goes through the store's
 * gate, which can reserve the conversation on the spot; sends and the feed only compare against
 * the configuration and reserve nothing. Each of these paths catches its own read failure and
 * gives the closed answer: a stop reason, `null` or hidden. The only state kept here is the spacer
 * for the warning to the gestor.
 */
import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { avisoEspacado } from '#main/base/aviso-espacado'
import { chatDoNumero } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import type { RespostaDoPortao } from '#main/store/piloto/piloto'
import { store } from '#main/store/store'
import { notify } from '#main/tela/notificacoes'
import type { ConfigPiloto } from '#shared/piloto'
import { CAMINHOS } from '#shared/telas'
import { contarBloqueioDoPiloto } from './aviso-do-piloto'
import { avisarPassesMudaram } from './passes'
import type { PorQueParou } from './por-que-parou'

/**
 * Shared by the gate and the feed read, so both failures pass through one spacer instead of each
 * keeping its own.
 */
const deVezEmQuando = avisoEspacado()

/** Quem fica de fora ganha um passe; a conversa que já está com uma pessoa não é contada de novo. */
export function pilotoBloqueia(conversa: Conversa): PorQueParou | undefined {
  const portao = consultarPortao(conversa)
  // A failed read must be told apart before `bloqueado` is looked at: it stops the message with
  // its own reason instead of counting as released.
  if (!portao) return 'piloto-ilegivel'
  if (!portao.bloqueado) return undefined
  // Only a pass written by this very call changes the list, so later messages of a reserved
  // conversation do not refresh the screen again.
  if (portao.reservouAgora) avisarPassesMudaram()
  if (portao.semPasse) {
    console.warn(
      '[piloto] conversa barrada sem passe gravado: ela não vai aparecer na lista de conversas com você',
    )
  }
  // With both flags false the conversation already had its pass: the message still stops, but it
  // is not counted. A block that left no pass is counted too, since the list will not show it.
  if (portao.reservouAgora || portao.semPasse) contarBloqueioDoPiloto()
  // A `porque` of `grupo` becomes `piloto-grupo`. The result has to be a key of the lines in
  // por-que-parou, so a new `porque` needs its line there or this no longer type-checks.
  return `piloto-${portao.porque}`
}

/** `null` quer dizer que não deu para saber, e quem pergunta não envia. Nunca cria um passe. */
export function pilotoBarraEnvio(para: string, slot: number): boolean | null {
  try {
    // Read once and handed to both checks below, so the switch and the list are judged by the same
    // configuration.
    const config = store.getConfigPiloto()
    // With the pilot off in this slot nothing is barred, whatever the destination looks like.
    if (!store.pilotoLigadoEm(slot, config)) return false
    const destino = para.trim().toLowerCase()
    // With no digit and no `@` there is no address to compare, so it is barred: `Maria` or an
    // empty text gives true.
    if (!/[0-9@]/.test(destino)) return true
    const chatId = destino.includes('@') ? destino : chatDoNumero(destino)
    // The store answers with the reason for releasing, so `null` means that nothing releases this
    // contact, and the send is barred.
    return store.porQueOPilotoLibera({ chatId, slot }, config) === null
  } catch (erro) {
    console.error('[piloto] não consegui conferir a lista antes de um envio:', erro)
    // Unlike the gate and the feed, this failure raises no notification: the `null` is the only
    // sign the caller gets.
    return null
  }
}

/** `null` quer dizer que não deu para ler, e então o feed não é mostrado a nenhuma Obrela. */
export function lerPilotoDoFeed(): ConfigPiloto | null {
  try {
    return store.getConfigPiloto()
  } catch (erro) {
    console.error('[piloto] não consegui ler a lista para filtrar o feed:', erro)
    deVezEmQuando(avisarPilotoSemLeitura)
    return null
  }
}

/**
 * Takes the configuration already read, so one read can serve a whole feed. A comparison that
 * fails hides just this conversation and leaves the others to be judged on their own.
 */
export function escondidoPeloPiloto(config: ConfigPiloto, conversa: Conversa): boolean {
  try {
    return store.porQueOPilotoLibera(conversa, config) === null
  } catch (erro) {
    console.error('[piloto] falha ao comparar um número do feed:', erro)
    return true
  }
}

/**
 * Not a plain read: the gate may write a pass while answering, which is what `reservouAgora`
 * reports. Code that only wants to know should compare against the configuration instead.
 */
function consultarPortao(conversa: Conversa): RespostaDoPortao | null {
  try {
    return store.portaoDoPiloto(conversa)
  } catch (erro) {
    console.error('[piloto] não consegui saber se este número está liberado:', erro)
    deVezEmQuando(avisarPilotoSemLeitura)
    return null
  }
}

function avisarPilotoSemLeitura(): void {
  notify(
    'Não consegui ler a lista do modo piloto',
    `Enquanto isso, nenhuma mensagem do WhatsApp é entregue às Obrelas — ninguém pode atender um número que eu não sei se você liberou. Abra ${CAMINHOS.atendimento} e, se este aviso não sumir, escreva para ${CONTATO_DO_SUPORTE}.`,
  )
}
