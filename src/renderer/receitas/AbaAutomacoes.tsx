import { useSenhas } from '../cofre/useSenhas'
import { useGestos } from '../pecas/useGestos'
import { useLeitura } from '../pecas/useLeitura'
import { AutomacoesSalvas } from './AutomacoesSalvas'
import { NovaAutomacao } from './NovaAutomacao'
import { useGravador } from './useGravador'
import './receitas.css'

export function AbaAutomacoes() {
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
      <NovaAutomacao {...automacoes} />
    </>
  )
}
