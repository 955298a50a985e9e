import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import type { CDPSession } from 'playwright-core'

/** Os comandos e os eventos do navegador, ou de uma aba dele, com os tipos do playwright. */
export type Sessao = Pick<CDPSession, 'send' | 'on' | 'off'>

type Mensagem = {
  id?: number
  sessionId?: string
  method?: string
  params?: { sessionId?: string }
  result?: unknown
  error?: { message: string }
}
type Pendente = { sessao: string; resolver(valor: unknown): void; rejeitar(erro: Error): void }

/** O que passa disto é jogado fora sem ser juntado: nenhuma resposta que pedimos a um site chega perto. */
const TETO_DA_MENSAGEM = 4 * 2 ** 20
const DO_NAVEGADOR = ''

/**
 * A conversa direta com um navegador que abre páginas de estranhos. O playwright ouve o console e a rede de
 * toda página, e por aí uma delas parava o aplicativo por segundos; aqui só chega o que foi pedido.
 */
export class Fio {
  private readonly pendentes = new Map<number, Pendente>()
  private readonly sessoes = new Map<string, EventEmitter>()
  private proximo = 1
  readonly navegador = this.sessao(DO_NAVEGADOR)

  constructor(
    private readonly ida: Writable,
    volta: Readable,
    tetoDaMensagem = TETO_DA_MENSAGEM,
  ) {
    lerMensagens(volta, tetoDaMensagem, (texto) => this.receber(JSON.parse(texto)))
    for (const cano of [ida, volta]) cano.on('error', () => {})
    volta.once('close', () => {
      for (const id of [...this.sessoes.keys()]) this.desligar(id)
    })
  }

  sessao(id: string): Sessao {
    const eventos = new EventEmitter().setMaxListeners(0)
    this.sessoes.set(id, eventos)
    const send = (metodo: string, parametros?: object) => this.enviar(id, metodo, parametros)
    return Object.assign(eventos, { send }) as unknown as Sessao
  }

  private enviar(sessao: string, method: string, params?: object): Promise<unknown> {
    return new Promise((resolver, rejeitar) => {
      if (!this.sessoes.has(sessao)) return rejeitar(new Error('A janela foi fechada.'))
      const id = this.proximo++
      this.pendentes.set(id, { sessao, resolver, rejeitar })
      this.ida.write(`${JSON.stringify({ id, method, params, sessionId: sessao || undefined })}\0`)
    })
  }

  private receber({ id = 0, sessionId = DO_NAVEGADOR, method, params, result, error }: Mensagem): void {
    if (method === 'Target.detachedFromTarget' && params?.sessionId) this.desligar(params.sessionId)
    if (method) this.sessoes.get(sessionId)?.emit(method, params)
    const pendente = this.pendentes.get(id)
    this.pendentes.delete(id)
    if (error) pendente?.rejeitar(new Error(error.message))
    else pendente?.resolver(result)
  }

  private desligar(sessao: string): void {
    const eventos = this.sessoes.get(sessao)
    this.sessoes.delete(sessao)
    for (const [id, pendente] of this.pendentes) {
      if (pendente.sessao !== sessao) continue
      this.pendentes.delete(id)
      pendente.rejeitar(new Error('A janela foi fechada.'))
    }
    eventos?.emit('close')
  }
}

/** Cada mensagem termina em um byte zero. */
function lerMensagens(cano: Readable, teto: number, receber: (texto: string) => void): void {
  let pedacos: Buffer[] = []
  let tamanho = 0
  cano.on('data', (dados: Buffer) => {
    for (let comeco = 0; comeco < dados.length; ) {
      const fim = dados.indexOf(0, comeco)
      const pedaco = dados.subarray(comeco, fim < 0 ? undefined : fim)
      tamanho += pedaco.length
      if (tamanho <= teto) pedacos.push(pedaco)
      if (fim < 0) return
      const inteira = tamanho <= teto && Buffer.concat(pedacos).toString()
      pedacos = []
      tamanho = 0
      comeco = fim + 1
      if (inteira) receber(inteira)
    }
  })
}
