import { criarEspera, type Espera } from './espera'

export type UsoDeFerramenta = { nome: string; entrada: Record<string, unknown> }

/** `voltarEm` são os segundos que o serviço manda esperar antes de tentar de novo. */
export type ErroDoModelo = { status: number; mensagem: string; voltarEm?: number }

export type Turno = {
  texto?: string
  ferramentas?: UsoDeFerramenta[]
  /** Milissegundos antes de responder. */
  espera?: number
  erro?: ErroDoModelo
  /** Aceita o pedido e nunca responde. */
  silencio?: boolean
}

/** Vale para os pedidos em que `para` aparece, esteja no texto, nas instruções ou nas ferramentas. */
export type Roteiro = { para: string; turnos: Turno[] }

/** O que o modelo recebeu, para o teste conferir. */
export type PedidoAoModelo = { em: string; corpo: PedidoDeMensagem }

export type Bloco = { type: string; text?: string; [campo: string]: unknown }
type MensagemDoPedido = { role: string; content: string | Bloco[] }
export type PedidoDeMensagem = {
  model: string
  stream?: boolean
  system?: string | Bloco[]
  messages: MensagemDoPedido[]
  tools?: { name: string; type?: string; description?: string; input_schema?: unknown }[]
}

const TETO_DE_PEDIDOS_GUARDADOS = 300

export class Roteiros {
  private pendentes: Roteiro[] = []
  private readonly esperas: { para: string; esperar: () => Promise<unknown> }[] = []
  private recebidos: PedidoAoModelo[] = []

  acrescentar(roteiro: Roteiro): void {
    this.pendentes.push({ para: roteiro.para, turnos: [...roteiro.turnos] })
  }

  segurar(para: string): Espera {
    const { esperar, ...espera } = criarEspera()
    this.esperas.push({ para, esperar })
    return espera
  }

  /** Cada espera segura um pedido só. */
  async passar(pedido: PedidoDeMensagem): Promise<void> {
    const indice = this.esperas.findIndex(({ para }) => fala(pedido, para))
    if (indice >= 0) await this.esperas.splice(indice, 1)[0]?.esperar()
  }

  /** Cada turno serve uma vez, e um roteiro esgotado dá lugar ao próximo que também sirva. */
  proximoTurno(pedido: PedidoDeMensagem): Turno | undefined {
    const roteiro = this.pendentes.find(({ para, turnos }) => turnos.length > 0 && fala(pedido, para))
    return roteiro?.turnos.shift()
  }

  registrar(corpo: PedidoDeMensagem): void {
    this.recebidos = [...this.recebidos, { em: new Date().toISOString(), corpo }].slice(
      -TETO_DE_PEDIDOS_GUARDADOS,
    )
  }

  pedidos(para = ''): PedidoAoModelo[] {
    return this.recebidos.filter(({ corpo }) => fala(corpo, para))
  }
}

// Comparado na forma escrita, para que aspas e quebras de linha do texto procurado também casem.
const fala = (pedido: PedidoDeMensagem, texto: string): boolean =>
  JSON.stringify(pedido).includes(JSON.stringify(texto).slice(1, -1))
