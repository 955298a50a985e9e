import { API_PADRAO, RELAY_PADRAO, SITE_PADRAO } from '#main/base/ajustes'
import { appEmpacotado } from '#main/plataforma/aplicativo'
import { type AvisoAmbiente, avaliarAmbiente, porPadroes, tirarChavesDeDev, urlDeDev } from './ambiente'
import { chaveAtiva, largarConta, lerContaDoDisco, trocarDeConta } from './conta'
import { migrarDadosParaAPastaDaConta } from './dados-da-raiz'

/** O `antesDaTrava` de uma troca é a última chance de gravar na conta que estava aberta. */
const NADA_A_GRAVAR = (): void => {}

const estado = {
  apiUrl: API_PADRAO,
  wsUrl: RELAY_PADRAO,
  siteUrl: SITE_PADRAO,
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
  estado.siteUrl = enderecoDoServico('TALVIM_SITE_URL', ['http:', 'https:'], SITE_PADRAO).replace(/\/+$/, '')
  estado.aviso = avaliarAmbiente(ignoradas)
  trazerDadosDaRaiz()
}

export const getApiUrl = (): string => estado.apiUrl
export const getWsUrl = (): string => estado.wsUrl
export const getSiteUrl = (): string => estado.siteUrl

/** O que o gestor precisa ver quando a janela estiver pronta; `null` quando não há nada. */
export const avisoAmbiente = (): AvisoAmbiente | null => estado.aviso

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

/** Nada aqui espera: uma gravação no meio poria o estado de uma conta na pasta da outra. */
export function entrarComChaveConferida(chave: string, cliente: string, antesDaTrava = NADA_A_GRAVAR): void {
  trocarDeConta(chave, cliente, antesDaTrava)
  trazerDadosDaRaiz()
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
