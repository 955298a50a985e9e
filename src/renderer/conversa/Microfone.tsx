import type { Ditado } from './useDitado'

const DICA = 'Ditar por voz — o Windows escreve aqui e você revisa antes de enviar'
const DICA_DITANDO = 'Parar de ditar (clique de novo, ou fale "parar de escutar")'

type Props = { ditado: Ditado; ditar: () => void }

export function Microfone({ ditado: { disponivel, ditando }, ditar }: Props) {
  if (!disponivel) return null
  const dica = ditando ? DICA_DITANDO : DICA
  return (
    <button
      type="button"
      className={`botao barra-sinal barra-microfone ${ditando ? 'ditando' : ''}`}
      title={dica}
      aria-label={dica}
      aria-pressed={ditando}
      onClick={ditar}
    >
      <span>{ditando ? '⏺' : '🎙'}</span>
      <kbd>⊞</kbd>
      <kbd>H</kbd>
    </button>
  )
}
