import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import type { Atendentes } from '#shared/canais'
import type { CandidatoAGestor, ContatoDoGestor, GestorNaTela, GestorSalvo } from '#shared/gestor'

export const canaisDoGestor = {
  'gestor:obter': () => comAsFormas(store.getContatoDoGestor()),
  'gestor:salvar': salvarGestor,
  'gestor:chatsDoFeed': candidatosAGestor,
} satisfies Atendentes

function salvarGestor(contato: unknown): GestorSalvo {
  const { config, numeroRecusado } = store.setContatoDoGestor(contato)
  avisarTela('talvim:antsChanged')
  return { ...comAsFormas(config), numeroRecusado }
}

function candidatosAGestor(): CandidatoAGestor[] {
  const comoSeLigado = { ...store.getContatoDoGestor(), ativo: true }
  return store
    .chatsDoFeed()
    .map((quem) => ({ ...quem, ehVoce: store.ehONumeroDoGestor(quem.chatId, comoSeLigado) }))
}

function comAsFormas(config: ContatoDoGestor): GestorNaTela {
  return { config, formas: store.formasComparadasDoGestor(config) }
}
