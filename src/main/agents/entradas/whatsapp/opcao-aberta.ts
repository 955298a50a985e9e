import { apontaUmaLinha } from '#main/agents/kit/conexoes/valores-do-contato'
import { esquecerODitoNaOpcao } from '#main/agents/memoria/conversas'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { limparTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import type { Conversa } from '#main/base/conversa'
import { mensagemDoErro } from '#main/base/erros'
import { store } from '#main/store/store'
import { type NaOpcao, TETO_CARACTERES_VALOR, type UltimaFala } from '#shared/atendimento'

/** A mensagem inteira é a resposta, sem interpretação; `null` quando ela não serve de uma. */
export function comEstaMensagem({ mensagens, pergunta, respostas }: NaOpcao, texto: string): NaOpcao | null {
  const lida = { mensagens: mensagens + 1, respostas }
  if (!pergunta) return lida
  const resposta = limparTextoDeTerceiro(texto, true)
  // Cortada para caber, ela iria para a consulta como se fosse o que ele escreveu.
  if (resposta.length > TETO_CARACTERES_VALOR || !apontaUmaLinha(resposta)) return null
  return { ...lida, respostas: [...respostas, [pergunta, resposta]] }
}

/** A próxima mensagem do contato já não é da opção. */
export function concluirOpcao(runtime: AntRuntime, conversa: Conversa, fala?: UltimaFala): void {
  esquecerODitoNaOpcao(runtime.conversas, conversa)
  mudarOPonto(runtime, 'fechar a opção deste contato', () =>
    fala ? store.lembrarFala(conversa, fala) : store.concluirOpcao(conversa),
  )
}

/** `false` quando nada mudou; `fazer` é o que o relatório diz que ela não conseguiu. */
export function mudarOPonto(runtime: AntRuntime, fazer: string, mudar: () => unknown): boolean {
  try {
    return mudar() !== false
  } catch (erro) {
    const porque = mensagemDoErro(erro)
    runtime.log('erro', 'contato', `Atendimento por menu: não consegui ${fazer} (${porque}).`)
    return false
  }
}
