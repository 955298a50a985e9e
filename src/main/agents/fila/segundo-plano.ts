import { semEsperar } from '#main/base/sem-esperar'
import type { Lote } from './fila'

const AO_MESMO_TEMPO = 2
const TETO_DE_MENSAGENS = 20
const CONFERIR_MS = 500
/** Um aviso urgente que só ela daria não espera o fim de uma tarde cheia. */
const PACIENCIA_MS = 60_000

type Ganchos<M> = {
  agora(): number
  /** Alguém que uma pessoa espera ainda está começando, ou responde a esta mesma conversa. */
  haPressa(lote: Lote<M>): boolean
  executar(lote: Lote<M>): Promise<unknown>
}

/** O trabalho que ninguém espera: pouco de cada vez, na ordem, e o que chega com a mesma chave vai junto. */
export class SegundoPlano<M> {
  private readonly espera = new Map<string, { lote: Lote<M>; desde: number }>()
  private readonly emAndamento = new Set<string>()
  private relogio: NodeJS.Timeout | undefined

  constructor(private readonly ganchos: Ganchos<M>) {}

  entrar(chave: string, mensagem: M): void {
    const presente = this.espera.get(chave)
    if (!presente) this.espera.set(chave, { lote: [mensagem], desde: this.ganchos.agora() })
    else if (presente.lote.push(mensagem) > TETO_DE_MENSAGENS) presente.lote.shift()
    this.conferirDepois()
  }

  private conferirDepois(): void {
    if (this.espera.size === 0) return
    this.relogio ??= setTimeout(() => {
      this.relogio = undefined
      this.comecarOQueDa()
      this.conferirDepois()
    }, CONFERIR_MS).unref()
  }

  private comecarOQueDa(): void {
    for (const [chave, { lote, desde }] of this.espera) {
      if (this.emAndamento.size >= AO_MESMO_TEMPO) return
      if (this.emAndamento.has(chave)) continue
      if (this.ganchos.haPressa(lote) && this.ganchos.agora() - desde < PACIENCIA_MS) continue
      this.espera.delete(chave)
      this.emAndamento.add(chave)
      const trabalho = this.ganchos.executar(lote).finally(() => this.emAndamento.delete(chave))
      semEsperar(trabalho, '[acompanhar] falha inesperada:')
    }
  }
}
