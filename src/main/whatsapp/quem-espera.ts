import type { EmAberto } from '#main/store/conversas/em-aberto'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'

let retirarAviso: (() => void) | undefined

/** Um por vez: o mais novo também conta quantos ainda esperam dos outros. */
export function avisarDeQuemEspera(titulo: string, corpo: string): void {
  retirarAviso?.()
  retirarAviso = notify(titulo, corpo)
}

/** Alguém respondeu a estes, ou ficou com eles; sem ninguém à espera, o aviso deixa de ser verdade. */
export function deixarDeEsperar(sai: (mensagem: EmAberto) => boolean): EmAberto[] {
  const sairam = store.fecharEmAberto(sai)
  if (!sairam.some(({ porque }) => porque)) return sairam
  avisarTela('talvim:antsChanged')
  if (!store.emAberto().some(({ porque }) => porque)) {
    retirarAviso?.()
    retirarAviso = undefined
  }
  return sairam
}

/** Os que Minha Equipe mostra; a conversa que está com uma pessoa já não é de uma Obrela. */
export const quemFicouSemResposta = (): EmAberto[] =>
  store.emAberto().filter((uma) => uma.porque && store.donoDaConversa(uma) !== 'humano')
