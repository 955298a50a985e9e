import { basename } from 'node:path'
import type { Options, SpawnedProcess, SpawnOptions } from '@anthropic-ai/claude-agent-sdk'
import { dentroDoPrazo } from '#main/base/prazo'
import { acessoAoModelo } from '#main/conta/configuracao'
import { lancar } from '#main/plataforma/agente/lancador/lancador'
import { ambienteDoInterpretador } from '#main/plataforma/agente/programa-do-agente'
import { apagarRestos, pastaSdk } from '#main/plataforma/agente/restos-do-agente'

type Ambiente = Record<string, string | undefined>

const CAUDA_DO_STDERR = 4_000
const ESPERA_DO_STDERR = 300
const FOLGA_DEPOIS_DA_SAIDA = 150

/** O que este computador guarda para outros usos do mesmo agente não vale para as Obrelas. */
const DE_OUTROS_USOS = /^(?:ANTHROPIC_|CLAUDE)/i
const DO_APLICATIVO = new Set(['CLAUDE_CODE_GIT_BASH_PATH'])

const AJUSTES_DO_AGENTE = {
  // Sem limite de silêncio: uma colega pode levar 15 minutos para responder.
  CLAUDE_CODE_SDK_MCP_TOOL_IDLE_TIMEOUT: '0',
  // Sem rede, dez tentativas levam três minutos: o vigia corta antes, e o gestor não fica sabendo por quê.
  CLAUDE_CODE_MAX_RETRIES: '6',
  // Com a marca, o começo do prompt muda a cada mensagem e o modelo não o reaproveita.
  CLAUDE_CODE_ATTRIBUTION_HEADER: '0',
  // Ele contaria a ela o nome do modelo, que é assunto interno, e conselhos para quem programa.
  CLAUDE_CODE_DISABLE_ENVIRONMENT_INFO: '1',
  CLAUDE_CODE_DISABLE_TERMINAL_TITLE: '1',
  CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
  // A descrição de uma ferramenta lista as conexões e os campos delas; sem isto ele a corta em 4.096 letras.
  CLAUDE_CODE_MAX_MCP_DESCRIPTION_LENGTH: '300000',
  // As nossas ferramentas já vão inteiras no pedido; buscá-las gastaria passos.
  ENABLE_TOOL_SEARCH: 'false',
}

type ProcessoDoAgente = {
  modelo: string
  balde: BaldeDeStderr
  temporaria: string
  abortada: AbortSignal
}

export type BaldeDeStderr = ReturnType<typeof baldeDeStderr>

/** O fim da saída de erro do processo, onde costuma estar o motivo de ele ter parado. */
export function baldeDeStderr() {
  let cauda = ''
  let fechou = (): void => {}
  const fechado = new Promise<void>((resolver) => {
    fechou = resolver
  })
  return {
    guardar: (pedaco: string): void => {
      cauda = (cauda + pedaco).slice(-CAUDA_DO_STDERR)
    },
    fechou,
    /** O aviso de que o processo saiu pode chegar antes do último pedaço. */
    lerQuandoFechar: async (): Promise<string> => {
      await dentroDoPrazo(fechado, ESPERA_DO_STDERR)
      return cauda
    },
  }
}

function ambienteDoSdk({ modelo, temporaria }: ProcessoDoAgente): Ambiente {
  return {
    ...AJUSTES_DO_AGENTE,
    CLAUDE_CONFIG_DIR: pastaSdk(),
    // Separa as respostas longas de cada execução; sem isto, as de todas ficam na mesma pasta.
    CLAUDE_CODE_PROJECT_DIR_NAME: basename(temporaria),
    CLAUDE_CODE_TMPDIR: temporaria,
    TMPDIR: temporaria,
    // Os registros dele: no Linux vão para a primeira, e no Windows, para a segunda.
    XDG_CACHE_HOME: temporaria,
    LOCALAPPDATA: temporaria,
    ...ambienteDoInterpretador(),
    ...ambienteDoModelo(modelo),
  }
}

export function ambienteDoModelo(modelo: string): Ambiente {
  if (!modelo.startsWith('deepseek')) return {}
  const rapido = 'deepseek-v4-flash'
  return {
    ANTHROPIC_MODEL: modelo,
    ANTHROPIC_DEFAULT_OPUS_MODEL: modelo,
    ANTHROPIC_DEFAULT_SONNET_MODEL: modelo,
    ANTHROPIC_DEFAULT_HAIKU_MODEL: rapido,
    ANTHROPIC_SMALL_FAST_MODEL: rapido,
    CLAUDE_CODE_SUBAGENT_MODEL: rapido,
  }
}

type OpcoesDeProcesso = Required<Pick<Options, 'env' | 'spawnClaudeCodeProcess'>>

export function opcoesDeProcesso(agente: ProcessoDoAgente): OpcoesDeProcesso {
  const doAplicativo = Object.entries(process.env).filter(
    ([nome]) => DO_APLICATIVO.has(nome) || !DE_OUTROS_USOS.test(nome),
  )
  return {
    env: { ...Object.fromEntries(doAplicativo), ...acessoAoModelo(), ...ambienteDoSdk(agente) },
    spawnClaudeCodeProcess: (pedido) => iniciarProcesso(pedido, agente),
  }
}

/** Aberto por nós, e não pelo pacote, para saber quando ele sai. */
function iniciarProcesso(pedido: SpawnOptions, agente: ProcessoDoAgente): SpawnedProcess {
  const { command, args, cwd, env, signal } = pedido
  const { balde, temporaria, abortada } = agente
  const processo = lancar({
    programa: command,
    argumentos: args,
    cwd,
    env: { ...env, ...ambienteDoSdk(agente) },
  })
  // O pacote só fecha a entrada dele e espera dois segundos, que dão para mais uma fala do modelo. E um aviso
  // não basta: o que emperrou não o ouve, e ficaria aberto.
  const encerrar = () => processo.kill('SIGKILL')
  for (const aviso of [abortada, signal]) aviso.addEventListener('abort', encerrar)
  if (signal.aborted) encerrar()
  processo.stderr.setEncoding('utf8').on('data', balde.guardar).on('close', balde.fechou)
  // Um neto que herdou a saída de erro pode mantê-la aberta.
  processo.once('exit', () => setTimeout(balde.fechou, FOLGA_DEPOIS_DA_SAIDA))
  // Só agora: enquanto vive, ele cria a pasta de novo para gravar os registros.
  for (const fim of ['exit', 'error']) processo.once(fim, () => apagarRestos(temporaria))
  return processo
}
