const FUSO_PADRAO = 'America/Sao_Paulo'

export type Dia = { ano: number; mes: number; dia: number }

type Partes = Partial<Record<Intl.DateTimeFormatPartTypes, string>>

/** O do relógio que o gestor olha: é nele que as Obrelas leem e marcam a agenda. */
export const fusoDoComputador = (): string => fusoValido(new Intl.DateTimeFormat().resolvedOptions().timeZone)

export function fusoValido(fuso: string | undefined): string {
  return fuso && partesNoFuso(fuso, new Date(0)) ? fuso : FUSO_PADRAO
}

export function deslocamentoDoFuso(fuso: string, instante: Date): string {
  const nome = partesNoFuso(fuso, instante)?.timeZoneName ?? ''
  return /^GMT([+-]\d\d:\d\d)/.exec(nome)?.[1] ?? '+00:00'
}

/** Em um fuso que o sistema não conhece, o dia em UTC. */
export function diaLocal(fuso: string, instante: Date): Dia {
  const partes = partesNoFuso(fuso, instante) ?? partesNoFuso('UTC', instante)
  return { ano: Number(partes?.year), mes: Number(partes?.month), dia: Number(partes?.day) }
}

/** Nada, para um fuso desconhecido ou uma data inválida. Em partes: o texto pronto muda com o idioma. */
export function partesNoFuso(fuso: string, instante: Date): Partes | undefined {
  try {
    const formato = new Intl.DateTimeFormat('en-US', {
      timeZone: fuso,
      timeZoneName: 'longOffset',
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
      hour: '2-digit',
      minute: '2-digit',
      // Com `hour12: false`, a meia-noite sairia "24:00".
      hourCycle: 'h23',
    })
    return Object.fromEntries(formato.formatToParts(instante).map(({ type, value }) => [type, value]))
  } catch {
    return undefined
  }
}
