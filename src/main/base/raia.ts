/** Uma tarefa por vez, na ordem de chegada. Quem chama pergunta antes se está `cheia`. */
export class Raia {
  private readonly fila: (() => Promise<void>)[] = []
  private rodando = false

  constructor(private readonly teto: number) {}

  /** Sem contar a que está rodando. */
  get naFila(): number {
    return this.fila.length
  }

  get ocupada(): boolean {
    return this.rodando || this.fila.length > 0
  }

  cheia(): boolean {
    return this.fila.length >= this.teto
  }

  /** Com a raia livre, a tarefa já está rodando quando isto devolve. */
  entrar<T>(tarefa: () => Promise<T>): Promise<T> {
    return new Promise((resolver, rejeitar) => {
      this.fila.push(async () => {
        this.rodando = true
        try {
          resolver(await tarefa())
        } catch (erro) {
          rejeitar(erro)
        } finally {
          // Aqui, e não depois: quem recebe o resultado já precisa ler a raia livre.
          this.rodando = false
          this.proxima()
        }
      })
      if (!this.rodando) this.proxima()
    })
  }

  private proxima(): void {
    this.fila.shift()?.()
  }
}
