import { once } from 'node:events'
import { type AddressInfo, connect, createServer } from 'node:net'
import { expect, test, vi } from 'vitest'
import { aguentarRedeLenta } from './rede-lenta'

type Conectar = (pedido: unknown, endereco: string, porta: number) => number
type TcpDoNode = { binding(nome: 'tcp_wrap'): { TCP: { prototype: { connect: Conectar } } } }

test('o endereço que demora é esperado, mesmo quando o nome também tem um IPv6 que não responde', async ({
  onTestFinished,
}) => {
  const servidor = createServer((tomada) => tomada.end()).listen(0, '127.0.0.1')
  onTestFinished(() => void servidor.close())
  await once(servidor, 'listening')

  const tcp = (process as unknown as TcpDoNode).binding('tcp_wrap').TCP.prototype
  const conectar = tcp.connect
  const demorando = vi.spyOn(tcp, 'connect').mockImplementation(function (this: unknown, ...pedido) {
    setTimeout(() => conectar.apply(this, pedido), 400)
    return 0
  })
  onTestFinished(() => demorando.mockRestore())

  aguentarRedeLenta()
  const { port } = servidor.address() as AddressInfo
  const tomada = connect({
    port,
    host: 'banco.example',
    lookup: (_nome, _opcoes, responder) =>
      responder(null, [
        { address: '127.0.0.1', family: 4 },
        { address: '::1', family: 6 },
      ]),
  })
  await once(tomada, 'connect')
  expect(tomada.remoteAddress).toBe('127.0.0.1')
  tomada.destroy()
})
