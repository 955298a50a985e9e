import { useSenhas } from '../cofre/useSenhas'
import type { Casca } from '../pecas/casca'
import { useGestos } from '../pecas/useGestos'
import { useLeitura } from '../pecas/useLeitura'
import { AutomacoesSalvas } from './AutomacoesSalvas'
import { LUGAR, NovaAutomacao } from './NovaAutomacao'
import { useGravador } from './useGravador'
import './receitas.css'

export function AbaAutomacoes({ casca }: { casca: Casca }) {
  const gestos = useGestos()
  const gravador = useGravador(gestos)
  const senhas = useSenhas()
  const salvas = useLeitura({
    ler: talvim.receitas.listar,
    rastro: '[receitas] não consegui ler as automações salvas',
  })
  const automacoes = { gestos, gravador, senhas, salvas }
  return (
    <>
      <AutomacoesSalvas {...automacoes} />
      <NovaAutomacao chamado={casca.onde === LUGAR} {...automacoes} />
    </>
  )
}
