import { CONTROLES } from '#shared/telas'
import type { Entregas } from './useEntregas'

type Props = {
  favoritas: number
  soFavoritas: boolean
  alternarFavoritas: () => void
  /** Um feed ao vivo não tem gaveta. */
  entregas: Entregas | undefined
}

export function TopoDaConversa({ favoritas, soFavoritas, alternarFavoritas, entregas }: Props) {
  return (
    <div className="conversa-topo">
      <button
        type="button"
        title={soFavoritas ? 'Voltar a ver a conversa toda' : 'Ver só as mensagens favoritadas deste canal'}
        aria-pressed={soFavoritas}
        onClick={alternarFavoritas}
      >
        {soFavoritas ? '★' : '☆'} Favoritas <small>{favoritas}</small>
      </button>
      {entregas && (
        <button
          type="button"
          title="Arquivos que esta conversa produziu (PDF, HTML, planilha)"
          aria-expanded={entregas.aberta}
          onClick={entregas.alternar}
        >
          📎 {CONTROLES.arquivos} {entregas.lista && <small>{entregas.lista.arquivos.length}</small>}
        </button>
      )}
      {soFavoritas && <span className="secundario">Mostrando só as favoritas deste canal.</span>}
    </div>
  )
}
