import { CORES_DOS_TONS, TINTA, type Tom } from './tons'

/** A cabeça da formiga da marca; quem a usa dá o recorte. */
export function Cabeca({ tom = 'marca' }: { tom?: Tom }) {
  const cor = CORES_DOS_TONS[tom]
  return (
    <>
      <g stroke={cor} strokeWidth="5.5" strokeLinecap="round" fill="none">
        <path d="M49 38 C46 25 38 17 28 16" />
        <path d="M79 38 C82 25 90 17 100 16" />
      </g>
      <circle cx="26" cy="16" r="6.5" fill={cor} />
      <circle cx="102" cy="16" r="6.5" fill={cor} />
      <ellipse cx="64" cy="72" rx="45" ry="41" fill={cor} />
      <path d="M19.87 80 A45 41 0 0 0 108.13 80 A52 40 0 0 1 19.87 80Z" fill={TINTA} fillOpacity=".14" />
      <ellipse cx="48" cy="42" rx="14" ry="5" transform="rotate(-20 48 42)" fill="#fff" fillOpacity=".25" />
      <ellipse cx="46" cy="70" rx="12.5" ry="14.5" fill="#fff" />
      <ellipse cx="82" cy="70" rx="12.5" ry="14.5" fill="#fff" />
      <circle cx="48.5" cy="72" r="8" fill={TINTA} />
      <circle cx="79.5" cy="72" r="8" fill={TINTA} />
      <circle cx="51.5" cy="68.5" r="2.8" fill="#fff" />
      <circle cx="82.5" cy="68.5" r="2.8" fill="#fff" />
      <ellipse cx="32" cy="87" rx="6.5" ry="4" fill="#FF9EC4" fillOpacity=".65" />
      <ellipse cx="96" cy="87" rx="6.5" ry="4" fill="#FF9EC4" fillOpacity=".65" />
      <path d="M55 90 Q64 99 73 90" stroke={TINTA} strokeWidth="3.8" strokeLinecap="round" fill="none" />
    </>
  )
}

/** O rosto da marca, que também é o retrato de cada Obrela em um dos seis tons. */
export function Rosto({ tom, className }: { tom?: Tom; className?: string }) {
  return (
    <svg viewBox="8 4 112 112" className={className} aria-hidden="true">
      <Cabeca tom={tom} />
    </svg>
  )
}
