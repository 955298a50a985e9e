import { nomeDaObrela } from '#shared/obrelas'
import { DiasEHoras } from '../pecas/DiasEHoras'
import { EstadoDoSalvamento } from '../pecas/EstadoDoSalvamento'
import { useSalvamento } from '../pecas/useSalvamento'
import type { DaObrela } from './da-obrela'

export function HorarioDeTrabalho({ ant, recarregar }: DaObrela) {
  const { valor, andamento, mudar, salvarAgora } = useSalvamento({
    chave: `horario:${ant.id}`,
    oQue: `o horário de ${nomeDaObrela(ant)}`,
    guardado: ant.schedule,
    // Uma hora digitada pela metade já a poria para trabalhar, ou a pararia.
    soAoTerminar: true,
    salvar: (expediente) => talvim.ants.setSchedule(ant.id, expediente).then(recarregar),
  })

  return (
    <DiasEHoras
      expediente={valor}
      mudar={mudar}
      aoTerminar={salvarAgora}
      dicaDoDiaInteiro="Marcar faz ela atender o dia inteiro"
    >
      <EstadoDoSalvamento andamento={andamento} />
    </DiasEHoras>
  )
}
