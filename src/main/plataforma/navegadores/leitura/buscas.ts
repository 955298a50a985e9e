import { ignorar } from '#main/base/erros'
import type { Sessao } from './fio'

/** Depois da última resposta, a página ainda desenha o que chegou. */
const SOSSEGO = 500
const PACIENCIA = {
  /** Quem passa disto é um site que fica à espera de novidades. */
  busca: 20_000,
  /** Uma resposta que começou e parou de vir é um canal aberto, que não termina. */
  resposta: 1_500,
  /** O que se mandou por um canal aberto nem sempre tem resposta. */
  canal: 2_000,
}
/** O que uma resposta faz a página pedir em seguida. */
const UM_INSTANTE = 100
/** O mesmo endereço, lido mais vezes que isto por um gesto só, é a página que pergunta por novidades. */
const TETO_DE_REPETICOES = 3
/** Muda a cada vez só para a resposta não vir da memória do navegador. */
const HORA_NO_ENDERECO = /\d{10,}/g
/** Uma página pode pedir sem parar, e cada pedido chega aqui. */
const TETO_DE_PEDIDOS = 3_000
const DOS_SCRIPTS = ['XHR', 'Fetch', 'Script']
const SO_LEEM = ['GET', 'HEAD', 'OPTIONS']

type Busca = {
  desde: number
  limite: number
  url: string
  /** O que o mesmo pedido, feito de novo, tem de igual. */
  chave: string
  muda: boolean
  /** O que uma página pede ao abrir diz dela, e não do gesto que a abriu. */
  doGesto: boolean
}

/** O que o site não fez do que a página lhe pediu. */
export type Negada = { url: string; porque: string }

/** O que os scripts de uma página pediram ao site e ainda não chegou. */
export class Buscas {
  private readonly abertas = new Map<string, Busca>()
  /** O que a página pede o tempo todo, e não se espera. */
  private readonly costumes = new Set<string>()
  private readonly respondidas = new Map<string, number>()
  private readonly negadasPelaChave = new Map<string, Negada>()
  private gesto = 0
  private trocouDePagina = false
  private ultima = 0
  private pedidos = 0

  constructor(
    private readonly aba: Sessao,
    quadro: string,
  ) {
    aba.on('Network.requestWillBeSent', ({ requestId, type = '', frameId, request: { url, method } }) => {
      if (++this.pedidos === TETO_DE_PEDIDOS) this.desistir()
      if (this.pedidos >= TETO_DE_PEDIDOS) return
      const ehPagina = type === 'Document' && frameId === quadro
      const muda = !SO_LEEM.includes(method)
      const chave = `${method} ${url.replace(HORA_NO_ENDERECO, '')}`
      if (!muda && (this.respondidas.get(chave) ?? 0) >= TETO_DE_REPETICOES) this.costumes.add(chave)
      if (this.costumes.has(chave) || !(ehPagina || DOS_SCRIPTS.includes(type))) return
      const doGesto = ehPagina || !this.trocouDePagina
      this.trocouDePagina ||= ehPagina
      this.abrir(requestId, PACIENCIA.busca, { url, chave, muda, doGesto })
    })
    aba.on('Network.responseReceived', ({ requestId, response: { status } }) => {
      const busca = this.abertas.get(requestId)
      const limite = busca?.muda ? 400 : 500
      if (busca) this.julgar(busca, status >= limite ? `respondeu com o erro ${status}` : undefined)
      this.adiar(requestId)
    })
    aba.on('Network.dataReceived', ({ requestId }) => this.adiar(requestId))
    aba.on('Network.loadingFinished', ({ requestId }) => this.terminar(requestId))
    aba.on('Network.loadingFailed', ({ requestId, canceled }) => {
      const busca = this.abertas.get(requestId)
      if (busca && !canceled) this.julgar(busca, 'não respondeu')
      this.terminar(requestId)
    })
    aba.on('Network.webSocketFrameSent', ({ requestId }) =>
      this.abrir(requestId, PACIENCIA.canal, { url: '', chave: '', muda: false, doGesto: false }),
    )
    aba.on('Network.webSocketFrameReceived', ({ requestId }) => this.terminar(requestId))
  }

  /** Sem guardar as respostas, que podem ser enormes. */
  ligar(): Promise<unknown> {
    return this.aba.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 })
  }

  get paradas(): boolean {
    return !this.falta(0) && performance.now() - this.ultima >= SOSSEGO
  }

  /** O que a página pedir a partir daqui é por causa dele. */
  comecarGesto(): void {
    this.gesto = performance.now()
    this.trocouDePagina = false
    this.negadasPelaChave.clear()
    this.respondidas.clear()
  }

  get faltaAoGesto(): boolean {
    return this.falta(this.gesto) || performance.now() - this.ultima < UM_INSTANTE
  }

  /** A página pode ter pedido de novo, e então vale a última resposta. */
  get negadas(): Negada[] {
    return [...this.negadasPelaChave.values()]
  }

  /** O que ainda falta, quando se cansa de esperar. */
  desistirDoGesto(): void {
    for (const busca of this.abertas.values()) {
      if (busca.desde < this.gesto) continue
      // Pedido outra vez, seria esperado outra vez.
      this.costumes.add(busca.chave)
      if (busca.muda) this.julgar(busca, 'não respondeu')
    }
  }

  private falta(desde: number): boolean {
    const agora = performance.now()
    return [...this.abertas.values()].some((busca) => busca.desde >= desde && agora < busca.limite)
  }

  private abrir(id: string, paciencia: number, busca: Omit<Busca, 'desde' | 'limite'>): void {
    const desde = performance.now()
    this.abertas.set(id, { ...busca, desde, limite: desde + paciencia })
  }

  private adiar(id: string): void {
    const busca = this.abertas.get(id)
    if (busca) busca.limite = performance.now() + PACIENCIA.resposta
  }

  private julgar({ chave, url, desde, doGesto }: Busca, porque: string | undefined): void {
    if (porque && doGesto && desde >= this.gesto) this.negadasPelaChave.set(chave, { url, porque })
    else this.negadasPelaChave.delete(chave)
  }

  private terminar(id: string): void {
    const busca = this.abertas.get(id)
    if (!busca) return
    this.abertas.delete(id)
    this.ultima = performance.now()
    this.respondidas.set(busca.chave, (this.respondidas.get(busca.chave) ?? 0) + 1)
  }

  private desistir(): void {
    this.abertas.clear()
    this.aba.send('Network.disable').catch(ignorar)
  }
}
