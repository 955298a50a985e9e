import { codigoDoErro, mensagemDoErro } from '#main/base/erros'
import { apara, ehRegistro } from '#main/base/texto'
import { getApiUrl } from '#main/conta/configuracao'
import { chaveAtiva } from '#main/conta/conta'

type Registro = Record<string, unknown>

export type Chamada = {
  caminho: string
  metodo?: 'POST'
  corpo?: object
  cabecalhos?: Record<string, string>
  /** No lugar da chave da conta aberta; com `null` não vai nenhuma. */
  chave?: string | null
  /** Do pedido ao último byte da resposta. */
  prazo?: number
  /** O que abre a linha do console quando a chamada falha. */
  etiqueta?: string
  /** A linha inteira, quando a recusa não combina com a etiqueta. */
  linhaDaRecusa?: (status: number, frase: string) => string
}

export type FalhaDoServico =
  /** O serviço disse não; `frase` e `codigo` são dele, e vazios quando ele não explicou. */
  | { ok: false; motivo: 'recusa'; status: number; frase: string; codigo: string }
  /** O pedido nem chegou lá. */
  | { ok: false; motivo: 'sem-conexao' }
  /** O prazo venceu ou a ligação caiu no meio: o pedido pode ter sido atendido. */
  | { ok: false; motivo: 'sem-resposta' }
  | { ok: false; motivo: 'ilegivel' }

export type Resposta<T> = { ok: true; valor: T } | FalhaDoServico

/** Acima do teto, `tamanho` é o que o serviço anunciou ou o que já tinha chegado. */
type Baixado = { coube: true; bytes: Buffer } | { coube: false; tamanho: number }

const PRAZO_DO_SERVICO = 15_000
const QUEDAS_NO_MEIO: unknown[] = ['UND_ERR_SOCKET', 'ECONNRESET', 'EPIPE']

/** Uma chamada cuja resposta é um registro em JSON. */
export const consultarServico = (chamada: Chamada): Promise<Resposta<Registro>> =>
  chamar(chamada, lerRegistro)

/** Uma chamada em que o sim basta: o corpo da resposta nem é esperado. */
export const mandarAoServico = (chamada: Chamada): Promise<Resposta<void>> =>
  chamar({ ...chamada, metodo: 'POST' }, async () => {})

/** Para de baixar ao passar do teto, em bytes: o arquivo de um estranho não pode encher a memória. */
export const baixarDoServico = (chamada: Chamada, teto: number): Promise<Resposta<Baixado>> =>
  chamar(chamada, (resposta) => lerBytes(resposta, teto))

export const recusouCom = (falha: FalhaDoServico, status: number): boolean =>
  falha.motivo === 'recusa' && falha.status === status

export function cabecalhosApi(json = false, chave = chaveAtiva()): Record<string, string> {
  return {
    ...(json && { 'Content-Type': 'application/json' }),
    ...(chave !== null && { Authorization: `Bearer ${chave}` }),
  }
}

async function chamar<T>(chamada: Chamada, ler: (resposta: Response) => Promise<T>): Promise<Resposta<T>> {
  const { caminho, metodo = 'GET', corpo, chave = chaveAtiva(), prazo = PRAZO_DO_SERVICO } = chamada
  const corte = new AbortController()
  const relogio = setTimeout(() => corte.abort(new Error(`sem resposta em ${prazo / 1000} s`)), prazo)
  try {
    const resposta = await fetch(getApiUrl() + caminho, {
      method: metodo,
      // Uma ligação reaproveitada pode ter acabado de ser fechada do outro lado, e um envio não se repete.
      headers: { ...chamada.cabecalhos, ...cabecalhosApi(corpo !== undefined, chave), Connection: 'close' },
      body: corpo && JSON.stringify(corpo),
      signal: corte.signal,
    })
    if (resposta.ok) return { ok: true, valor: await ler(resposta) }
    const { status } = resposta
    const { error, codigo } = await lerRegistro(resposta).catch((): Registro => ({}))
    // O modelo explica a recusa em um registro; o resto do serviço, em uma frase.
    const frase = apara(ehRegistro(error) ? error.message : error)
    if (chamada.linhaDaRecusa) console.error(semAChave(chamada.linhaDaRecusa(status, frase), chave))
    else registrarFalha(chamada, chave, `o serviço respondeu ${status} ${apara(codigo)}`.trim())
    return { ok: false, motivo: 'recusa', status, frase, codigo: apara(codigo) }
  } catch (erro) {
    // O `fetch` diz sempre "fetch failed"; o que houve de verdade vem na causa.
    const causa = (erro instanceof Error && erro.cause) || erro
    registrarFalha(chamada, chave, mensagemDoErro(causa) || String(codigoDoErro(causa)))
    if (erro instanceof RespostaIlegivel) return { ok: false, motivo: 'ilegivel' }
    const podeTerChegado = corte.signal.aborted || QUEDAS_NO_MEIO.includes(codigoDoErro(causa))
    return { ok: false, motivo: podeTerChegado ? 'sem-resposta' : 'sem-conexao' }
  } finally {
    clearTimeout(relogio)
    // O que ficou por ler seguraria a ligação aberta.
    corte.abort()
  }
}

class RespostaIlegivel extends Error {}

async function lerRegistro(resposta: Response): Promise<Registro> {
  const texto = await resposta.text()
  try {
    const valor: unknown = JSON.parse(texto)
    if (ehRegistro(valor)) return valor
  } catch {
    // O erro do JSON cita o texto, e o conteúdo de uma resposta não vai ao console.
  }
  throw new RespostaIlegivel('a resposta não é um registro em JSON')
}

async function lerBytes(resposta: Response, teto: number): Promise<Baixado> {
  const anunciado = Number(resposta.headers.get('content-length'))
  if (anunciado > teto) return { coube: false, tamanho: anunciado }
  const pedacos: Uint8Array[] = []
  let tamanho = 0
  for await (const pedaco of resposta.body ?? []) {
    tamanho += pedaco.length
    if (tamanho > teto) return { coube: false, tamanho }
    pedacos.push(pedaco)
  }
  return { coube: true, bytes: Buffer.concat(pedacos) }
}

/** Sem a consulta, que leva telefones, e sem a chave, que o erro de um cabeçalho inválido repete. */
function registrarFalha({ caminho, etiqueta }: Chamada, chave: string | null, causa: string): void {
  const abertura = etiqueta ?? `[servico] ${caminho.split('?')[0]} falhou:`
  console.error(abertura, semAChave(causa, chave))
}

const semAChave = (texto: string, chave: string | null): string =>
  chave ? texto.replaceAll(chave, '…') : texto
