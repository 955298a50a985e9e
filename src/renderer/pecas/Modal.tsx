import { type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import './modal.css'

type Props = {
  titulo: string
  /** O ✕, o Esc e o clique fora só pedem: quem fecha é quem mostra o modal, deixando de mostrá-lo. */
  aoFechar: () => void
  rodape?: ReactNode
  children: ReactNode
}

export function Modal({ titulo, aoFechar, rodape, children }: Props) {
  const id = useId()
  const dialogo = useRef<HTMLDialogElement>(null)
  useLayoutEffect(() => {
    const aberto = dialogo.current
    aberto?.showModal()
    // Fechado antes de sair da página, ele devolve o foco a quem o abriu.
    return () => aberto?.close()
  }, [])

  return (
    <dialog
      ref={dialogo}
      className="modal"
      aria-labelledby={id}
      // No segundo Esc seguido o navegador fecharia sem perguntar.
      onKeyDown={(tecla) => {
        if (tecla.key !== 'Escape') return
        tecla.preventDefault()
        aoFechar()
      }}
      onCancel={(pedido) => {
        if (pedido.target !== pedido.currentTarget) return
        pedido.preventDefault()
        aoFechar()
      }}
      // Ao apertar, e não ao soltar: quem seleciona um texto e solta o botão lá fora não pediu para fechar.
      onMouseDown={(clique) => {
        if (clique.target !== clique.currentTarget) return
        clique.preventDefault()
        aoFechar()
      }}
    >
      <h2 id={id}>{titulo}</h2>
      <div className="modal-corpo">{children}</div>
      {rodape && <div className="modal-rodape">{rodape}</div>}
      <button type="button" className="fechar" aria-label="Fechar" title="Fechar" onClick={aoFechar}>
        ✕
      </button>
    </dialog>
  )
}
