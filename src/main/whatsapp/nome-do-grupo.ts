import { ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { semFalhar } from '#main/base/erros'
import { listarGrupos, nomeDoGrupo } from '#main/integrations/whatsapp'
import { avisarTela } from '#main/tela/janela-principal'
import { grupoVigiado, vigiarGrupo } from './historico-grupo/indice'

/** Quem está no grupo pode trocá-lo a qualquer hora. */
const NOME_VALE_POR_MS = 60_000

const listadosEm = new Map<number, number>()

/** Vazio enquanto ninguém o disse: quem escreve nele não é o nome dele. O que foi guardado pode ser o antigo. */
export const comoSeChamaOGrupo = (chatId: string): string =>
  nomeDoGrupo(chatId) || (grupoVigiado(chatId)?.nome ?? '')

/** A mensagem não traz o nome, que só vem na lista dos grupos do número: quem a atende espera por ela. */
export async function procurarONomeDoGrupo({ chatId, slot }: Conversa): Promise<void> {
  if (!ehGrupo(chatId)) return
  const agora = performance.now()
  const venceu = agora - (listadosEm.get(slot) ?? Number.NEGATIVE_INFINITY) >= NOME_VALE_POR_MS
  if (comoSeChamaOGrupo(chatId) && !venceu) return
  listadosEm.set(slot, agora)
  await listarGrupos(slot)
  semFalhar(() => guardarONome(chatId), '[historico-grupo] não guardei o nome novo do grupo:')
}

function guardarONome(chatId: string): void {
  const guardado = grupoVigiado(chatId)
  const nome = nomeDoGrupo(chatId)
  if (!guardado || !nome || nome === guardado.nome) return
  vigiarGrupo({ ...guardado, nome })
  avisarTela('talvim:antsChanged')
}
