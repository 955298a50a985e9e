import { randomUUID } from 'node:crypto'
import { EventEmitter, once } from 'node:events'
import type { WebSocket } from 'ws'
import type { Evento } from './mensagens'

type Transporte = 'cabecalho' | 'query'

/** Uma tentativa de ligação, aceita ou não. */
type Ligacao = { transporte: Transporte; desde: number | null }

type Quadro = { at: number; id: unknown; texto: string }

export const CHAVE_RECUSADA = 4001
const SERVICO_FORA_DO_AR = 1013
const TETO_DE_QUADROS_GUARDADOS = 5_000

/** O relay de uma conta: guarda os últimos eventos e os empurra a quem estiver ligado. */
export class Relay {
  readonly ligacoes: Ligacao[] = []
  private readonly quadros: Quadro[] = []
  private readonly ouvintes = new Set<WebSocket>()
  private readonly avisos = new EventEmitter()
  private ultimoAt = 0
  private recusados: Transporte[] = []
  private foraDoAr = false

  get temOuvinte(): boolean {
    return this.ouvintes.size > 0
  }

  aceitar(socket: WebSocket, ligacao: Ligacao): void {
    this.ligacoes.push(ligacao)
    if (this.foraDoAr || this.recusados.includes(ligacao.transporte)) {
      socket.close(this.foraDoAr ? SERVICO_FORA_DO_AR : CHAVE_RECUSADA)
      return
    }
    this.ouvintes.add(socket)
    socket.on('close', () => this.ouvintes.delete(socket))
    socket.on('ping', (dados) => this.ouvintes.has(socket) && socket.pong(dados))
    for (const quadro of this.quadrosDeAbertura(ligacao.desde)) socket.send(quadro)
    this.avisos.emit('ligado')
  }

  publicar(evento: Evento, slot: number): void {
    const at = this.proximoAt()
    const texto = JSON.stringify({ ...evento, _talvim: { id: randomUUID(), at, slot } })
    this.quadros.push({ at, id: evento.payload.id, texto })
    if (this.quadros.length > TETO_DE_QUADROS_GUARDADOS) this.quadros.shift()
    this.mandarCru(texto)
  }

  /** Espera o aplicativo: o que se escreve antes da primeira ligação dele nunca lhe chega. */
  async ligado(): Promise<void> {
    if (!this.temOuvinte) await once(this.avisos, 'ligado')
  }

  /** Corta as ligações abertas, sem despedida; a próxima é aceita. */
  derrubar(): void {
    for (const socket of this.ouvintes) socket.terminate()
    this.ouvintes.clear()
  }

  /** As ligações abertas continuam de pé, mas não recebem mais evento nem pong. */
  silenciar(): void {
    this.ouvintes.clear()
  }

  /** Até `voltar`, toda ligação é fechada assim que abre. */
  sairDoAr(): void {
    this.foraDoAr = true
    this.derrubar()
  }

  /** Até `voltar`; com um transporte, só a chave que vem por ele é recusada. */
  recusarChave(transporte?: Transporte): void {
    this.recusados = transporte ? [transporte] : ['cabecalho', 'query']
    for (const socket of this.ouvintes) socket.close(CHAVE_RECUSADA)
    this.ouvintes.clear()
  }

  voltar(): void {
    this.foraDoAr = false
    this.recusados = []
  }

  /** A mesma mensagem outra vez, em um evento novo: o cursor nunca anda para trás. */
  repetir({ id, slot }: { id: string; slot: number }): void {
    const quadro = this.quadros.find((guardado) => guardado.id === id)
    if (!quadro) throw new Error(`O relay não guarda a mensagem ${id}.`)
    this.publicar(JSON.parse(quadro.texto), slot)
  }

  /** Vai como está, só a quem está ligado agora. */
  mandarCru(quadro: string | Buffer): void {
    for (const socket of this.ouvintes) socket.send(quadro)
  }

  /** Quem chega sem cursor ganha um: senão, uma queda antes do primeiro evento perderia mensagens. */
  private quadrosDeAbertura(desde: number | null): string[] {
    if (desde === null) return [JSON.stringify({ event: 'relay.pronto', _talvim: { at: this.proximoAt() } })]
    return this.quadros.filter(({ at }) => at > desde).map(({ texto }) => texto)
  }

  /** Parte do relógio, para crescer também de uma abertura do serviço para a outra. */
  private proximoAt(): number {
    this.ultimoAt = Math.max(this.ultimoAt + 1, Date.now())
    return this.ultimoAt
  }
}
