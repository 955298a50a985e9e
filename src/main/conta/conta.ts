import { createHash } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { apagarArquivo, apagarTudo } from '#main/base/apagar'
import { gravarArquivoDaMaquina, lerArquivo } from '#main/base/arquivos-do-cliente'
import { ateSoltar } from '#main/base/insistir'
import { travarGravacaoDoCliente } from '#main/base/trava'
import { pastaDeDados } from '#main/plataforma/aplicativo'

const PASTA_DE_CLIENTES = 'clientes'
const SEM_CONTA = '_sem-conta'

let ativa: string | null = null

/** A chave da conta aberta, ou `null` quando ninguém entrou. */
export const chaveAtiva = (): string | null => ativa

export const normalizarChave = (chave: string): string => chave.trim().toUpperCase()

/** Nenhum pedaço da chave pode aparecer num caminho do disco. */
export const idDaChave = (chave: string): string =>
  createHash('sha256').update(normalizarChave(chave)).digest('hex').slice(0, 16)

export const idDaContaAtiva = (): string | null => (ativa === null ? null : idDaChave(ativa))

export const pastaDeClientes = (): string => join(pastaDeDados(), PASTA_DE_CLIENTES)

export const pastaDaConta = (id: string): string => join(pastaDeClientes(), id)

/** Calculada a cada chamada: quem grava segue a troca de conta sem precisar ser avisado. */
export function pastaDoCliente(): string {
  const id = idDaContaAtiva()
  const pasta = pastaDaConta(id ?? SEM_CONTA)
  try {
    mkdirSync(pasta, { recursive: true })
  } catch (erro) {
    console.error(`[config] não consegui criar a pasta ${id === null ? 'sem conta' : 'do cliente'}:`, erro)
  }
  return pasta
}

export const arquivoDoCliente = (nome: string): string => join(pastaDoCliente(), nome)

export const pastaAnexos = (): string => arquivoDoCliente('anexos')
export const pastaRecebidos = (): string => arquivoDoCliente('recebidos')
export const pastaDoGestor = (): string => arquivoDoCliente('do-gestor')
export const pastaDosArquivosDoGestor = (): string => join(pastaDoGestor(), 'arquivos')

/** As que o próprio aplicativo enche, e que as Obrelas podem ler mesmo dentro dos dados dele. */
export const pastasNossasNoUserData = (): string[] => [
  pastaAnexos(),
  pastaRecebidos(),
  pastaDosArquivosDoGestor(),
]

export function lerContaDoDisco(): void {
  const { chave } = contaGravada()
  ativa = typeof chave === 'string' && chave.trim() ? normalizarChave(chave) : null
}

/** O nome para mostrar quando o serviço não responde. */
export function getClienteSalvo(): string {
  const { cliente } = contaGravada()
  return typeof cliente === 'string' ? cliente : 'Sua colônia'
}

export function clienteDaContaAtiva(): string {
  const { cliente } = contaGravada()
  return typeof cliente === 'string' ? cliente : ''
}

/** O arquivo vem antes da trava: se ele falhar, a conta que estava aberta continua gravando. */
export function trocarDeConta(chave: string, cliente: string, antesDaTrava: () => void): void {
  const registro = { chave: normalizarChave(chave), cliente, ativadoEm: new Date().toISOString() }
  const gravacao = gravarArquivoDaMaquina(arquivoDaContaAtiva(), registro, { segredo: true })
  if (!gravacao.ok) {
    const frase = 'Não troquei de conta: não consegui gravar neste computador. Confira o espaço em disco.'
    throw new Error(frase, { cause: gravacao.erro })
  }
  antesDaTrava()
  travarGravacaoDoCliente()
  ativa = registro.chave
}

/** `false`: o arquivo da conta não saiu do disco, e ela voltaria aberta; nada mudou. */
export function largarConta(antesDaTrava: () => void): boolean {
  try {
    ateSoltar(() => apagarArquivo(arquivoDaContaAtiva()))
  } catch (erro) {
    console.error('[config] não consegui apagar o arquivo da conta; ela continua aberta:', erro)
    return false
  }
  antesDaTrava()
  travarGravacaoDoCliente()
  ativa = null
  try {
    apagarTudo(pastaDaConta(SEM_CONTA))
  } catch (erro) {
    console.error('[config] não consegui limpar a pasta sem conta:', erro)
  }
  return true
}

const arquivoDaContaAtiva = (): string => join(pastaDeDados(), 'conta-ativa.json')

function contaGravada(): { chave?: unknown; cliente?: unknown } {
  const lido = lerArquivo(arquivoDaContaAtiva())
  return lido.estado === 'lido' && typeof lido.valor === 'object' && lido.valor !== null ? lido.valor : {}
}
