import { randomUUID } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import type { Bloco, ErroDoModelo, PedidoDeMensagem } from './roteiros'

/** Responde na forma da API de mensagens, inteira ou em eventos, como o pedido quiser. */
export function responderMensagem(resposta: ServerResponse, pedido: PedidoDeMensagem, blocos: Bloco[]): void {
  const motivo = blocos.some(({ type }) => type === 'tool_use') ? 'tool_use' : 'end_turn'
  const mensagem = {
    id: novoId('msg'),
    type: 'message',
    role: 'assistant',
    model: pedido.model,
    stop_sequence: null,
    usage: { input_tokens: contarTokens(pedido), output_tokens: contarTokens(blocos) },
  }
  if (!pedido.stream) {
    resposta.writeHead(200, { 'content-type': 'application/json' })
    resposta.end(JSON.stringify({ ...mensagem, content: blocos, stop_reason: motivo }))
    return
  }
  resposta.writeHead(200, { 'content-type': 'text/event-stream' })
  const enviar = (type: string, dados: object): void => {
    resposta.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...dados })}\n\n`)
  }
  enviar('message_start', { message: { ...mensagem, content: [], stop_reason: null } })
  for (const [index, bloco] of blocos.entries()) {
    const { inicio, delta } = emPartes(bloco)
    enviar('content_block_start', { index, content_block: inicio })
    if (delta) enviar('content_block_delta', { index, delta })
    enviar('content_block_stop', { index })
  }
  enviar('message_delta', { delta: { stop_reason: motivo, stop_sequence: null }, usage: mensagem.usage })
  enviar('message_stop', {})
  resposta.end()
}

export function responderErroDoModelo(
  resposta: ServerResponse,
  { status, mensagem, voltarEm }: ErroDoModelo,
): void {
  if (voltarEm !== undefined) resposta.setHeader('retry-after', voltarEm)
  resposta.writeHead(status, { 'content-type': 'application/json' })
  resposta.end(
    JSON.stringify({
      type: 'error',
      error: { type: TIPO_DO_ERRO[status] ?? 'api_error', message: mensagem },
    }),
  )
}

/** Quatro letras por token bastam: ninguém paga por estes. */
export const contarTokens = (valor: unknown): number => Math.ceil(JSON.stringify(valor).length / 4)

export const novoId = (prefixo: string): string => `${prefixo}_${randomUUID().replaceAll('-', '')}`

const TIPO_DO_ERRO: Record<number, string> = {
  400: 'invalid_request_error',
  401: 'authentication_error',
  403: 'permission_error',
  413: 'request_too_large',
  429: 'rate_limit_error',
  529: 'overloaded_error',
}

function emPartes(bloco: Bloco): { inicio: Bloco; delta?: object } {
  if (bloco.type === 'text') {
    return { inicio: { ...bloco, text: '' }, delta: { type: 'text_delta', text: bloco.text } }
  }
  if ('input' in bloco) {
    const partial_json = JSON.stringify(bloco.input)
    return { inicio: { ...bloco, input: {} }, delta: { type: 'input_json_delta', partial_json } }
  }
  return { inicio: bloco }
}
