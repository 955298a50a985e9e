import type { IncomingMessage, ServerResponse } from 'node:http'

export function responder(resposta: ServerResponse, status: number, corpo: unknown): void {
  resposta.writeHead(status, { 'content-type': 'application/json' })
  resposta.end(JSON.stringify(corpo))
}

export const urlDe = (pedido: IncomingMessage): URL => new URL(pedido.url ?? '/', 'http://127.0.0.1')

export const chaveDoCabecalho = (pedido: IncomingMessage): string =>
  /^Bearer (.+)$/.exec(pedido.headers.authorization ?? '')?.[1] ?? ''

/** Qualquer site aberto neste computador alcança o loopback, e um nome dele pode ser apontado para cá. */
export function veioDeOutroSite({ headers: { host, origin }, socket }: IncomingMessage): boolean {
  const ehDaqui = host === `127.0.0.1:${socket.localPort}` || host === `localhost:${socket.localPort}`
  return !ehDaqui || (origin !== undefined && origin !== `http://${host}`)
}
