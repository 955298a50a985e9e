import { API_PADRAO, RELAY_PADRAO } from '#main/base/ajustes'
import { appEmpacotado } from '#main/plataforma/aplicativo'
import { type AvisoAmbiente, avaliarAmbiente, porPadroes, tirarChavesDeDev, urlDeDev } from './ambiente'
import { chaveAtiva, largarConta, lerContaDoDisco, normalizarChave, trocarDeConta } from './conta'
import { migrarDadosParaAPastaDaConta } from './dados-da-raiz'

export type ContaDoServico = { cliente: string }
export type Conferencia = { ok: true; dados: ContaDoServico } | { ok: false; motivo: 'recusada' | 'offline' }

/** Um cabeçalho não aceita outros caracteres; com eles nem há o que perguntar ao serviço. */
const CABE_NUM_CABECALHO = /^[\x20-\x7e]+$/

/** O `antesDaTrava` de uma troca é a última chance de gravar na conta que estava aberta. */
const NADA_A_GRAVAR = (): void => {}

const estado = {
  apiUrl: API_PADRAO,
  wsUrl: RELAY_PADRAO,
  injetadasPorNos: [] as string[],
  aviso: null as AvisoAmbiente | null,
}

/** Uma vez por processo, antes de o estado da equipe ser lido: é aqui que se decide de qual conta ele é. */
export function carregarConfiguracao(): void {
  if (!appEmpacotado) lerArquivoEnv()
  const ignoradas = appEmpacotado ? tirarChavesDeDev(process.env) : new Map<string, string>()
  estado.injetadasPorNos = porPadroes(process.env)
  lerContaDoDisco()
  estado.apiUrl = enderecoDoServico('TALVIM_API_URL', ['http:', 'https:'], API_PADRAO).replace(/\/+$/, '')
  estado.wsUrl = enderecoDoServico('TALVIM_WS_URL', ['ws:', 'wss:'], RELAY_PADRAO)
  estado.aviso = avaliarAmbiente(ignoradas)
  trazerDadosDaRaiz()
}

export const getApiUrl = (): string => estado.apiUrl
export const getWsUrl = (): string => estado.wsUrl

/** O que o gestor precisa ver quando a janela estiver pronta; `null` quando não há nada. */
export const avisoAmbiente = (): AvisoAmbiente | null => estado.aviso

export function cabecalhosApi(json = false): Record<string, string> {
  const chave = chaveAtiva()
  return {
    ...(json && { 'Content-Type': 'application/json' }),
    ...(chave !== null && { Authorization: `Bearer ${chave}` }),
  }
}

/** Só para o processo do agente: no ambiente do aplicativo, todo programa que ele abre herdaria a chave. */
export function acessoAoModelo(): Record<string, string> {
  const chave = chaveAtiva()
  return {
    ANTHROPIC_BASE_URL: `${estado.apiUrl}/anthropic`,
    ...(chave !== null && { ANTHROPIC_AUTH_TOKEN: chave }),
  }
}

/** O processo que nasce de um reinício herda o ambiente, e tomaria os nossos padrões por escolha de alguém. */
export function limparAmbienteInjetado(): void {
  for (const chave of estado.injetadasPorNos) delete process.env[chave]
}

export async function conferirChaveDaConta(chave: string): Promise<Conferencia> {
  const normal = normalizarChave(chave)
  if (!CABE_NUM_CABECALHO.test(normal)) return { ok: false, motivo: 'recusada' }
  try {
    const resposta = await fetch(`${estado.apiUrl}/me`, { headers: { Authorization: `Bearer ${normal}` } })
    if (resposta.status === 401 || resposta.status === 403) return { ok: false, motivo: 'recusada' }
    const corpo: unknown = resposta.ok ? await resposta.json() : null
    if (typeof corpo !== 'object' || corpo === null || Array.isArray(corpo))
      return { ok: false, motivo: 'offline' }
    const cliente = 'cliente' in corpo && typeof corpo.cliente === 'string' ? corpo.cliente : ''
    return { ok: true, dados: { cliente } }
  } catch {
    return { ok: false, motivo: 'offline' }
  }
}

/** `null`: o serviço recusou a chave ou não respondeu, e nada mudou. Depois do sim, o processo precisa reabrir. */
export async function entrarComChave(
  digitada: string,
  antesDaTrava = NADA_A_GRAVAR,
): Promise<ContaDoServico | null> {
  const conferencia = await conferirChaveDaConta(digitada)
  if (!conferencia.ok) return null

  // Daqui ao fim nada espera: uma gravação no meio poria o estado de uma conta na pasta da outra.
  trocarDeConta(digitada, conferencia.dados.cliente, antesDaTrava)
  trazerDadosDaRaiz()
  return conferencia.dados
}

export function entrarComContaLembrada(chave: string, antesDaTrava = NADA_A_GRAVAR): void {
  trocarDeConta(chave, '', antesDaTrava)
}

/** `false`: não consegui sair, e nada mudou. */
export const sairDaConta = (antesDaTrava = NADA_A_GRAVAR): boolean => largarConta(antesDaTrava)

function lerArquivoEnv(): void {
  try {
    process.loadEnvFile()
  } catch {
    // O .env é opcional.
  }
}

function enderecoDoServico(chave: string, esquemas: string[], padrao: string): string {
  return appEmpacotado ? padrao : (urlDeDev(process.env, chave, esquemas) ?? padrao)
}

function trazerDadosDaRaiz(): void {
  try {
    migrarDadosParaAPastaDaConta()
  } catch (erro) {
    console.error('[config] a cópia dos dados antigos não aconteceu:', erro)
  }
}
