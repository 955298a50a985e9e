import { nomesDosContatos } from '#main/agents/memoria/conversas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { ehGrupo } from '#main/base/chats'
import { ehFeed } from '#main/store/conversas/ids-de-canal'
import { store } from '#main/store/store'

/** Do feed, que esquece logo, e da memória curta delas, que dura até o aplicativo fechar. */
export function contatosConhecidos(runtimeDe: (obrelaId: string) => AntRuntime) {
  const noFeed = store
    .listMessages()
    .filter(({ channelId, from }) => ehFeed(channelId) && !ehGrupo(from.id))
    .map(({ from }) => ({ chatId: from.id, nome: from.name }))
  const contratadas = store.listAnts().filter(({ hired }) => hired)
  return [...contratadas.flatMap(({ id }) => nomesDosContatos(runtimeDe(id).conversas)), ...noFeed]
}
