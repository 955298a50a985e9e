/** O quanto uma transcrição ou um arquivo pode segurar as mensagens que vêm atrás. */
export const PRAZO_DA_MIDIA_NA_ENTREGA_MS = 60_000

type CorrenteDeEntrega = {
  /** O trabalho começa quando os anteriores da mesma chave acabarem, bem ou mal. Quem ignora o resultado não trata a falha. */
  encadear<T>(chave: string, trabalho: () => T | Promise<T>): Promise<T>
  ocupada(chave: string): boolean
  /** Quantas chaves têm trabalho em andamento. */
  emVoo(): number
}

/** Uma corrente por chave: uma conversa anda na ordem de chegada e nunca espera por outra. */
export function criarCorrenteDeEntrega(aoFalhar: (erro: unknown) => void): CorrenteDeEntrega {
  const ultimos = new Map<string, Promise<unknown>>()
  return {
    encadear(chave, trabalho) {
      const resultado = (ultimos.get(chave) ?? Promise.resolve()).then(trabalho)
      const elo: Promise<unknown> = resultado.catch(aoFalhar).finally(() => {
        if (ultimos.get(chave) === elo) ultimos.delete(chave)
      })
      ultimos.set(chave, elo)
      return resultado
    },
    ocupada: (chave) => ultimos.has(chave),
    emVoo: () => ultimos.size,
  }
}
