import { ignorar } from '#main/base/erros'
import type { Sessao } from './fio'

/** Depois da última resposta, a página ainda desenha o que chegou. */
const SOSSEGO = 500
/** Uma busca que passa disto é a de um site que fica à espera de novidades. */
const PACIENCIA_COM_UMA_BUSCA = 20_000
/** Uma página pode pedir sem parar, e cada pedido chega aqui. */
const TETO_DE_PEDIDOS = 3_000

/** O que os scripts de uma página pediram ao site e ainda não chegou. */
export class Buscas {
  private readonly abertas = new Map<string, number>()
  private ultima = 0
  private pedidos = 0

  constructor(private readonly aba: Sessao) {
    aba.on('Network.requestWillBeSent', ({ requestId, type }) => {
      if (++this.pedidos === TETO_DE_PEDIDOS) this.desistir()
      if (this.pedidos >= TETO_DE_PEDIDOS) return
      if (type === 'XHR' || type === 'Fetch' || type === 'Script')
        this.abertas.set(requestId, performance.now())
    })
    const terminar = ({ requestId }: { requestId: string }) => {
      if (this.abertas.delete(requestId)) this.ultima = performance.now()
    }
    aba.on('Network.loadingFinished', terminar)
    aba.on('Network.loadingFailed', terminar)
  }

  /** Sem guardar as respostas, que podem ser enormes. */
  ligar(): Promise<unknown> {
    return this.aba.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 })
  }

  get paradas(): boolean {
    const agora = performance.now()
    const espera = [...this.abertas.values()].some((desde) => agora - desde < PACIENCIA_COM_UMA_BUSCA)
    return !espera && agora - this.ultima >= SOSSEGO
  }

  private desistir(): void {
    this.abertas.clear()
    this.aba.send('Network.disable').catch(ignorar)
  }
}
