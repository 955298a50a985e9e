import { CONTROLES } from '#shared/telas'
import type { ConversaAberta } from './useConversa'
import type { Entregas } from './useEntregas'

type Props = {
  conversa: ConversaAberta
  /** Um feed ao vivo não tem gaveta. */
  entregas?: Entregas
}

export function TopoDaConversa({ conversa, entregas }: Props) {
  const { mensagens, favoritas, soFavoritas, setSoFavoritas } = conversa
  if (mensagens.length === 0) return null
  return (
    <div className="conversa-topo">
      <button
        type="button"
        title={soFavoritas ? 'Voltar a ver a conversa toda' : 'Ver só as mensagens favoritadas deste canal'}
        aria-pressed={soFavoritas}
        onClick={() => setSoFavoritas(!soFavoritas)}
      >
        {soFavoritas ? '★' : '☆'} Favoritas <small>{favoritas.length}</small>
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
