import { semInvisiveis } from '#main/agents/terceiros/citacao'
import { umaLinha } from '#main/base/texto'
import { numeroQueEsperaEm } from '#main/decisoes/no-celular'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import { publicarMensagem, republicarMensagem } from '#main/tela/mensagens'
import { comoSeChamaOGrupo } from '#main/whatsapp/nome-do-grupo'
import { comONomeDado } from '#main/whatsapp/nomes-dados'
import { canalDoNumero } from '#shared/numeros'
import type { Recebida } from './recebida'

const TETO_DO_GRUPO = 60

export function mostrarNoFeed(recebida: Recebida): void {
  const { idNoFeed, slot, chatId, texto, chegouEm, escritaEm, autor, quem } = recebida
  const [conhecido, onde] = [comONomeDado(autor) || undefined, ondeEscreveu(recebida)]
  publicarMensagem(
    novaMensagem({
      id: idNoFeed,
      channelId: canalDoNumero(slot),
      from: { kind: 'sistema', id: chatId, name: quem + onde, conhecido: conhecido && conhecido + onde },
      text: texto,
      createdAt: chegouEm,
      escritaEm,
    }),
  )
}

/** A linha que já saiu do feed não volta. As Obrelas o leem, e o número com que o gestor responde é só dele. */
export function mostrarTranscricao({ idNoFeed, doGestor }: Recebida, transcricao: string): void {
  if (doGestor && numeroQueEsperaEm(transcricao)) return
  if (store.substituirTextoDoFeed(idNoFeed, `🎤 (áudio transcrito) ${transcricao}`))
    republicarMensagem(idNoFeed)
}

export function mostrarArquivo({ idNoFeed }: Recebida, caminho: string): void {
  if (store.anexarArquivoNoFeed(idNoFeed, caminho)) republicarMensagem(idNoFeed)
}

/** Devolvida a conversa, só esta marca diz que as Obrelas não receberam a mensagem. */
export function marcarComHumano(idNoFeed: string): void {
  if (store.mudarNoFeed(idNoFeed, { comHumano: true })) republicarMensagem(idNoFeed)
}

function ondeEscreveu({ chatId, emGrupo }: Recebida): string {
  if (!emGrupo) return ''
  const grupo = umaLinha(semInvisiveis(comoSeChamaOGrupo(chatId)), TETO_DO_GRUPO)
  return ` (grupo${grupo && ` ${grupo}`})`
}
