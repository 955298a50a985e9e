import { esquecerConversasCom } from '#main/agents/memoria/conversas'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { chaveDeChat, telefoneDoChat } from '#main/base/chats'
import { comecoDe } from '#main/base/texto'
import { apagarOQueEleMandou } from '#main/equipe/do-gestor'
import { runtimes } from '#main/equipe/runtimes'
import { conferirToken, tokenAtivo } from '#main/gestor/token/autenticador'
import { ehNumeroDaEmpresa } from '#main/store/empresa/vinculados'
import { ehDoGestor } from '#main/store/gestor/gestor'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { faltaNoCelular } from '#main/whatsapp/celular-dele'
import { avisarPassesMudaram } from '#main/whatsapp/passes'
import { chatDaPessoa } from '#main/whatsapp/telefone-do-lid'
import type { Atendentes } from '#shared/canais'
import type { CandidatoAGestor, ContatoDoGestor, GestorNaTela, GestorSalvo } from '#shared/gestor'
import { CANAL_WHATSAPP } from '#shared/numeros'

const TETO_DO_TRECHO = 60

export const canaisDoGestor = {
  'gestor:obter': () => comAsFormas(store.getContatoDoGestor()),
  'gestor:salvar': salvarGestor,
  'gestor:chatsDoFeed': candidatosAGestor,
  'gestor:faltaNoCelular': faltaNoCelular,
} satisfies Atendentes

/** Sem o código, quem pegasse este computador aberto viraria o gestor. */
function salvarGestor(contato: unknown, codigo = ''): GestorSalvo {
  const guardado = store.getContatoDoGestor()
  if (store.trocaOGestor(contato) && tokenAtivo() && !conferirToken(codigo))
    return { ...comAsFormas(guardado), numeroRecusado: false, recusadoDaEmpresa: false, precisaToken: true }

  const { config, identidadeSaiu, ...recusas } = store.setContatoDoGestor(contato)
  esquecerAConversaDeQuemSaiu(guardado)
  if (identidadeSaiu) apagarOQueEleMandou()
  avisarTela('talvim:antsChanged')
  avisarPassesMudaram()
  return { ...comAsFormas(config), ...recusas }
}

/** O número antigo passa a ser atendido como cliente, e a memória curta dele iria junto no pedido. */
function esquecerAConversaDeQuemSaiu(antes: ContatoDoGestor): void {
  const agora = store.getContatoDoGestor()
  const saiu = (chat: string) => ehDoGestor(antes, chat) && !ehDoGestor(agora, chat)
  for (const { conversas } of runtimes.values()) esquecerConversasCom(conversas, saiu)
}

function candidatosAGestor(): CandidatoAGestor[] {
  const comoSeLigado = { ...store.getContatoDoGestor(), ativo: true }
  const feed = store.listMessages(CANAL_WHATSAPP)
  const ultimaDe = (chatId: string) => feed.findLast(({ from }) => chaveDeChat(from.id) === chatId)?.text
  return store.chatsDoFeed().map((quem) => ({
    ...quem,
    numero: quem.numero || telefoneDoChat(chatDaPessoa(quem.chatId)),
    escreveu: comecoDe(limparTextoDeTerceiro(ultimaDe(quem.chatId) ?? '', true), TETO_DO_TRECHO),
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
