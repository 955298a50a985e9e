import { type KeyboardEvent, type ReactNode, useId, useLayoutEffect, useRef } from 'react'
import './modal.css'

const CONTROLES = ':is(input, textarea, select, button):enabled, [tabindex="0"]'

type Props = {
  titulo: ReactNode
  className?: string
  /** Sem nenhum controle dentro, o foco vai para o próprio texto, que assim rola pelo teclado. */
  soLeitura?: boolean
  /** O ✕, o Esc e o clique fora só pedem: quem fecha é quem mostra o modal, deixando de mostrá-lo. */
  aoFechar: () => void
  rodape?: ReactNode
  children: ReactNode
}

export function Modal({ titulo, className = '', soLeitura, aoFechar, rodape, children }: Props) {
  const id = useId()
  const dialogo = useRef<HTMLDialogElement>(null)
  useLayoutEffect(() => {
    const aberto = dialogo.current
    aberto?.showModal()
    // O navegador daria o foco à caixa que rola, e a primeira palavra digitada se perderia.
    aberto?.querySelector<HTMLElement>(CONTROLES)?.focus()
    // Fechado antes de sair da página, ele devolve o foco a quem o abriu.
    return () => aberto?.close()
  }, [])

  return (
    <dialog
      ref={dialogo}
      className={`modal ${className}`}
      aria-labelledby={id}
      onKeyDown={(tecla) => {
        if (tecla.key === 'Tab') darAVolta(tecla)
        if (tecla.key !== 'Escape') return
        // No segundo Esc seguido o navegador fecharia sem perguntar.
        tecla.preventDefault()
        // A tecla segurada fecharia também o modal de baixo.
        if (!tecla.repeat) aoFechar()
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
        // O clique duplo em quem o abriu termina aqui fora.
        if (clique.detail <= 1) aoFechar()
      }}
    >
      <h2 id={id}>{titulo}</h2>
      <div className="modal-corpo" tabIndex={soLeitura ? 0 : undefined}>
        {children}
      </div>
      {rodape && <div className="modal-rodape">{rodape}</div>}
      <button type="button" className="fechar" aria-label="Fechar" title="Fechar (Esc)" onClick={aoFechar}>
        ✕
      </button>
    </dialog>
  )
}

/** Nas pontas o navegador tiraria o foco da página, e de lá o Esc não passa por aqui. */
function darAVolta(tecla: KeyboardEvent<HTMLDialogElement>): void {
  const controles = [...tecla.currentTarget.querySelectorAll<HTMLElement>(CONTROLES)]
  if (tecla.shiftKey) controles.reverse()
  if (tecla.target !== controles.at(-1)) return
  tecla.preventDefault()
  controles[0]?.focus()
}
