/*
 * Draws each note as a paragraph keyed by its text, so two notes in the same list must not share a
 * text; an empty list draws nothing.
 */
import { ABAS } from '#shared/telas'
import type { Nota } from './nota'

type Props = { notas: Nota[]; onIrParaConexoes?: () => void }

export function Notas({ notas, onIrParaConexoes }: Props) {
  return notas.map(({ tom, texto, levaAsConexoes }) => (
    <p key={texto} className={tom === 'aviso' ? 'nota aviso' : 'nota'}>
      {texto}{' '}
      {levaAsConexoes && (
        <button type="button" className="link" onClick={onIrParaConexoes}>
          Ver {ABAS.conexoes}
        </button>
      )}
    </p>
  ))
}
