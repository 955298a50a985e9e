import { estimarTokens, truncar } from '#main/agents/memoria/tokens'
import type { Candidata } from './trilhas'

/** `falas` traz uma linha por mensagem, como o modelo a lê; `ateEm` é a data da última. */
type Lote = { mensagens: Candidata[]; falas: string[]; ateEm: string }

const MINIMO_MENSAGENS = 8
const MINIMO_TOKENS = 800
const MAXIMO_TOKENS_LOTE = 8_000

/** As mais antigas que cabem em um pedido; `null` enquanto forem poucas para valer um. */
export function separarLote(candidatas: Candidata[]): Lote | null {
  const lote: Lote = { mensagens: [], falas: [], ateEm: '' }
  let tokens = 0
  for (const candidata of emOrdem(candidatas)) {
    // Com as quebras de linha, um texto citado poderia passar por uma fala do gestor.
    const fala = `${candidata.quem}: ${candidata.texto}`.replace(/\s+/g, ' ')
    const resta = MAXIMO_TOKENS_LOTE - tokens
    const cabe = estimarTokens(fala) <= resta
    // A que nunca caberia entra cortada, ou a fila dela pararia aqui para sempre.
    if (cabe || tokens < MINIMO_TOKENS) {
      lote.mensagens.push(candidata)
      lote.falas.push(`[${candidata.quando.slice(0, 16).replace('T', ' ')}] ${truncar(fala, resta)}`)
      lote.ateEm = candidata.quando
    }
    // O lote cheio vale com quantas mensagens tiver: esperar não traria mais nenhuma.
    if (!cabe) return lote
    tokens += estimarTokens(fala)
  }
  return lote.mensagens.length >= MINIMO_MENSAGENS && tokens >= MINIMO_TOKENS ? lote : null
}

/** Pela data, e não pela ordem gravada: é por ela que o resumo diz até onde foi. */
function emOrdem(candidatas: Candidata[]): Candidata[] {
  return candidatas
    .map((candidata) => ({ candidata, em: Date.parse(candidata.quando) }))
    .sort((a, b) => a.em - b.em)
    .map(({ candidata }) => candidata)
}
