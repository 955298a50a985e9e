/*
 * Draws one titled set of radio buttons whose selection lives in the parent. A click only calls
 * `aoEscolher` with the option's id, and the mark moves once the parent passes a new `escolhida`.
 */
import type { ReactNode } from 'react'

type Opcao = { id: string; nome: string; detalhe?: string; naoLidas?: number }
type Props = {
  titulo: string
  opcoes: Opcao[]
  escolhida: string
  aoEscolher: (id: string) => void
  children: ReactNode
}

/**
 * The title doubles as the shared `name` of the radios, so two sets on the same page need
 * different titles. An option without `naoLidas` counts as 0 and shows no badge.
 */
export function Escolha({ titulo, opcoes, escolhida, aoEscolher, children }: Props) {
  return (
    <fieldset className="cartao escolha">
      <legend>{titulo}</legend>
      {opcoes.map(({ id, nome, detalhe, naoLidas = 0 }) => (
        <label key={id} className="opcao">
          <input type="radio" name={titulo} checked={id === escolhida} onChange={() => aoEscolher(id)} />
          <bdi>{nome}</bdi>
          <small>{detalhe}</small>
          {naoLidas > 0 && (
            <span className="contagem" title="Mensagens não lidas">
              {naoLidas}
            </span>
          )}
        </label>
      ))}
      {children}
    </fieldset>
  )
}
