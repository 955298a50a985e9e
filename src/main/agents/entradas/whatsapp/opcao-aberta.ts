import type { Conversa } from '#main/agents/fila/conversa'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { mensagemDoErro } from '#main/base/erros'
import type { AnotacaoNoContato } from '#main/store/contatos/contatos'
import { store } from '#main/store/store'

// O que uma opção do menu guarda na ficha do contato.
export const CAMPO_OPCAO_ABERTA = 'opcao_aberta'
export const CAMPO_TURNO = 'turno_opcao'
export const CAMPO_PERGUNTA_ABERTA = 'pergunta_aberta'
export const PREFIXO_RESPOSTA = 'resp_'

export const TURNOS_POR_OPCAO = 4

/** O que foi respondido a outra opção nunca alimenta esta; a contagem de mensagens continua. */
export function abrirOpcao(runtime: AntRuntime, chatId: string, opcaoId: string): boolean {
  try {
    const dados = dadosDoContato(runtime, chatId)
    if (dados[CAMPO_OPCAO_ABERTA] === opcaoId) return true
    const recusa = porQueNaoAnotou(runtime, chatId, {
      dados: { [CAMPO_OPCAO_ABERTA]: opcaoId },
      apagar: perguntaERespostas(dados),
    })
    if (!recusa) return true
    runtime.log(
      'erro',
      `Atendimento por menu: não consegui marcar qual opção está conduzindo este contato (${recusa}).`,
    )
  } catch (erro) {
    runtime.log(
      'erro',
      `Atendimento por menu: não consegui abrir a opção deste contato neste computador (${mensagemDoErro(erro)}).`,
    )
  }
  return false
}

/** `null` quando a contagem não andou: sem ela não há limite, e quem chama passa para uma pessoa. */
export function contarTurnoDaOpcao(runtime: AntRuntime, chatId: string): number | null {
  try {
    const anterior = Number.parseInt(dadosDoContato(runtime, chatId)[CAMPO_TURNO] ?? '', 10)
    const turno = anterior > 0 ? anterior + 1 : 1
    const recusa = porQueNaoAnotou(runtime, chatId, {
      etapa: 'no menu de atendimento',
      dados: { [CAMPO_TURNO]: String(turno) },
    })
    if (!recusa) return turno
    runtime.log('erro', `Atendimento por menu: não consegui contar as mensagens desta opção (${recusa}).`)
  } catch (erro) {
    runtime.log(
      'erro',
      `Atendimento por menu: não consegui guardar o ponto do atendimento neste computador (${mensagemDoErro(erro)}).`,
    )
  }
  return null
}

/** A próxima mensagem do contato volta a ser lida contra o menu. */
export function concluirOpcao(runtime: AntRuntime, { chatId, slot }: Conversa): void {
  try {
    store.concluirOpcao(chatId, slot)
    const dados = dadosDoContato(runtime, chatId)
    const apagar = [CAMPO_OPCAO_ABERTA, CAMPO_TURNO, ...perguntaERespostas(dados)].filter(
      (campo) => campo in dados,
    )
    // Anotar cria a ficha: uma vazia, de quem só leu um texto pronto, tomaria a vaga de quem está no meio de algo.
    if (apagar.length > 0) store.anotarNoContato(runtime.ant.id, chatId, { apagar })
  } catch (erro) {
    runtime.log(
      'erro',
      `Atendimento por menu: não consegui fechar a opção deste contato (${mensagemDoErro(erro)}).`,
    )
  }
}

const dadosDoContato = ({ ant }: AntRuntime, chatId: string): Record<string, string> =>
  store.estadoDoContato(ant.id, chatId)?.dados ?? {}

const perguntaERespostas = (dados: Record<string, string>): string[] =>
  Object.keys(dados).filter((campo) => campo === CAMPO_PERGUNTA_ABERTA || campo.startsWith(PREFIXO_RESPOSTA))

/** Vazio quando o Store guardou tudo. */
function porQueNaoAnotou({ ant }: AntRuntime, chatId: string, anotacao: AnotacaoNoContato): string {
  const { recusa, recusadas } = store.anotarNoContato(ant.id, chatId, anotacao)
  return recusa ?? recusadas.map(({ motivo }) => motivo).join(', ')
}
