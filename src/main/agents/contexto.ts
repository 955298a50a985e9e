import { MEMORIA_DIAS_PADRAO } from '#shared/memoria'
import { store } from '../store/store'
import { linhasDaSessao } from './conversas'
import { bloco, type Memoria, montarMemoria } from './memoria'
import type { AntRuntime } from './runtime'

export type QuemVaiLer = {
  /** Ausente quando a execução não atende uma conversa do WhatsApp. */
  chatId?: string | undefined
  /** A execução responde uma opção do menu de atendimento. */
  comEscopo?: boolean
  /** A execução é do próprio gestor. */
  doGestor?: boolean
}

const CABECALHO_DA_SESSAO =
  'Esta conversa nesta sessão, em ordem (as ÚLTIMAS linhas podem ser as mesmas mensagens que você está atendendo agora, que aparecem de novo mais abaixo — não são um assunto anterior):'
const CABECALHO_DE_TODAS = 'Mensagens do WhatsApp que você atendeu agora nesta sessão:'

/** O que ela lembra, para o começo do pedido; nunca entra no prompt do sistema, que não muda a cada mensagem. */
export function contexto(runtime: AntRuntime, leitor: QuemVaiLer): string {
  const { chatId, comEscopo = false } = leitor
  const doGestor = leitor.doGestor === true && !comEscopo
  // A opção do menu responde a um estranho: dela ele não ouve nada de outra conversa.
  const doDisco = comEscopo ? '' : memoriaQueEntra(runtime, doGestor)
  const linhas = linhasDaSessao(
    runtime.conversas,
    chatId,
    (chave) => !doGestor && talvezSejaAConversaDoGestor(chave),
  )
  const cabecalho = chatId === undefined ? CABECALHO_DE_TODAS : CABECALHO_DA_SESSAO
  return doDisco + (linhas.length > 0 ? bloco(cabecalho, linhas) : '')
}

/** A memória do disco como uma execução a recebe agora. */
export function memoriaDaObrela(obrelaId: string, doGestor: boolean): Memoria {
  const dias = store.getAnt(obrelaId)?.memoriaDias ?? MEMORIA_DIAS_PADRAO
  return montarMemoria({
    mensagens: store.mensagensParaMemoria(obrelaId, dias, doGestor),
    resumo: store.getResumo(obrelaId)?.texto ?? null,
    resumoDoWhatsApp: doGestor ? (store.getResumoDoWhatsApp(obrelaId)?.texto ?? null) : null,
    agora: Date.now(),
  })
}

function memoriaQueEntra(runtime: AntRuntime, doGestor: boolean): string {
  try {
    return memoriaDaObrela(runtime.ant.id, doGestor).texto
  } catch (erro) {
    runtime.log(
      'erro',
      `Não consegui montar a memória: ${erro instanceof Error ? erro.message : String(erro)}`,
    )
    return ''
  }
}

/** Na dúvida, é dele: a resposta decide o que fica fora das execuções dos outros. */
function talvezSejaAConversaDoGestor(chave: string): boolean {
  try {
    return store.ehONumeroDoGestor(chave)
  } catch {
    return true
  }
}
