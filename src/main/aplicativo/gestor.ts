import { esquecerConversasCom } from '#main/agents/memoria/conversas'
import { semEsperar } from '#main/base/sem-esperar'
import { apagarTudoQueOGestorMandou } from '#main/equipe/apagar-do-gestor'
import { runtimes } from '#main/equipe/runtimes'
import { conferirToken, tokenAtivo } from '#main/gestor/token/autenticador'
import { ehNumeroDaEmpresa } from '#main/store/empresa/vinculados'
import { ehDoGestor } from '#main/store/gestor/gestor'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import type { Atendentes } from '#shared/canais'
import type { CandidatoAGestor, ContatoDoGestor, GestorNaTela, GestorSalvo } from '#shared/gestor'

export const canaisDoGestor = {
  'gestor:obter': () => comAsFormas(store.getContatoDoGestor()),
  'gestor:salvar': salvarGestor,
  'gestor:chatsDoFeed': candidatosAGestor,
} satisfies Atendentes

/** Sem o código, quem pegasse este computador aberto viraria o gestor. */
function salvarGestor(contato: unknown, codigo = ''): GestorSalvo {
  const guardado = store.getContatoDoGestor()
  if (store.trocaOGestor(contato) && tokenAtivo() && !conferirToken(codigo))
    return { ...comAsFormas(guardado), numeroRecusado: false, recusadoDaEmpresa: false, precisaToken: true }

  const { config, identidadeSaiu, ...recusas } = store.setContatoDoGestor(contato)
  esquecerAConversaDeQuemSaiu(guardado)
  if (identidadeSaiu) semEsperar(apagarOQueEleMandou(), '[do-gestor] não consegui apagar o que ele mandou:')
  avisarTela('talvim:antsChanged')
  return { ...comAsFormas(config), ...recusas }
}

/** O número antigo passa a ser atendido como cliente, e a memória curta dele iria junto no pedido. */
function esquecerAConversaDeQuemSaiu(antes: ContatoDoGestor): void {
  const agora = store.getContatoDoGestor()
  const saiu = (chat: string) => ehDoGestor(antes, chat) && !ehDoGestor(agora, chat)
  for (const { conversas } of runtimes.values()) esquecerConversasCom(conversas, saiu)
}

async function apagarOQueEleMandou(): Promise<void> {
  const { pastas, documentos } = await apagarTudoQueOGestorMandou()
  console.log(
    `[do-gestor] número do gestor trocado: apaguei o que ele mandou (${pastas} Obrela(s), ${documentos} documento(s))`,
  )
}

function candidatosAGestor(): CandidatoAGestor[] {
  const comoSeLigado = { ...store.getContatoDoGestor(), ativo: true }
  return store.chatsDoFeed().map((quem) => ({
    ...quem,
    ehVoce: store.ehONumeroDoGestor(quem.chatId, comoSeLigado),
    ehDaEmpresa: ehNumeroDaEmpresa(quem.chatId),
  }))
}

function comAsFormas(config: ContatoDoGestor): GestorNaTela {
  return {
    config,
    formas: store.formasComparadasDoGestor(config),
    ehDaEmpresa: store.gestorEhNumeroDaEmpresa(config),
  }
}
