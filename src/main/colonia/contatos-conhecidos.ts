import { chegadasDosContatos, nomesDosContatos } from '#main/agents/memoria/conversas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { ehGrupo } from '#main/base/chats'
import { ehFeed } from '#main/store/conversas/ids-de-canal'
import { store } from '#main/store/store'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'

/** De quem espera uma resposta e dos recados, por três dias; da memória curta delas, até fechar; do feed, que esquece logo. */
export function contatosConhecidos(
  runtimeDe: (obrelaId: string) => AntRuntime,
): { chatId: string; nome: string }[] {
  const mensagens = store.listMessages()
  const nosRecados = mensagens.flatMap(({ sobre, nomeDele }) =>
    sobre && nomeDele ? [{ chatId: sobre, nome: nomeDele }] : [],
  )
  const contratadas = store.listAnts().filter(({ hired }) => hired)
  const naMemoria = contratadas.flatMap(({ id }) => nomesDosContatos(runtimeDe(id).conversas))
  return [...store.emAberto(), ...nosRecados, ...naMemoria, ...contatosNoFeed()]
}

export const contatosNoFeed = (): { chatId: string; nome: string }[] =>
  store
    .listMessages()
    .filter(({ channelId, from }) => ehFeed(channelId) && !ehGrupo(from.id))
    .map(({ from }) => ({ chatId: from.id, nome: from.name }))

/** Também dos grupos; o que o gestor escreveu é palavra dele. */
export function textosDosContatos(runtimeDe: (obrelaId: string) => AntRuntime) {
  const noFeed = store
    .listMessages()
    .flatMap(({ channelId, from, text }) => (ehFeed(channelId) ? [{ chatId: from.id, texto: text }] : []))
  const contratadas = store.listAnts().filter(({ hired }) => hired)
  const naMemoria = contratadas.flatMap(({ id }) => chegadasDosContatos(runtimeDe(id).conversas))
  return [...naMemoria, ...noFeed].filter(({ chatId }) => !store.ehONumeroDoGestor(chatDaPessoa(chatId)))
}
