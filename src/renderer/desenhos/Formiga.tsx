import { CORES_DOS_TONS, MEIO, TINTA } from './tons'

const { marca, uva, ametista } = CORES_DOS_TONS

/** A formiga de corpo inteiro, de lado, como quem vai trabalhar. */
export function Formiga({ className }: { className?: string }) {
  return (
    <svg viewBox="0 0 240 168" className={className} aria-hidden="true">
      <g fill="none" stroke={ametista} strokeWidth="8" strokeLinecap="round" strokeLinejoin="round">
        <path d="M112 106 Q94 120 92 150" />
        <path d="M126 108 Q142 124 141 150" />
        <path d="M136 100 Q178 118 184 150" />
      </g>
      <path
        d="M104 92 C104 116 84 130 58 130 C30 130 8 114 8 93 C8 72 30 56 56 56 C84 56 104 70 104 92Z"
        fill={marca}
      />
      <path
        d="M40 64 C33 80 33 106 41 122 M66 62 C60 80 60 106 67 123"
        stroke={ametista}
        strokeOpacity=".4"
        strokeWidth="7"
        fill="none"
        strokeLinecap="round"
      />
      <ellipse cx="30" cy="76" rx="6" ry="10" transform="rotate(28 30 76)" fill="#fff" fillOpacity=".22" />
      <ellipse cx="120" cy="96" rx="27" ry="21" fill={MEIO} />
      <g fill="none" stroke={uva} strokeWidth="8.5" strokeLinecap="round" strokeLinejoin="round">
        <path d="M104 102 Q72 114 66 158" />
        <path d="M119 110 Q115 136 117 160" />
        <path d="M134 106 Q160 118 163 158" />
      </g>
      <g fill="none" stroke={MEIO} strokeWidth="6" strokeLinecap="round">
        <path d="M170 36 C167 20 174 11 187 9" />
        <path d="M192 38 C197 25 209 18 222 22" />
      </g>
      <circle cx="189" cy="9" r="7" fill={MEIO} />
      <circle cx="224" cy="23" r="7" fill={MEIO} />
      <circle cx="178" cy="76" r="46" fill={marca} />
      <ellipse cx="160" cy="47" rx="15" ry="6" transform="rotate(-30 160 47)" fill="#fff" fillOpacity=".25" />
      <ellipse cx="174" cy="74" rx="12" ry="14.5" fill="#fff" />
      <ellipse cx="205" cy="74" rx="10.5" ry="14" fill="#fff" />
      <circle cx="177" cy="76" r="8" fill={TINTA} />
      <circle cx="206.5" cy="76" r="7.5" fill={TINTA} />
      <circle cx="180" cy="72.5" r="2.8" fill="#fff" />
      <circle cx="209" cy="72.5" r="2.6" fill="#fff" />
      <ellipse cx="158" cy="95" rx="7" ry="4.2" fill="#FF9EC4" fillOpacity=".65" />
      <path d="M181 97 Q190 106 199 97" stroke={TINTA} strokeWidth="4" strokeLinecap="round" fill="none" />
    </svg>
  )
}
