import type { ReactNode } from 'react'

type Opcao = { id: string; nome: string; detalhe?: string; mensagens?: number }
type Props = {
  titulo: string
  opcoes: Opcao[]
  escolhida: string
  aoEscolher: (id: string) => void
  children: ReactNode
}

export function Escolha({ titulo, opcoes, escolhida, aoEscolher, children }: Props) {
  return (
    <fieldset className="cartao escolha">
      <legend>{titulo}</legend>
      {opcoes.map(({ id, nome, detalhe, mensagens = 0 }) => (
        <label key={id} className="opcao">
          <input type="radio" name={titulo} checked={id === escolhida} onChange={() => aoEscolher(id)} />
          <bdi>{nome}</bdi>
          <small>{detalhe}</small>
          {mensagens > 0 && (
            <span className="contagem" title="Mensagens nesta conversa">
              {mensagens}
            </span>
          )}
        </label>
      ))}
      {children}
    </fieldset>
  )
}
