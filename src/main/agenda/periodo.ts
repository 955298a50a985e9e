import { type Dia, deslocamentoDoFuso, diaLocal, fusoValido, partesNoFuso } from '#main/base/fuso'
import { type EventoDaAgenda, type Recusa, recusa } from './eventos'

export type Periodo = 'hoje' | 'amanha' | 'semana' | 'mes'

/** De uma meia-noite a outra, com `ate` já de fora. */
type JanelaDaAgenda = { de: string; ate: string; rotulo: string }

const MAXIMO_DE_DIAS = 92

const DIAS: Record<Periodo, number> = { hoje: 1, amanha: 1, semana: 7, mes: 30 }
const ROTULO: Record<Periodo, string> = {
  hoje: 'hoje',
  amanha: 'amanhã',
  semana: `os próximos ${DIAS.semana} dias`,
  mes: `os próximos ${DIAS.mes} dias`,
}

const UM_DIA = 86_400_000
const FORMA_DE_DATA = /^\d{4}-\d\d-\d\d$/
const FORMA_DE_HORARIO = /^(\d{4}-\d\d-\d\d)T(\d\d):(\d\d)$/

export function janelaDoPeriodo(periodo: Periodo, agora: Date, fuso: string): JanelaDaAgenda {
  const valido = fusoValido(fuso)
  const hoje = diaLocal(valido, agora)
  const primeiro = periodo === 'amanha' ? 1 : 0
  return {
    de: meiaNoite(valido, hoje, primeiro),
    ate: meiaNoite(valido, hoje, primeiro + DIAS[periodo]),
    rotulo: ROTULO[periodo],
  }
}

/** As duas datas entram na janela. */
export function janelaDeDatas(
  de: string,
  ate: string,
  fuso: string,
): { ok: true; janela: JanelaDaAgenda } | Recusa {
  if (!FORMA_DE_DATA.test(de) || !FORMA_DE_DATA.test(ate))
    return recusa('As datas precisam estar no formato AAAA-MM-DD (ex.: 2026-09-01).')
  const [primeiro, ultimo] = [lerDia(de), lerDia(ate)]
  if (!existe(primeiro)) return recusa(`A data inicial ${de} não existe no calendário.`)
  if (!existe(ultimo)) return recusa(`A data final ${ate} não existe no calendário.`)

  const dias = (meioDia(ultimo).getTime() - meioDia(primeiro).getTime()) / UM_DIA + 1
  if (dias < 1) return recusa('A data final é anterior à inicial.')
  if (dias > MAXIMO_DE_DIAS)
    return recusa(
      `O intervalo pedido tem ${dias} dias e o máximo por consulta é ${MAXIMO_DE_DIAS}. Peça um pedaço menor.`,
    )

  const rotulo = dias === 1 ? `o dia ${de}` : `de ${de} a ${ate}`
  return { ok: true, janela: { de: meiaNoite(fuso, primeiro, 0), ate: meiaNoite(fuso, ultimo, 1), rotulo } }
}

/** O horário como a Obrela o escreve: local, sem segundos e sem fuso. */
export function conferirInstante(valor: string): { ok: true } | Recusa {
  const [, data, hora, minuto] = FORMA_DE_HORARIO.exec(valor) ?? []
  if (!data)
    return recusa('O horário precisa estar no formato AAAA-MM-DDTHH:MM, sem fuso (ex.: 2026-09-03T15:00).')
  if (!existe(lerDia(data))) return recusa(`A data ${data} não existe no calendário.`)
  if (Number(hora) > 23 || Number(minuto) > 59) return recusa(`O horário ${hora}:${minuto} não existe.`)
  return { ok: true }
}

/** Na troca do horário de verão, a hora pulada e a repetida ficam com o deslocamento da véspera. */
export function comFuso(horario: string, fuso: string): string {
  const medir = (deslocamento: string) => deslocamentoDoFuso(fuso, new Date(horario + deslocamento))
  const daVespera = medir('+23:00')
  const daHora = medir(daVespera)
  return `${horario}:00${medir(daHora) === daHora ? daHora : daVespera}`
}

/** Quem só muda o começo leva o compromisso inteiro; nada, quando a duração dele não se deixa ler. */
export function fimQueAcompanha(
  novoInicio: string,
  { inicio, fim, diaInteiro }: Pick<EventoDaAgenda, 'inicio' | 'fim' | 'diaInteiro'>,
  fuso: string,
): string | undefined {
  const duracao = Date.parse(fim) - Date.parse(inicio)
  if (!(duracao >= 0)) return undefined
  if (diaInteiro) return meiaNoite(fuso, lerDia(novoInicio.slice(0, 10)), duracao / UM_DIA)
  const novoFim = new Date(Date.parse(comFuso(novoInicio, fuso)) + duracao)
  const hora = horaNoFuso(novoFim, fuso)
  return hora && hora + deslocamentoDoFuso(fuso, novoFim)
}

/** Sem o deslocamento; nada, em um fuso desconhecido. */
export function horaNoFuso(instante: Date, fuso: string): string | undefined {
  const partes = partesNoFuso(fuso, instante)
  return partes && `${partes.year}-${partes.month}-${partes.day}T${partes.hour}:${partes.minute}:00`
}

/** O fim de um compromisso de dias inteiros que inclui o dia pedido. */
export const depoisDoDia = (horario: string, fuso: string): string =>
  meiaNoite(fuso, lerDia(horario.slice(0, 10)), 1)

/** O último dia de um compromisso de dias inteiros: o provedor diz o seguinte. */
export function ultimoDia(fim: string): string {
  const { ano, mes, dia } = lerDia(fim)
  return dataDe({ ano, mes, dia: dia - 1 })
}

/** Cada ponta de uma janela mede o seu deslocamento: o horário de verão pode começar no meio dela. */
function meiaNoite(fuso: string, base: Dia, somaDias: number): string {
  return comFuso(`${dataDe({ ...base, dia: base.dia + somaDias })}T00:00`, fuso)
}

/** Um dia 0 é o último do mês anterior. */
const dataDe = (dia: Dia): string => meioDia(dia).toISOString().slice(0, 10)

function lerDia(texto: string): Dia {
  const [ano = 0, mes = 0, dia = 0] = texto.split('-').map(Number)
  return { ano, mes, dia }
}

// Um 31 de fevereiro rola para março.
function existe(dia: Dia): boolean {
  const instante = meioDia(dia)
  return instante.getUTCMonth() + 1 === dia.mes && instante.getUTCDate() === dia.dia
}

function meioDia({ ano, mes, dia }: Dia): Date {
  const instante = new Date(UM_DIA / 2)
  // `Date.UTC` leria o ano 0026 como 1926.
  instante.setUTCFullYear(ano, mes - 1, dia)
  return instante
}
