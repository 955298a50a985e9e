/** O que a promessa der dentro do prazo, ou `null`; nenhum relógio fica para trás. */
export async function dentroDoPrazo<T>(promessa: Promise<T>, ms: number): Promise<T | null> {
  let relogio: NodeJS.Timeout | undefined
  const vencido = new Promise<null>((vencer) => {
    relogio = setTimeout(vencer, ms, null)
  })
  try {
    return await Promise.race([promessa, vencido])
  } finally {
    clearTimeout(relogio)
  }
}
