import type { Aparecido } from '#shared/na-pagina'
import { resumo } from './elementos'
import { chaveDe, semOQueMuda } from './palavras'

/** Um parágrafo não responde a um clique. */
const TETO_DA_LINHA = 200
const TETO_DE_LINHAS = 40
/** O que há em uma página cabe em um recado. */
const TETO_DO_QUE_HAVIA = 4_000

/** O que está escrito na página antes de um gesto, resumido: a resposta pode vir em outra página. */
export const oQueHavia = (): string =>
  [...new Set(linhasAVista().map(resumoDe))].slice(0, TETO_DO_QUE_HAVIA).join(' ')

/** O que o gesto trouxe à página, com o que o site disse em caixas: das linhas gravadas, as que vieram, e as outras. */
export function oQueApareceu(havia: string, ditas: string[], gravadas: string[]): Aparecido {
  const antes = new Set(havia.split(' '))
  const ehNova = (linha: string) => !antes.has(resumoDe(linha))
  const novas = new Map(
    [...ditas, ...linhasAVista()].filter(ehNova).map((linha) => [semNumeros(linha), linha]),
  )
  const vieram = gravadas.flatMap((gravada): Aparecido['vieram'] => {
    const agora = novas.get(semNumeros(gravada))
    return novas.delete(semNumeros(gravada)) && agora ? [[gravada, agora]] : []
  })
  return { vieram, outras: [...novas.values()].slice(0, TETO_DE_LINHAS) }
}

/** Datas, contagens, números e saudações não fazem de uma linha outra. */
const semNumeros = (linha: string): string => chaveDe(semOQueMuda(linha).replace(/\d+/g, '…'))
const resumoDe = (linha: string): string => resumo(semNumeros(linha))

const linhasAVista = (): string[] =>
  // biome-ignore lint/performance/useDomNodeTextContent: só ele diz o que está à vista, e onde uma linha acaba.
  (document.body?.innerText ?? '')
    .split(/[\n\t]+/)
    .map((linha) => linha.trim())
    .filter((linha) => linha.length <= TETO_DA_LINHA && /\p{L}{2}/u.test(semNumeros(linha)))
