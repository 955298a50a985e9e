import './seta.css'

/** De quem abre e fecha o que está embaixo; ela vira sozinha com o botão, ou o `summary`, em que está. */
export function Seta() {
  return (
    <svg viewBox="0 0 16 16" className="seta" aria-hidden="true">
      <path d="M3 5.5 8 10.5 13 5.5" />
    </svg>
  )
}
