import type { Ant } from '#shared/obrelas'
import { useGestos } from '../pecas/useGestos'
import { useLeitura } from '../pecas/useLeitura'
import { NovaTarefa } from './NovaTarefa'
import { TarefasSalvas } from './TarefasSalvas'
import './tarefas.css'

/** Uma tarefa pode rodar sozinha com a tela aberta. */
const INTERVALO_DA_RELEITURA = 5_000

export function TarefasAgendadas({ ants, contratadas }: { ants: Ant[]; contratadas: Ant[] }) {
  const salvas = useLeitura({
    ler: talvim.tarefas.listar,
    aCada: INTERVALO_DA_RELEITURA,
    rastro: '[tarefas] não consegui ler as tarefas',
  })
  const { valor: falta = null } = useLeitura({
    ler: talvim.gestor.faltaNoCelular,
    aCada: INTERVALO_DA_RELEITURA,
    rastro: '[tarefas] não soube se algo chega ao celular do gestor',
  })
  const gestos = useGestos(salvas.reler)
  return (
    <>
      <TarefasSalvas {...{ ants, contratadas, falta, gestos, salvas }} />
      <NovaTarefa {...{ contratadas, falta, gestos }} />
    </>
  )
}
