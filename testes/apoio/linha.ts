import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'

/** A internet entre o aplicativo e o serviço, que se pode cortar. */
export type Linha = { endereco: string; cair(): void; voltar(): void; fechar(): void }

export async function abrirLinha(servico: () => string): Promise<Linha> {
  const abertas = new Set<Socket>()
  let caida = false
  const servidor = createServer((doAplicativo) => {
    if (caida) return doAplicativo.destroy()
    const doServico = connect(Number(new URL(servico()).port), '127.0.0.1')
    for (const tomada of [doAplicativo, doServico]) {
      abertas.add(tomada)
      tomada.on('close', () => abertas.delete(tomada))
      // Só no erro: no fim, o que ainda não foi lido se perderia.
      tomada.on('error', () => [doAplicativo, doServico].forEach((uma) => void uma.destroy()))
    }
    // O serviço só atende quem o chama pelo endereço dele.
    doAplicativo.on('data', (dados) => {
      const texto = dados.toString('latin1').replaceAll(new URL(endereco()).host, new URL(servico()).host)
      doServico.write(texto, 'latin1')
    })
    doAplicativo.on('end', () => doServico.end())
    doServico.pipe(doAplicativo)
    return undefined
  })
  await once(servidor.listen(0, '127.0.0.1'), 'listening')
  const endereco = () => `http://127.0.0.1:${(servidor.address() as AddressInfo).port}`
  const cair = () => {
    caida = true
    for (const tomada of abertas) tomada.destroy()
  }
  return {
    endereco: endereco(),
    cair,
    voltar: () => (caida = false),
    fechar() {
      servidor.close()
      cair()
    },
  }
}
