import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { publicarMensagem } from '#main/tela/mensagens'
import { canalDoNumero } from '#shared/numeros'
import type { Recebida } from './recebida'

export function mostrarNoFeed({ idNoFeed, slot, chatId, de, texto, chegouEm }: Recebida): void {
  publicarMensagem({
    id: idNoFeed,
    channelId: canalDoNumero(slot),
    from: { kind: 'sistema', id: chatId, name: de },
    text: texto,
    createdAt: chegouEm,
  })
}

/** A linha que já saiu do feed não volta. */
export function mostrarTranscricao({ idNoFeed }: Recebida, transcricao: string): void {
  if (store.substituirTextoDoFeed(idNoFeed, `🎤 (áudio transcrito) ${transcricao}`)) reenviar(idNoFeed)
}

export function mostrarArquivo({ idNoFeed }: Recebida, caminho: string): void {
  if (store.anexarArquivoNoFeed(idNoFeed, caminho)) reenviar(idNoFeed)
}

/** Depois de ninguém responder, o porquê fica junto da mensagem. */
export function explicarNoFeed(idNoFeed: string, texto: string): void {
  if (store.explicarNoFeed(idNoFeed, texto)) reenviar(idNoFeed)
}

function reenviar(idNoFeed: string): void {
  const linha = store.mensagemDoFeed(idNoFeed)
  if (linha) avisarTela('talvim:message', linha)
}
