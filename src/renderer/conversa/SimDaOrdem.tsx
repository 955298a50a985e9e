import { soNoPrimeiroClique } from '../pecas/cliques'

/** Dizem de que falam: a pergunta pode já não ser a última da conversa. */
export function SimDaOrdem({ responder }: { responder: (resposta: string) => void }) {
  return (
    <div className="botoes">
      <button
        type="button"
        className="botao"
        onClick={soNoPrimeiroClique(() => responder('Pode gravar a ordem'))}
      >
        Gravar a ordem
      </button>
      <button
        type="button"
        className="botao"
        onClick={soNoPrimeiroClique(() => responder('Não grave a ordem'))}
      >
        Não gravar
      </button>
    </div>
  )
}
