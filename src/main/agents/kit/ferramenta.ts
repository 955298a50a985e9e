import type { InferShape, SdkMcpToolDefinition } from '@anthropic-ai/claude-agent-sdk'
import type { ZodRawShape } from 'zod'
import type { AcessoEfetivo } from '#main/agents/guarda/acesso'
import { type NomeDaFerramenta, semAcessoParaFerramenta } from '#main/agents/guarda/concessoes'
import type { PrepararGravacao } from '#main/agents/guarda/guarda-gravacao'
import { TAREFA_INTERROMPIDA } from '#main/agents/guarda/recusas'
import { anotarLeitura, type Ferrolho } from '#main/agents/origens/ferrolho'
import { slotDoContato } from '#main/agents/origens/servido'
import type { Colonia, GanchosDaExecucao } from '#main/agents/runtime/contratos'
import type { Bases } from '#main/caminhos/caminhos-da-ferramenta'
import type { Ant } from '#shared/obrelas'
import type { Condicao } from './condicoes'
import type { FatosDaExecucao } from './fatos'
import { UMA_VEZ_SO } from './uma-vez-so'

/** O pacote do agente, que só é carregado na primeira execução. */
export type SdkDoAgente = Pick<typeof import('@anthropic-ai/claude-agent-sdk'), 'createSdkMcpServer'>

type Definicao = NonNullable<Parameters<SdkDoAgente['createSdkMcpServer']>[0]['tools']>[number]

/** Acima disto o agente guarda a resposta em um arquivo; sem dizer nada, ele já faz isso com 50.000 letras. */
const MAXIMO_DA_RESPOSTA = 200_000

/** O que as ferramentas de uma execução dividem; vive tanto quanto ela. */
export type ExecucaoDasFerramentas = {
  fatos: FatosDaExecucao
  obterAnt: () => Ant
  /** Refeito a cada pergunta: o que o gestor tira no meio da tarefa vale na próxima chamada. */
  obterAcesso: () => AcessoEfetivo
  /** Já mandaram parar: o agente leva um instante para obedecer, e ainda pode pedir uma ferramenta. */
  cancelada?: () => boolean
  colonia: Colonia
  ganchos: GanchosDaExecucao
  ferrolho: Ferrolho
  cwd: string
  bases: Bases
  /** O que a guarda pergunta antes de o agente mudar um arquivo, para a nossa que faz o mesmo. */
  prepararGravacao: PrepararGravacao
}

type Receita<Nome extends NomeDaFerramenta, Campos extends ZodRawShape> = {
  nome: Nome
  /** O que ela ia fazer, como o relatório conta quando não deu certo: "Não conseguiu fazer um PDF". */
  tentativa: string
  quando: Condicao
  /** O que o modelo lê. */
  descricao: string | ((execucao: ExecucaoDasFerramentas) => string)
  /** Uma função, quando os valores aceitos dependem da execução. */
  campos: Campos | ((execucao: ExecucaoDasFerramentas) => Campos)
  /** Não muda nada: o agente pode chamá-la junto com outras. `da-casa`: se traz palavras de alguém de fora, ela mesma o anota. */
  soLe?: true | 'da-casa'
  /** O gestor tirou o acesso e `usar` não roda: para a ferramenta que registra toda recusa. */
  aoPerderAcesso?: (entrada: InferShape<Campos>, execucao: ExecucaoDasFerramentas) => void
  /** O texto é a resposta ou a recusa, as duas para o modelo ler. */
  usar: (entrada: InferShape<Campos>, execucao: ExecucaoDasFerramentas) => string | Promise<string>
}

export type Ferramenta<Nome extends NomeDaFerramenta = NomeDaFerramenta> = Pick<
  Receita<Nome, ZodRawShape>,
  'nome' | 'tentativa' | 'quando'
> & {
  definir: (execucao: ExecucaoDasFerramentas) => Definicao
}

export function ferramenta<Nome extends NomeDaFerramenta, Campos extends ZodRawShape>(
  receita: Receita<Nome, Campos>,
): Ferramenta<Nome> {
  const { nome, tentativa, quando, descricao, campos, soLe, aoPerderAcesso, usar } = receita

  async function responder(entrada: InferShape<Campos>, execucao: ExecucaoDasFerramentas): Promise<string> {
    const { fatos, ganchos } = execucao
    const novidade = UMA_VEZ_SO[nome](entrada, fatos) ? await ganchos.antesDeMudar() : null
    if (execucao.cancelada?.()) return TAREFA_INTERROMPIDA
    if (novidade) return novidade
    // A guarda não é perguntada sobre as nossas ferramentas: a conferência é aqui.
    const semAcesso = semAcessoParaFerramenta(nome, execucao.obterAcesso(), slotDoContato(fatos))
    // Até o nome de um arquivo ou de um grupo é escrito por outra pessoa.
    if (!semAcesso && soLe === true) anotarLeitura(execucao.ferrolho, { especie: 'de-passagem' })
    if (!semAcesso) return usar(entrada, execucao)
    aoPerderAcesso?.(entrada, execucao)
    return semAcesso
  }

  return {
    nome,
    tentativa,
    quando,
    definir: (execucao): SdkMcpToolDefinition<Campos> => ({
      name: nome,
      description: typeof descricao === 'string' ? descricao : descricao(execucao),
      inputSchema: typeof campos === 'function' ? campos(execucao) : campos,
      annotations: { readOnlyHint: soLe !== undefined },
      _meta: { 'anthropic/maxResultSizeChars': MAXIMO_DA_RESPOSTA },
      async handler(entrada) {
        return { content: [{ type: 'text', text: await responder(entrada, execucao) }] }
      },
    }),
  }
}

/** Para a ferramenta que espera no meio do caminho: o que valia na chamada pode não valer mais. */
export function porQueNaoPodeUsar(nome: NomeDaFerramenta, execucao: ExecucaoDasFerramentas) {
  if (execucao.cancelada?.()) return TAREFA_INTERROMPIDA
  return semAcessoParaFerramenta(nome, execucao.obterAcesso(), slotDoContato(execucao.fatos))
}

/** O que as ferramentas lembram de uma chamada para outra; a execução seguinte começa do zero. */
export function lembrancaDaExecucao<T extends object>(comeco: (execucao: ExecucaoDasFerramentas) => T) {
  const lembrancas = new WeakMap<ExecucaoDasFerramentas, T>()
  return (execucao: ExecucaoDasFerramentas): T => {
    const lembranca = lembrancas.get(execucao) ?? comeco(execucao)
    lembrancas.set(execucao, lembranca)
    return lembranca
  }
}
