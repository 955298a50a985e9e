import type { IncomingHttpHeaders, RequestListener } from 'node:http'
import { text } from 'node:stream/consumers'

export type Pedido = { metodo: string; url: URL; cabecalhos: IncomingHttpHeaders; texto: string }

/** Um `corpo` de texto é uma página; o resto vai como JSON. */
export type Resposta = { status: number; corpo?: string | Record<string, unknown>; destino?: string }

/** No lugar do status: o pedido chegou, e a resposta se perde no caminho. */
export const A_LINHA_CAIU = 0

/** Lançada de qualquer altura de um atendimento. */
export class Recusado {
  constructor(readonly resposta: Resposta) {}
}

export async function responder(atender: () => Resposta | Promise<Resposta>): Promise<Resposta> {
  try {
    return await atender()
  } catch (erro) {
    if (erro instanceof Recusado) return erro.resposta
    throw erro
  }
}

export const siteDe =
  (atender: (pedido: Pedido) => Resposta | Promise<Resposta>): RequestListener =>
  async (entrada, saida) => {
    const { method: metodo = '', headers: cabecalhos } = entrada
    if (!('encrypted' in entrada.socket)) return void saida.writeHead(403).end('Só por https.')
    const pedido = {
      metodo,
      url: new URL(`https://${cabecalhos.host}${entrada.url}`),
      cabecalhos,
      texto: await text(entrada),
    }
    const { status, corpo, destino } = await responder(() => atender(pedido))
    if (status === A_LINHA_CAIU) return void entrada.socket.destroy()
    if (destino) saida.setHeader('location', destino)
    if (typeof corpo === 'object') saida.setHeader('content-type', 'application/json')
    saida.writeHead(status).end(typeof corpo === 'object' ? JSON.stringify(corpo) : corpo)
  }
