import { poderesDa, type Servido } from '#main/agents/origens/servido'

/** Em milissegundos. */
export type Prazos = {
  /** Quanto o modelo pode pensar sem usar uma ferramenta. */
  silencio: number
  /** Tirada do silêncio: o tempo que o agente tem para responder ao pedido de parar. */
  folga: number
  /** A execução inteira, esperas por ferramentas também. */
  teto: number
  /** A última espera, depois de encerrar o processo. */
  encerramento: number
}

const SEGUNDO = 1_000
const MINUTO = 60 * SEGUNDO

const SILENCIO_PADRAO = 3.5 * MINUTO
const SILENCIO_DO_GESTOR = 5 * MINUTO
const FOLGA_DA_INTERRUPCAO = 30 * SEGUNDO
const TETO_ABSOLUTO_PADRAO = 15 * MINUTO
const TETO_ABSOLUTO_DO_GESTOR = 60 * MINUTO
const PRAZO_ENCERRAMENTO = 10 * SEGUNDO

export function prazosDe(servido: Servido): Prazos {
  const doGestor = poderesDa({ servido }).comoGestor
  return {
    silencio: doGestor ? SILENCIO_DO_GESTOR : SILENCIO_PADRAO,
    folga: FOLGA_DA_INTERRUPCAO,
    teto: doGestor ? TETO_ABSOLUTO_DO_GESTOR : TETO_ABSOLUTO_PADRAO,
    encerramento: PRAZO_ENCERRAMENTO,
  }
}

/** Dispara quando o modelo fica calado demais. */
export class VigiaDoSilencio {
  disparou = false
  private relogio: NodeJS.Timeout | undefined
  private encerrado = false

  constructor(
    private readonly prazos: Prazos,
    private readonly aoDisparar: () => void,
  ) {}

  /** Conta de novo, do zero. */
  armar(): void {
    this.segurar()
    // O que o agente ainda mandar depois do fim não pode acordar o relógio.
    if (this.encerrado) return
    this.relogio = setTimeout(
      () => {
        this.disparou = true
        this.aoDisparar()
      },
      Math.max(0, this.prazos.silencio - this.prazos.folga),
    )
  }

  segurar(): void {
    clearTimeout(this.relogio)
  }

  encerrar(): void {
    this.encerrado = true
    this.segurar()
  }
}
