import { criarEspera, type Espera } from '../espera'

export type Operacao =
  | 'info'
  | 'connect'
  | 'logout'
  | 'qr'
  | 'grupos'
  | 'existe'
  | 'enviar'
  | 'enviar-arquivo'
  | 'midia'
  | 'transcrever'

/** `alvo` é o destinatário de um envio, o nome de uma mídia ou o número consultado. */
export type Chamada = { operacao: Operacao; slot: number; alvo: string }

export type Falha = { status?: number; erro?: string; codigo?: string; alvo?: string; vezes?: number }

type Previsto = { operacao: Operacao; alvo?: string; vezes: number; agir: () => Promise<Falha | undefined> }

/** O que um teste combina que vai dar errado nas próximas chamadas. */
export class Imprevistos {
  private previstos: Previsto[] = []

  falhar(operacao: Operacao, falha: Falha): void {
    this.previstos.push({ operacao, alvo: falha.alvo, vezes: falha.vezes ?? 1, agir: async () => falha })
  }

  segurar(operacao: Operacao, alvo?: string): Espera {
    const { esperar, ...espera } = criarEspera()
    this.previstos.push({ operacao, alvo, vezes: 1, agir: esperar })
    return espera
  }

  /** Espera o que houver para esperar; responde a falha combinada para esta chamada, se há uma. */
  async passar({ operacao, alvo }: Chamada): Promise<Falha | undefined> {
    const previsto = this.previstos.find(
      (um) => um.vezes > 0 && um.operacao === operacao && (um.alvo ?? alvo) === alvo,
    )
    if (!previsto) return undefined
    previsto.vezes--
    return previsto.agir()
  }
}
