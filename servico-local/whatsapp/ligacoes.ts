import type { Server } from 'node:http'
import { WebSocketServer } from 'ws'
import { chaveDoCabecalho, urlDe } from '../http'
import { CHAVE_RECUSADA, type Relay } from './relay'

export const CAMINHO_DO_RELAY = '/ws'

/** Entrega cada WebSocket ao relay da conta dele; responde a função que corta todos. */
export function atenderLigacoes(
  servidor: Server,
  relayDaChave: (chave: string) => Relay | undefined,
): () => void {
  // Quem responde ao ping é o relay, que pode estar calado.
  const porta = new WebSocketServer({ noServer: true, path: CAMINHO_DO_RELAY, autoPong: false })
  servidor.on('upgrade', (pedido, fio, inicio) => {
    porta.handleUpgrade(pedido, fio, inicio, (socket) => {
      socket.on('error', () => socket.terminate())
      const { searchParams } = urlDe(pedido)
      const naQuery = searchParams.get('token')
      const desde = searchParams.get('desde')
      const relay = relayDaChave(naQuery ?? chaveDoCabecalho(pedido))
      if (!relay) return socket.close(CHAVE_RECUSADA)
      relay.aceitar(socket, {
        transporte: naQuery === null ? 'cabecalho' : 'query',
        desde: desde === null ? null : Number(desde),
      })
    })
  })
  return () => {
    for (const socket of porta.clients) socket.terminate()
  }
}
