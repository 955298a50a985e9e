import type { Andamento } from './salvador'
import './estado-do-salvamento.css'

const ROTULOS: Record<Andamento, string> = {
  parado: '',
  escrevendo: 'fica salvo ao sair do campo',
  pendente: 'salvando...',
  salvando: 'salvando...',
  salvo: 'salvo ✓',
  insistindo: 'Não consegui salvar. Continuo tentando...',
  falhou: 'Não consegui salvar. Tente de novo.',
}

type Props = {
  andamento: Andamento
  /** Para a tela mais alta que a janela: um salvamento que falha precisa ser visto de qualquer campo. */
  sempreAVista?: boolean
}

export function EstadoDoSalvamento({ andamento, sempreAVista }: Props) {
  return (
    <span
      className={sempreAVista ? 'salvamento sempre-a-vista' : 'salvamento'}
      role="status"
      data-andamento={andamento}
    >
      {ROTULOS[andamento]}
    </span>
  )
}
