import { isDeepStrictEqual } from 'node:util'
import type { HookCallback, Options, Query } from '@anthropic-ai/claude-agent-sdk'
import type { SdkDoAgente } from '#main/agents/kit/ferramenta'
import type { ExecucaoEmVoo, KitDaExecucao } from '#main/agents/runtime/contratos'
import { semEtiquetas } from '#main/agents/terceiros/citacao'
import { dentroDoPrazo } from '#main/base/prazo'
import { ehRegistro } from '#main/base/texto'
import { mascarasProibidas } from '#main/caminhos/alcance-da-busca'
import { garantirCygpath, resolveCliPath } from '#main/plataforma/agente/programa-do-agente'
import { criarPastaTemporaria, pastaSdk } from '#main/plataforma/agente/restos-do-agente'
import { MODELO_DA_PRIMEIRA_TENTATIVA } from './modelos'
import { type BaldeDeStderr, opcoesDeProcesso } from './processo'
import { arrumarParaOExcel, comOTextoDoArquivo } from './texto-do-arquivo'

type Sdk = SdkDoAgente & Pick<typeof import('@anthropic-ai/claude-agent-sdk'), 'query'>
export type AgenteEmVoo = ExecucaoEmVoo & {
  conversa: Query
  /** Alguém já pediu que ele parasse. */
  parando: boolean
}

type PedidoAoAgente = {
  prompt: string
  systemPrompt: string
  kit: KitDaExecucao
  passos: number
  primeiraTentativa: boolean
  modelo: string
  balde: BaldeDeStderr
}

/** Ele responde na hora, mesmo à espera do modelo ou de uma ferramenta. */
const PRAZO_PARA_OBEDECER = 10_000

/** Sem a lista, o agente lê sem perguntar a pasta de trabalho e a da própria configuração. */
const PERGUNTAR_SEMPRE = ['Read', 'Grep', 'Write', 'Edit', 'WebSearch']

/** A guarda decide sobre a pasta de uma busca, e não sobre cada arquivo que há nela. */
const foraDasBuscas = (): string[] => mascarasProibidas().map((mascara) => `Read(${mascara})`)

/** Sem isto, o que um cliente escreve vira comando ou arquivo aberto, e um arquivo da pasta vira regra. */
const NADA_DE_FORA = {
  settingSources: [],
  verbatimPrompts: true,
} satisfies Options

const respostaComoElaLe: HookCallback = async (uso) => {
  if (uso.hook_event_name !== 'PostToolUse') return {}
  if (uso.tool_name === 'Write' || uso.tool_name === 'Edit') await arrumarParaOExcel(uso.tool_response)
  const resposta = uso.tool_name === 'Read' ? await comOTextoDoArquivo(uso.tool_response) : uso.tool_response
  // O arquivo de um cliente, o nome de um grupo ou uma linha do banco também podem imitar a voz do agente.
  const limpa = semEtiquetasEm(resposta)
  if (isDeepStrictEqual(limpa, uso.tool_response)) return {}
  const hookEventName = 'PostToolUse'
  const additionalContext = resposta === uso.tool_response ? undefined : COMO_MUDAR
  return { hookSpecificOutput: { hookEventName, updatedToolOutput: limpa, additionalContext } }
}

/** O agente só grava em UTF-8, e a recusa dele a mandaria usar um terminal. */
const COMO_MUDAR =
  'Edit e Write recusam este arquivo. Se você tem anotar_no_arquivo, é ela que o muda; se não tem, diga ao gestor.'

function semEtiquetasEm(valor: unknown): unknown {
  if (typeof valor === 'string') return semEtiquetas(valor)
  if (Array.isArray(valor)) return valor.map(semEtiquetasEm)
  if (!ehRegistro(valor)) return valor
  return Object.fromEntries(Object.entries(valor).map(([nome, dentro]) => [nome, semEtiquetasEm(dentro)]))
}

/** Só na primeira execução: o pacote pesa na abertura do aplicativo. O Node guarda o que já carregou. */
export const carregarAgente = (): Promise<Sdk> => import('@anthropic-ai/claude-agent-sdk')

export function iniciarAgente({ query }: Sdk, pedido: PedidoAoAgente): AgenteEmVoo {
  const { prompt, systemPrompt, kit, modelo, passos, primeiraTentativa, balde } = pedido
  const abortController = new AbortController()
  const temporaria = criarPastaTemporaria(kit.sessao)
  garantirCygpath()
  process.env.CLAUDE_CONFIG_DIR = pastaSdk()
  const programa = resolveCliPath()
  const conversa = query({
    prompt: semEtiquetas(prompt),
    options: {
      ...NADA_DE_FORA,
      systemPrompt: semEtiquetas(systemPrompt),
      tools: kit.embutidas,
      disallowedTools: kit.proibidas,
      permissionMode: 'default',
      // Por `allowedTools` seria igual, com um aviso no console a cada execução.
      settings: { permissions: { ask: PERGUNTAR_SEMPRE, allow: kit.permitidas, deny: foraDasBuscas() } },
      settingsDelivery: 'initialize',
      canUseTool: kit.canUseTool,
      hooks: { PostToolUse: [{ hooks: [respostaComoElaLe] }] },
      mcpServers: kit.servidores,
      cwd: kit.cwd,
      additionalDirectories: kit.diretorios,
      abortController,
      sessionId: kit.sessao,
      maxTurns: passos,
      persistSession: false,
      model: modelo,
      // O modelo barato tenta primeiro por ser rápido; pensar antes de cada passo tiraria isso dele.
      ...(primeiraTentativa && modelo === MODELO_DA_PRIMEIRA_TENTATIVA && { thinking: { type: 'disabled' } }),
      ...(programa && { pathToClaudeCodeExecutable: programa }),
      ...opcoesDeProcesso({ modelo, balde, temporaria, abortada: abortController.signal }),
    },
  })
  const agente: AgenteEmVoo = {
    conversa,
    parando: false,
    async interrupt() {
      agente.parando = true
      const obedeceu = conversa.interrupt().then(() => true)
      if (!(await dentroDoPrazo(obedeceu, PRAZO_PARA_OBEDECER))) throw new Error('o agente não responde')
    },
    abortar() {
      agente.parando = true
      abortController.abort()
    },
  }
  return agente
}
