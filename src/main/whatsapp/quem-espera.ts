import { chaveDaConversa } from '#main/base/conversa'
import type { EmAberto } from '#main/store/conversas/em-aberto'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'

/** O serviço não manda depois o que chegou com o aplicativo fechado. */
export const QUEM_NAO_ESTA =
  'Quem escreveu com o Talvim fechado não está nesta lista, e só aparece no celular da empresa.'

let retirarAviso: (() => void) | undefined

/** Um por vez: o mais novo também fala dos que já esperavam. */
export function avisarDeQuemEspera(titulo: string, corpo: string): void {
  retirarAviso?.()
  retirarAviso = notify(titulo, corpo)
}

/** Alguém respondeu a estes, ou ficou com eles; sem ninguém à espera, o aviso deixa de ser verdade. */
export function deixarDeEsperar(sai: (mensagem: EmAberto) => boolean): EmAberto[] {
  const sairam = store.fecharEmAberto(sai)
  if (!sairam.some(({ porque }) => porque)) return sairam
  avisarTela('talvim:antsChanged')
  if (quemFicouSemResposta().length === 0) {
    retirarAviso?.()
    retirarAviso = undefined
  }
  return sairam
}

/**
 * A lista que as telas, os avisos e as Obrelas leem. A conversa que está com uma pessoa já não é de uma Obrela: essas,
 * dizem os passes.
 */
export const quemFicouSemResposta = (): EmAberto[] =>
  umaPorConversa(store.emAberto().filter((uma) => uma.porque && store.donoDaConversa(uma) !== 'humano'))

/** A mais nova de cada uma, com tudo o que a pessoa ainda quer saber. */
export function umaPorConversa(lista: EmAberto[]): EmAberto[] {
  const conversas = new Map<string, EmAberto>()
  for (const uma of lista) {
    const chave = chaveDaConversa(uma)
    const assuntos = new Set([conversas.get(chave)?.assunto, uma.assunto].filter(Boolean))
    conversas.set(chave, { ...uma, ...(assuntos.size > 0 && { assunto: [...assuntos].join('; ') }) })
  }
  return [...conversas.values()]
}
