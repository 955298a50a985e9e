import type * as Sdk from '@anthropic-ai/claude-agent-sdk'
import type { ZodRawShape } from 'zod'
import type { Ant } from '#shared/obrelas'
import type { AcessoEfetivo } from '../acesso'
import type { Bases } from '../caminhos-da-ferramenta'
import { semAcessoParaFerramenta } from '../concessoes'
import type { Colonia, GanchosDaExecucao } from '../contratos'
import type { Ferrolho } from '../ferrolho'
import type { Condicao } from './condicoes'
import type { FatosDaExecucao } from './fatos'

/** O pacote do agente, que só é carregado na primeira execução. */
export type SdkDoAgente = Pick<typeof Sdk, 'tool' | 'createSdkMcpServer'>

type Definicao = NonNullable<Parameters<SdkDoAgente['createSdkMcpServer']>[0]['tools']>[number]

/** O que as ferramentas de uma execução dividem; vive tanto quanto ela. */
export type ExecucaoDasFerramentas = {
  fatos: FatosDaExecucao
  obterAnt: () => Ant
  /** Refeito a cada pergunta: o que o gestor tira no meio da tarefa vale na próxima chamada. */
  obterAcesso: () => AcessoEfetivo
  colonia: Colonia
  ganchos: GanchosDaExecucao
  ferrolho: Ferrolho
  cwd: string
  bases: Bases
}

type Receita<Nome extends string, Campos extends ZodRawShape> = {
  nome: Nome
  quando: Condicao
  /** O que o modelo lê; o agente corta depois de 4.096 letras. */
  descricao: string | ((fatos: FatosDaExecucao) => string)
  campos: Campos
  /** Não muda nada: o agente pode chamá-la junto com outras. */
  soLe?: true
  /** O texto é a resposta ou a recusa, as duas para o modelo ler. */
  usar: (entrada: Sdk.InferShape<Campos>, execucao: ExecucaoDasFerramentas) => string | Promise<string>
}

export type Ferramenta<Nome extends string = string> = {
  nome: Nome
  quando: Condicao
  definir?: (execucao: ExecucaoDasFerramentas, sdk: SdkDoAgente) => Definicao
}

export function ferramenta<const Nome extends string, Campos extends ZodRawShape>(
  receita: Receita<Nome, Campos>,
): Ferramenta<Nome> {
  const { nome, quando, descricao, campos, soLe = false, usar } = receita
  return {
    nome,
    quando,
    definir: (execucao, sdk) =>
      sdk.tool(
        nome,
        typeof descricao === 'string' ? descricao : descricao(execucao.fatos),
        campos,
        async (entrada) => {
          // A guarda não é perguntada sobre as nossas ferramentas: a conferência é aqui.
          const recusa = semAcessoParaFerramenta(nome, execucao.obterAcesso())
          const text = recusa ?? (await usar(entrada, execucao))
          return { content: [{ type: 'text', text }] }
        },
        { annotations: { readOnlyHint: soLe } },
      ),
  }
}

/** O lugar de uma ferramenta cujo assunto ainda não chegou: nunca é registrada. */
export const porVir = <const Nome extends string>(nome: Nome, quando: Condicao): Ferramenta<Nome> => ({
  nome,
  quando,
})
