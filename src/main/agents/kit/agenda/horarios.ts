import { z } from 'zod'
import { diaEm } from '#main/agenda/descricao'
import { conferirInstante } from '#main/agenda/periodo'

type Horarios = { inicio?: string | undefined; fim?: string | undefined }

export const campoJaPassou = z
  .boolean()
  .optional()
  .describe('true só quando ele quer registrar algo que já aconteceu, em um dia antes de hoje')

/** No fim de dezembro, "5 de janeiro" é o do ano que vem, e com o ano errado ele não veria o compromisso. */
export function porQueODiaNaoServe(
  horario: string,
  { jaPassou, fuso, estavaEm }: { jaPassou?: boolean | undefined; fuso: string; estavaEm?: string },
): string | null {
  const [dia, hoje] = [horario.slice(0, 10), diaEm(new Date(), fuso)]
  // Corrigir a hora do que já passou não é engano.
  const antesDe = estavaEm && estavaEm < hoje ? estavaEm : hoje
  if (jaPassou || dia >= antesDe) return null
  return `Não mexi na agenda: ${dia} já passou (hoje é ${hoje}). Se ele falou de um dia que ainda vem, corrija o ano ou o mês e chame de novo. Se ele quer MESMO registrar algo que já aconteceu, mande também jaPassou: true.`
}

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
