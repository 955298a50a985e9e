import { Cabeca } from './Rosto'
import { CORES_DOS_TONS, MEIO } from './tons'

const AVENTAL = '#FFD166'
const BOLSO = '#E8A93A'
const { marca, uva } = CORES_DOS_TONS

/** A formiga de avental que acena ao lado do nome do Talvim. */
export function Mascote({ className }: { className?: string }) {
  return (
    <svg viewBox="0 0 136 176" className={className} aria-hidden="true">
      <g fill="none" stroke={uva} strokeWidth="8" strokeLinecap="round">
        <path d="M52 146 L50 168 L43 169" />
        <path d="M76 146 L78 168 L85 169" />
        <path d="M44 122 Q24 126 26 142" />
        <path d="M84 122 Q112 122 118 100" />
      </g>
      <circle cx="119" cy="97" r="6.5" fill={marca} />
      <circle cx="26" cy="144" r="6" fill={marca} />
      <path
        d="M64 104 C84 104 92 120 90 136 C88 150 78 156 64 156 C50 156 40 150 38 136 C36 120 44 104 64 104Z"
        fill={MEIO}
      />
      <path
        d="M47 118 H81 C84 128 84 140 80 148 C76 152 52 152 48 148 C44 140 44 128 47 118Z"
        fill={AVENTAL}
      />
      <path d="M56 132 H72 V138 Q72 143 64 143 Q56 143 56 138Z" fill={BOLSO} />

      <Cabeca />
    </svg>
  )
}
