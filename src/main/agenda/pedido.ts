import { codigoDoErro, mensagemDoErro } from '#main/base/erros'
import { registroDe } from '#main/base/texto'

export type Respondido = { ok: boolean; status: number; corpo: Record<string, unknown> }
type Pedido = { method: string; headers?: Record<string, string>; body?: string | URLSearchParams }

export const PRAZO_CHAMADA_MS = 15_000

export class PrazoVencido extends Error {}

/** Lança quando a resposta não chega inteira: um corpo cortado não pode passar por uma agenda vazia. */
export async function pedir(endereco: string | URL, pedido: Pedido): Promise<Respondido> {
  const corte = new AbortController()
  const relogio = setTimeout(() => corte.abort(), PRAZO_CHAMADA_MS)
  try {
    // Uma ligação reaproveitada pode ter acabado de ser fechada do outro lado, e nenhum pedido se repete.
    const headers = { ...pedido.headers, Connection: 'close' }
    const resposta = await fetch(endereco, { ...pedido, headers, signal: corte.signal })
    return { ok: resposta.ok, status: resposta.status, corpo: lerCorpo(await resposta.text()) }
  } catch (erro) {
    if (corte.signal.aborted) throw new PrazoVencido(`sem resposta em ${PRAZO_CHAMADA_MS / 1000} s`)
    // O `fetch` diz sempre "fetch failed"; o que houve de verdade vem na causa.
    const causa = (erro instanceof Error && erro.cause) || erro
    throw new Error(mensagemDoErro(causa) || String(codigoDoErro(causa)))
  } finally {
    clearTimeout(relogio)
  }
}

export const mandarFormulario = (endereco: string, campos: Record<string, string>): Promise<Respondido> =>
  pedir(endereco, { method: 'POST', body: new URLSearchParams(campos) })

export function lerCorpo(texto: string): Record<string, unknown> {
  try {
    return registroDe(JSON.parse(texto))
  } catch {
    return {}
  }
}
