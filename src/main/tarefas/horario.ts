import { horaDe } from '#main/base/tempo'
import type { Completo } from '#shared/campos'
import { diaLocal } from '#shared/dias'
import { FORMA_DA_HORA } from '#shared/expediente'
import { aindaRodaNoDia, type EntradaDeTarefa, type Tarefa } from '#shared/tarefas'

type Vez = 'nao' | 'na-hora' | 'atrasada'
type Dias = Pick<Tarefa, 'ultimoDia' | 'penultimoDia' | 'diaSemInternet' | 'diaDispensado'>

/** Os cinco minutos de tolerância, e o da própria hora. */
const ATRASO = 6 * 60_000

export function deveRodar(tarefa: Tarefa, agora: Date): Vez {
  const { ativa, hora } = tarefa
  const hoje = diaLocal(agora)
  if (!ativa || !FORMA_DA_HORA.test(hora) || !aindaRodaNoDia(tarefa, agora) || horaDe(agora) < hora)
    return 'nao'
  // Pelo tempo que passou, e não pelo mostrador: a hora que o horário de verão pula não é atraso.
  const antes = new Date(agora.getTime() - ATRASO)
  return diaLocal(antes) === hoje && horaDe(antes) >= hora ? 'atrasada' : 'na-hora'
}

export const jaReservou = ({ ultimoDia, penultimoDia }: Dias, agora: Date): boolean =>
  [ultimoDia, penultimoDia].includes(diaLocal(agora))

export const comODiaReservado = (tarefa: Tarefa, agora: Date): Tarefa => ({
  ...tarefa,
  ultimoDia: diaLocal(agora),
  penultimoDia: tarefa.ultimoDia,
  diaSemInternet: undefined,
})

/** Faltou internet antes de ela fazer qualquer coisa: o dia volta a ser dela. */
export const comODiaDeVolta = (antes: Tarefa, salva: Tarefa): Tarefa => ({
  ...salva,
  ultimoDia: antes.ultimoDia,
  penultimoDia: antes.penultimoDia,
  diaSemInternet: salva.ultimoDia,
})

/** O dia passou sem que a internet voltasse, e ela não se repõe. */
export const perdeuODia = ({ diaSemInternet }: Dias, agora: Date): boolean =>
  diaSemInternet !== undefined && diaSemInternet !== diaLocal(agora)

/** Uma hora nova libera o dia; mas a que já passou quando ele salva não é culpa do computador, e espera. */
export function diasDepoisDeSalvar(
  antiga: Tarefa | undefined,
  nova: EntradaDeTarefa,
  agora: Date,
): Completo<Dias> {
  const mesma = antiga?.hora === nova.hora ? antiga : undefined
  const jaValiaHoje = mesma?.ativa && mesma.dias.includes(agora.getDay())
  const passou = !jaValiaHoje && horaDe(agora) > nova.hora
  return {
    ultimoDia: mesma?.ultimoDia,
    penultimoDia: mesma?.penultimoDia,
    diaSemInternet: nova.ativa ? mesma?.diaSemInternet : undefined,
    diaDispensado: passou ? diaLocal(agora) : mesma?.diaDispensado,
  }
}
