import { ignorar } from './erros'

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

/** Nunca rejeita: quem falha ou demora dá lugar ao substituto, e o valor atrasado ainda pode ser aproveitado. */
export async function comPrazo<T, S = T>(
  promessa: Promise<T>,
  ms: number,
  substituto: S,
  aoChegarTarde: (valor: T) => unknown = ignorar,
  aoFalharTarde: (erro: unknown) => void = ignorar,
): Promise<T | S> {
  // Embrulhado: um `null` que chega a tempo não é o prazo vencido.
  const desfecho = promessa.then(
    (valor) => ({ valor }),
    () => ({ valor: substituto }),
  )
  const aTempo = await dentroDoPrazo<{ valor: T | S }>(desfecho, ms)
  if (aTempo) return aTempo.valor
  promessa.then(aoChegarTarde, ignorar).catch(aoFalharTarde)
  return substituto
}
