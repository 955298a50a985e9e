import { type ReactNode, useRef } from 'react'
import { flushSync } from 'react-dom'
import { soNoPrimeiroClique } from '../pecas/cliques'

type Props<T> = {
  itens: T[]
  mudar: (itens: T[]) => void
  /** Com a posição, dá nome a cada linha para quem não vê a tela: "Regra 2". */
  nome: string
  semItens: string
  novo: T
  adicionar: { rotulo: string; dica?: string; disabled?: boolean }
  children: (item: T, trocar: (item: T) => void, nome: string) => ReactNode
}

/** Uma lista da ficha, que cresce e encolhe sem que o teclado perca o lugar. */
export function Linhas<T>({ itens, mudar, nome, semItens, novo, adicionar, children }: Props<T>) {
  const lista = useRef<HTMLUListElement>(null)
  const botao = useRef<HTMLButtonElement>(null)

  function acrescentar(): void {
    flushSync(() => mudar([...itens, novo]))
    lista.current?.lastElementChild?.querySelector<HTMLElement>('input, textarea')?.focus()
  }
  function remover(posicao: number): void {
    flushSync(() => mudar(itens.toSpliced(posicao, 1)))
    if (posicao === itens.length - 1) botao.current?.focus()
  }

  return (
    <>
      {itens.length === 0 ? (
        <p className="vazio">{semItens}</p>
      ) : (
        <ul ref={lista} className="empresa-linhas">
          {itens.map((item, posicao) => (
            <li key={posicao}>
              <div>
                {children(item, (trocado) => mudar(itens.with(posicao, trocado)), `${nome} ${posicao + 1}`)}
              </div>
              <button
                type="button"
                className="link perigo"
                title="Tirar da lista"
                aria-label={`Remover ${nome.toLowerCase()} ${posicao + 1}`}
                onClick={soNoPrimeiroClique(() => remover(posicao))}
              >
                Remover
              </button>
            </li>
          ))}
        </ul>
      )}
      <button
        ref={botao}
        type="button"
        className="botao"
        title={adicionar.dica}
        disabled={adicionar.disabled}
        onClick={acrescentar}
      >
        {adicionar.rotulo}
      </button>
    </>
  )
}
