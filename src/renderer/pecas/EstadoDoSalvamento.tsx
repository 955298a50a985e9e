import type { Andamento } from './salvador'
import { useLeitura } from './useLeitura'
import './estado-do-salvamento.css'

const ROTULOS: Record<Andamento, string> = {
  parado: '',
  escrevendo: 'fica salvo ao sair do campo',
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

export function EstadoDoSalvamento({ andamento: daTela, sempreAVista }: Props) {
  // O processo principal já tem a mudança, mas ela só está salva no disco, que pode recusá-la.
  const { valor: noDisco } = useLeitura({
    chave: daTela,
    ler: async () => daTela === 'salvo' && (await talvim.gravacao.noDisco()),
    rastro: '[salvamento] não consegui saber se a mudança está no disco',
  })
  const andamento = daTela === 'salvo' && !noDisco ? 'salvando' : daTela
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
