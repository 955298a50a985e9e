import { soNoPrimeiroClique } from '../pecas/cliques'

/** Logo abaixo da pergunta; escrever a mesma coisa na caixa também serve. */
export function SimDaOrdem({ responder }: { responder: (resposta: string) => void }) {
  return (
    <div className="botoes">
      <button type="button" className="botao" onClick={soNoPrimeiroClique(() => responder('Sim'))}>
        Gravar a ordem
      </button>
      <button type="button" className="botao" onClick={soNoPrimeiroClique(() => responder('Não'))}>
        Não gravar
      </button>
    </div>
  )
}
