import { nomesDasColegas } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { type ApresentacaoDoRemetente, apresentarRemetente } from '#main/agents/terceiros/remetente'
import { mensagemDoErro } from '#main/base/erros'
import { tokenAtivo } from '#main/gestor/token/autenticador'
import { store } from '#main/store/store'
import type { MemoriaEmpresa } from '#shared/empresa'
import { nomesDaObrela } from '#shared/obrelas'

/** O que o prompt diz do gestor. */
export type GestorNoPrompt = {
  nome: string
  /** O chat dele, quando há um. */
  numero: string
  /** Com o autenticador ligado, ele também define as ordens dela pelo WhatsApp. */
  comAutenticador: boolean
}

/** Lida a cada execução: o que o gestor muda na ficha vale na próxima. */
export function fichaDaEmpresa(runtime: AntRuntime): MemoriaEmpresa | null {
  try {
    return store.getEmpresa()
  } catch (erro) {
    const motivo = mensagemDoErro(erro)
    runtime.log('erro', 'ninguem', `Não consegui ler a ficha da empresa: ${motivo}`)
    return null
  }
}

/** Sem o cadastro, ninguém no WhatsApp é tratado como o gestor. */
export function cadastroDoGestorParaOPrompt(): GestorNoPrompt | undefined {
  try {
    const numero = store.chatDoGestor()
    const { nome } = store.getContatoDoGestor()
    return numero ? { nome, numero, comAutenticador: tokenAtivo() } : undefined
  } catch (erro) {
    console.error('[gestor] não consegui ler o cadastro para o prompt:', erro)
    return undefined
  }
}

/** `de` é o nome que a pessoa escolheu mostrar. */
export function quemEscreveu(runtime: AntRuntime, de: string, chatId: string): ApresentacaoDoRemetente {
  const gestor = gestorParaApresentar(chatId)
  return apresentarRemetente({
    nomeExibido: de,
    chatId,
    instrucoes: runtime.ant.instrucoes,
    colegas: [...nomesDaObrela(runtime.ant), ...nomesDaEquipe(runtime)],
    ...(gestor && { gestor }),
  })
}

function nomesDaEquipe(runtime: AntRuntime): string[] {
  try {
    return nomesDasColegas(runtime.colonia.listarEquipe())
  } catch (erro) {
    console.error('[runtime] não consegui ler a equipe para apresentar o remetente:', erro)
    return []
  }
}

function gestorParaApresentar(chatId: string) {
  try {
    const contato = store.getContatoDoGestor()
    return {
      temCadastro: contato.ativo && contato.numero !== '',
      eEle: store.ehONumeroDoGestor(chatId, contato),
      nome: contato.nome,
    }
  } catch (erro) {
    console.error('[gestor] não consegui ler o cadastro para apresentar o remetente:', erro)
    return undefined
  }
}
