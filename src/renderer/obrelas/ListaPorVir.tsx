import { AntLoader } from '../desenhos/AntLoader'
import type { Casca } from '../pecas/casca'

type Props = { casca: Pick<Casca, 'leitura' | 'recarregar'> }

/** No lugar das Obrelas enquanto não há nenhuma: vazia não é o mesmo que ainda não lida. */
export function ListaPorVir({ casca: { leitura, recarregar } }: Props) {
  if (leitura === 'lendo') return <AntLoader label="Chamando as Obrelas..." />
  if (leitura === 'lida') return <p className="secundario">Nenhuma Obrela no catálogo agora.</p>
  return (
    <p role="alert">
      <span className="erro">Não consegui ler as Obrelas.</span>{' '}
      <button type="button" className="link" onClick={recarregar}>
        Tentar de novo
      </button>
    </p>
  )
}
