import './legivel.css'

const EMOJI_ESCURO = /(🐜|📱)/u

/** Um texto cujos emojis quase pretos são clareados nos temas escuros. */
export function Legivel({ children }: { children: string }) {
  return children.split(EMOJI_ESCURO).map((trecho, ordem) =>
    EMOJI_ESCURO.test(trecho) ? (
      <span key={ordem} className="emoji-escuro">
        {trecho}
      </span>
    ) : (
      trecho
    ),
  )
}
