import type { EventoWhatsApp } from '#main/integrations/eventos-do-whatsapp'

/** Antes, não havia WhatsApp. */
const PRIMEIRA_HORA_POSSIVEL = Date.parse('2009-01-01T00:00:00Z')
/** Uma queda curta do relay não muda o que a mensagem quer dizer. */
const CHEGOU_LOGO_MS = 5 * 60_000
const MINUTOS_COMPARADOS = 5

/** O menor atraso de cada um dos últimos minutos em que algo chegou. */
const menoresAtrasos = new Map<number, number>()

/** Só do que chegou atrasado, como o que esperou o computador acordar. */
export function quandoFoiEscrita(
  { timestamp = 0 }: Pick<EventoWhatsApp, 'timestamp'>,
  chegouEm: string,
): string | undefined {
  const [escrita, chegou] = [timestamp * 1000, Date.parse(chegouEm)]
  if (!(escrita >= PRIMEIRA_HORA_POSSIVEL)) return undefined
  // A que parece vir do futuro acabou de ser escrita, em um relógio um pouco à frente.
  const atraso = Math.max(0, chegou - escrita)
  const atrasoDeVerdade = atraso - relogioAdiantado(chegou, atraso)
  return atrasoDeVerdade < CHEGOU_LOGO_MS ? undefined : new Date(chegou - atrasoDeVerdade).toISOString()
}

/** Com o relógio do computador adiantado, tudo parece atrasado: o atraso que nenhuma deixa de ter é o dele. */
function relogioAdiantado(chegou: number, atraso: number): number {
  const minuto = Math.floor(chegou / 60_000)
  menoresAtrasos.set(minuto, Math.min(atraso, menoresAtrasos.get(minuto) ?? atraso))
  const [maisAntigo = minuto] = menoresAtrasos.keys()
  if (menoresAtrasos.size > MINUTOS_COMPARADOS) menoresAtrasos.delete(maisAntigo)
  return menoresAtrasos.size < MINUTOS_COMPARADOS ? 0 : Math.min(...menoresAtrasos.values())
}
