import { conferirInstante } from '#main/agenda/periodo'

type Horarios = { inicio?: string | undefined; fim?: string | undefined }

/** Confere só os que vieram; `null` quando servem. */
export function porQueOsHorariosNaoServem(
  horarios: Horarios,
  rotulos: Record<keyof Horarios, string>,
): string | null {
  for (const campo of ['inicio', 'fim'] as const) {
    const horario = horarios[campo]
    if (horario === undefined) continue
    const conferido = conferirInstante(horario)
    if (!conferido.ok) return `O ${rotulos[campo]} não serve: ${conferido.motivo}`
  }
  const { inicio, fim } = horarios
  // Na forma fixa, a ordem dos textos é a do tempo.
  return inicio && fim && fim <= inicio ? 'O fim do compromisso precisa ser depois do começo.' : null
}
