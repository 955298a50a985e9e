import { type Pendente, pendentes } from './pendentes'

/** `escrevendo`: só é salvo quando ele terminar, e ele precisa saber disso. */
export type Andamento = 'parado' | 'escrevendo' | 'salvando' | 'salvo' | 'insistindo' | 'falhou'

export type RegrasDoSalvamento<T, Resposta = unknown> = {
  /** Rejeitar é falhar. */
  salvar: (valor: T) => Promise<Resposta>
  /** Dois valores de mesma assinatura são o mesmo: trocar um pelo outro não salva nada. */
  assinar?: (valor: T) => string
  /** Para o que não pode ser salvo pela metade: sem relógio, só em `salvarAgora` e ao sair. */
  soAoTerminar?: boolean
  /** Sem isto a tela fica com o que o gestor escreveu, e não com o que foi gravado. */
  oQueFicou?: (resposta: Resposta) => T
}

export type Rascunho<T> = { valor: T; andamento: Andamento }

const PAUSA = 800
const PRIMEIRA_INSISTENCIA = 2_000
const MAIOR_INSISTENCIA = 30_000

/** Leva ao processo principal o que o gestor escreve: um envio por vez, sempre o mais novo, até conseguir. */
export class Salvador<T, Resposta = unknown> implements Pendente {
  regras: RegrasDoSalvamento<T, Resposta>
  rascunho: Rascunho<T>
  aoMudar = (): void => {}
  /** Ausente quando não se sabe o que está gravado: aí qualquer valor é enviado. */
  #salva: string | undefined
  #terminado: T
  #enviada: string | undefined
  #viagem: Promise<boolean> | undefined
  #falhas = 0
  #relogio: ReturnType<typeof setTimeout> | undefined

  constructor(guardado: T, regras: RegrasDoSalvamento<T, Resposta>) {
    this.regras = regras
    this.#terminado = guardado
    this.rascunho = { valor: guardado, andamento: 'salvo' }
    this.#salva = this.#assinar(guardado)
  }

  get emDia(): boolean {
    return !this.#viagem && this.#assinar(this.rascunho.valor) === this.#salva
  }

  mudar(valor: T): void {
    clearTimeout(this.#relogio)
    this.#mostrar(valor)
    if (!this.emDia && !this.regras.soAoTerminar) this.#salvarEm(PAUSA)
  }

  /** O que mudou por fora só entra quando não há nada do gestor por salvar. */
  adotar(guardado: T): void {
    if (this.#assinar(guardado) === this.#salva) return
    if (this.emDia) this.#assumir(guardado)
    else this.#salva = undefined
  }

  async salvarAgora(): Promise<boolean> {
    clearTimeout(this.#relogio)
    this.#terminado = this.rascunho.valor
    while (this.#viagem) await this.#viagem
    // Quem voltou a escrever durante a espera ainda não terminou.
    const valor = this.regras.soAoTerminar ? this.#terminado : this.rascunho.valor
    if (this.#assinar(valor) === this.#salva) return true
    this.#viagem = this.#enviar(valor)
    this.#mostrar()
    return this.#viagem
  }

  despejar(): void {
    const { valor } = this.rascunho
    if (!this.#viagem) void this.salvarAgora()
    else if (this.#assinar(valor) !== this.#enviada) void this.#pedir(valor)
  }

  async #enviar(valor: T): Promise<boolean> {
    const assinatura = this.#assinar(valor)
    this.#enviada = assinatura
    const desfecho = await this.#pedir(valor)
    this.#viagem = undefined
    this.#salva = desfecho && assinatura
    this.#falhas = desfecho ? 0 : this.#falhas + 1

    const { oQueFicou } = this.regras
    const semNovidade = this.#assinar(this.rascunho.valor) === assinatura
    if (semNovidade && !desfecho) this.#salvarEm(esperaDepoisDe(this.#falhas))
    if (semNovidade && desfecho && oQueFicou) this.#assumir(oQueFicou(desfecho.resposta))
    else this.#mostrar()
    return desfecho !== undefined
  }

  async #pedir(valor: T): Promise<{ resposta: Resposta } | undefined> {
    try {
      return { resposta: await this.regras.salvar(valor) }
    } catch (erro) {
      console.error('[salvamento] a mudança não foi salva:', erro)
      return undefined
    }
  }

  #salvarEm(espera: number): void {
    clearTimeout(this.#relogio)
    this.#relogio = setTimeout(() => this.salvarAgora(), espera)
  }

  #assumir(gravado: T): void {
    this.#salva = this.#assinar(gravado)
    this.#terminado = gravado
    this.#mostrar(gravado)
  }

  #mostrar(valor = this.rascunho.valor): void {
    this.rascunho = { valor, andamento: this.#andamento(this.#assinar(valor)) }
    if (this.emDia) pendentes.delete(this)
    else pendentes.add(this)
    this.aoMudar()
  }

  #andamento(assinatura: string): Andamento {
    if (this.#falhas > 0) return 'insistindo'
    if (this.#viagem) return 'salvando'
    if (assinatura === this.#salva) return 'salvo'
    return this.regras.soAoTerminar ? 'escrevendo' : 'salvando'
  }

  #assinar(valor: T): string {
    return (this.regras.assinar ?? JSON.stringify)(valor)
  }
}

const esperaDepoisDe = (falhas: number): number =>
  Math.min(MAIOR_INSISTENCIA, PRIMEIRA_INSISTENCIA * 2 ** (falhas - 1))
