import { horaDe } from '#main/base/tempo'
import type { Completo } from '#shared/campos'
import { diaLocal, maisDias } from '#shared/dias'
import { FORMA_DA_HORA } from '#shared/expediente'
import { aindaRodaNoDia, type EntradaDeTarefa, type Tarefa } from '#shared/tarefas'

type Vez = 'nao' | 'na-hora' | 'atrasada'
type Dias = Pick<Tarefa, 'ultimoDia' | 'penultimoDia' | 'diaSemInternet' | 'diaDispensado'>

/** Os cinco minutos de tolerância, e o da própria hora. */
const ATRASO = 6 * 60_000

export function deveRodar(tarefa: Tarefa, agora: Date): Vez {
  const { hora } = tarefa
  if (!ehDevida(tarefa, agora) || horaDe(agora) < hora) return 'nao'
  // Pelo tempo que passou, e não pelo mostrador: a hora que o horário de verão pula não é atraso.
  const antes = new Date(agora.getTime() - ATRASO)
  return diaLocal(antes) === diaLocal(agora) && horaDe(antes) >= hora ? 'atrasada' : 'na-hora'
}

const ehDevida = (tarefa: Tarefa, dia: Date): boolean =>
  tarefa.ativa && FORMA_DA_HORA.test(tarefa.hora) && aindaRodaNoDia(tarefa, dia)

export const jaReservou = ({ ultimoDia, penultimoDia }: Dias, agora: Date): boolean =>
  [ultimoDia, penultimoDia].includes(diaLocal(agora))

export const comODiaReservado = (tarefa: Tarefa, agora: Date): Tarefa => ({
  ...tarefa,
  ultimoDia: diaLocal(agora),
  penultimoDia: tarefa.ultimoDia,
})

/** Faltou internet antes de ela fazer qualquer coisa: o dia volta a ser dela. */
export const comODiaDeVolta = (antes: Tarefa, salva: Tarefa): Tarefa => ({
  ...salva,
  ultimoDia: antes.ultimoDia,
  penultimoDia: antes.penultimoDia,
  diaSemInternet: salva.ultimoDia,
})

/** O último dia dela acabou sem ela rodar, e não se repõe: faltou internet, ou o aplicativo estava fechado. */
export function diaPerdido(tarefa: Tarefa, agora: Date): string | undefined {
  const { criadaEm, diaDispensado = criadaEm.slice(0, 10) } = tarefa
  const dia = [1, 2, 3, 4, 5, 6, 7]
    .map((antes) => maisDias(agora, -antes))
    .find((um) => tarefa.dias.includes(um.getDay()))
  return dia && ehDevida(tarefa, dia) && diaLocal(dia) > diaDispensado ? diaLocal(dia) : undefined
}

/** Uma hora nova libera o dia; mas o que já passou quando ele salva não é culpa do computador, e fica para trás. */
export function diasDepoisDeSalvar(
  antiga: Tarefa | undefined,
  nova: EntradaDeTarefa,
  agora: Date,
): Completo<Dias> {
  const mesma = antiga?.hora === nova.hora ? antiga : undefined
  const jaValiaHoje = mesma?.ativa && mesma.dias.includes(agora.getDay())
  const passou = horaDe(agora) > nova.hora ? agora : maisDias(agora, -1)
  return {
    ultimoDia: mesma?.ultimoDia,
    penultimoDia: mesma?.penultimoDia,
    diaSemInternet: mesma?.diaSemInternet,
    diaDispensado: jaValiaHoje ? mesma?.diaDispensado : diaLocal(passou),
  }
}
