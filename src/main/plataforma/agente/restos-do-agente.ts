import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { readdir, readFile, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, join } from 'node:path'
import { codigoDoErro } from '#main/base/erros'
import { semEsperar } from '#main/base/sem-esperar'
import { pastaDeDados, sistema } from '#main/plataforma/aplicativo'
import { encerrarProcessosCom } from '#main/plataforma/processos'

/** A configuração do agente, uma só para todas as contas e Obrelas. */
export const pastaSdk = (): string => join(pastaDeDados(), 'agent-sdk')
const pastaDosRestos = (): string => join(pastaSdk(), 'tmp')
/** Cada agente se anota aqui enquanto vive; o que é morto não se apaga. */
const pastaDosVivos = (): string => join(pastaSdk(), 'sessions')
/** Respostas de ferramenta longas demais para o pedido ao modelo. */
export const pastaDasRespostas = (): string => join(pastaSdk(), 'projects')

/** Só o começo: um nome longo deixaria sem lugar os endereços locais que o agente abre dentro da pasta. */
const TAMANHO_DO_NOME = 8

/** Tem o mesmo nome da pasta temporária da sessão. */
export const pastaDasRespostasDa = (sessao: string): string =>
  join(pastaDasRespostas(), sessao.slice(0, TAMANHO_DO_NOME))

/** Uma por execução: ficam nela registros com dados de clientes. O nome diz de que sessão do agente ela é. */
export function criarPastaTemporaria(sessao: string): string {
  const pasta = join(pastaDosRestos(), sessao.slice(0, TAMANHO_DO_NOME))
  mkdirSync(pasta, { recursive: true })
  return pasta
}

/**
 * Um desligamento no meio da gravação a deixa vazia ou pela metade, e com ela assim nenhum agente responde mais.
 * Sem ela, ele começa outra: nada do que guarda faz falta.
 */
export async function descartarConfiguracaoEstragada(): Promise<void> {
  const configuracao = join(pastaSdk(), '.claude.json')
  try {
    JSON.parse(await readFile(configuracao, 'utf8'))
  } catch (erro) {
    if (codigoDoErro(erro) === 'ENOENT') return
    console.error('[runtime] a configuração do agente está estragada, e ele começa outra:', erro)
    await rm(configuracao, { recursive: true, force: true, maxRetries: 3 }).catch((erro) =>
      console.error('[runtime] não apaguei a configuração estragada do agente:', erro),
    )
  }
}

export function apagarRestos(temporaria: string): void {
  for (const pasta of [temporaria, pastaDasRespostasDa(basename(temporaria))]) apagarAosPoucos(pasta)
  if (sistema === 'mac')
    semEsperar(
      apagarRegistrosNoMac(homedir(), pastaDeDados()),
      '[runtime] não apaguei os registros do agente:',
    )
}

/** O processo pode levar um instante para soltar os arquivos. */
function apagarAosPoucos(caminho: string): void {
  semEsperar(
    rm(caminho, { recursive: true, force: true, maxRetries: 5, retryDelay: 500 }),
    '[runtime] os restos de uma execução ficam no disco até a próxima abertura:',
  )
}

/**
 * No Mac só a pasta pessoal muda o lugar dos registros, e com outra o "~" do agente não seria o da guarda.
 * Ele os separa pela pasta de trabalho, e a de toda execução fica dentro dos nossos dados.
 */
export async function apagarRegistrosNoMac(casa: string, dados: string): Promise<void> {
  const registros = join(casa, 'Library/Caches/claude-cli-nodejs')
  if (!existsSync(registros)) return
  const nossas = `${dados}/`.replace(/[^a-zA-Z0-9]/g, '-')
  for (const nome of await readdir(registros))
    if (nome.startsWith(nossas)) await rm(join(registros, nome), { recursive: true, force: true })
}

/**
 * Na abertura, antes de qualquer execução: o que ficou de um aplicativo morto no meio de uma. O agente dela
 * pode estar vivo, à espera do modelo.
 */
export async function limparSobrasDoAgente(): Promise<void> {
  // Listadas já: as que nascerem durante a espera são de execuções de agora.
  const sessoes = conteudoDe(pastaDosRestos())
  const outras = [pastaDasRespostas(), pastaDosVivos()].flatMap(conteudoDe)
  // Antes de apagar: no Windows, o que um agente vivo tem aberto não sai do disco.
  if (sessoes.length > 0)
    await encerrarProcessosCom(sessoes.map((sessao) => `--session-id=${basename(sessao)}`)).catch((erro) =>
      console.error('[runtime] não procurei os agentes que sobraram:', erro),
    )
  for (const sessao of sessoes) apagarRestos(sessao)
  for (const outra of outras) apagarAosPoucos(outra)
}

const conteudoDe = (pasta: string): string[] =>
  existsSync(pasta) ? readdirSync(pasta).map((nome) => join(pasta, nome)) : []
