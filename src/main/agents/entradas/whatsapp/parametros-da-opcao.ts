import type { EscopoDaOpcao } from '#main/agents/origens/servido'
import { chaveDeChat, telefoneDoChat } from '#main/base/chats'
import type { ConsultaDaOpcao, NaOpcao } from '#shared/atendimento'
import type { MotivoDoExecutor } from './passe'

export type PerguntaDaOpcao = { campo: string; texto: string }

/** `perguntas` conta as que a opção já fez a este contato, e mais a de agora. */
export type Resolucao =
  | { tipo: 'falhou'; motivo: MotivoDoExecutor }
  | { tipo: 'perguntar'; pergunta: PerguntaDaOpcao; perguntas: number }
  | { tipo: 'pronto'; escopo: EscopoDaOpcao; perguntas: number }

const MAL_CONFIGURADA: Resolucao = { tipo: 'falhou', motivo: 'opcao-mal-configurada' }

/** Nada é adivinhado: o campo que não se preenche como o gestor mandou leva a conversa a uma pessoa. */
export function resolverParametros(
  chatId: string,
  { ferramenta, alvo, parametros }: ConsultaDaOpcao,
  respostas: NaOpcao['respostas'],
): Resolucao {
  if (!alvo) return MAL_CONFIGURADA
  const dadas = new Map(respostas)
  const valores = new Map<string, string>()
  const respondidos = new Map<string, string>()
  const livres: string[] = []
  let perguntas = 0
  for (const { nome, origem } of parametros) {
    if (!nome) return MAL_CONFIGURADA
    switch (origem.de) {
      case 'contato': {
        // Os dígitos de um "@lid" não são um telefone, e podem ser os do telefone de outro cliente.
        const numero = telefoneDoChat(chaveDeChat(chatId))
        if (!numero) return { tipo: 'falhou', motivo: 'contato-sem-numero' }
        valores.set(nome, numero)
        break
      }
      case 'fixo':
        if (!origem.valor) return MAL_CONFIGURADA
        valores.set(nome, origem.valor)
        break
      case 'resposta': {
        perguntas++
        const resposta = dadas.get(nome)
        if (resposta) respondidos.set(nome, resposta)
        else if (!origem.pergunta) return MAL_CONFIGURADA
        else return { tipo: 'perguntar', pergunta: { campo: nome, texto: origem.pergunta }, perguntas }
        break
      }
      case 'texto-livre':
        livres.push(nome)
    }
  }
  return {
    tipo: 'pronto',
    escopo: {
      ferramenta,
      alvo,
      valores: Object.fromEntries(valores),
      respostas: Object.fromEntries(respondidos),
      livres,
    },
    perguntas,
  }
}
