import { chegadasDosContatos } from '#main/agents/memoria/conversas'
import type { RuntimeDe } from '#main/agents/runtime/runtime'
import { ehGrupo } from '#main/base/chats'
import { ehFeed } from '#main/store/conversas/ids-de-canal'
import { store } from '#main/store/store'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'

/** De quem espera uma resposta, por uma semana; dos recados, por três dias; e de quem escreveu. */
export function contatosConhecidos(runtimeDe: RuntimeDe): { chatId: string; nome: string }[] {
  const nosRecados = store
    .listMessages()
    .flatMap(({ sobre, nomeDele }) => (sobre && nomeDele ? [{ chatId: sobre, nome: nomeDele }] : []))
  const escreveram = escritas(runtimeDe).filter(({ chatId, nome }) => nome && !ehGrupo(chatId))
  return [...store.emAberto(), ...nosRecados, ...escreveram]
}

/** Também dos grupos; o que o gestor escreveu é palavra dele. */
export const textosDosContatos = (runtimeDe: RuntimeDe): string[] =>
  escritas(runtimeDe).flatMap(({ chatId, texto }) =>
    store.ehONumeroDoGestor(chatDaPessoa(chatId)) ? [] : texto,
  )

/** Da memória curta delas, até fechar; do feed, que esquece logo. */
const escritas = (runtimeDe: RuntimeDe) => [
  ...store.listAnts().flatMap(({ id, hired }) => (hired ? chegadasDosContatos(runtimeDe(id).conversas) : [])),
  ...escritasNoFeed(),
]

export const escritasNoFeed = () =>
  store
    .listMessages()
    .filter(({ channelId }) => ehFeed(channelId))
    .map(({ from, text }) => ({ chatId: from.id, nome: from.name, texto: text }))
