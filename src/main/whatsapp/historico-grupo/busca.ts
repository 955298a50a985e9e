import { aosPoucos } from '#main/base/aos-poucos'
import { ROTULOS_DE_MIDIA } from '#main/integrations/eventos-do-whatsapp'
import { normalizarParaComparar, semAcentos } from '#shared/comparar'
import type { LinhaDoHistoricoDoGrupo } from './linhas'

type TrechoDoHistorico = LinhaDoHistoricoDoGrupo & { nota: number }

const TETO_DE_TRECHOS = 6
const NOTA_MINIMA = 2
const PESO_DO_PATRAO = 1.5
/** O que ela mesma respondeu só repete o gestor: a fonte vem na frente. */
const DESCONTO_DELA = 1
const PESO_DO_RECENTE = 0.5
const DIAS_POR_PONTO = 180
const DIA = 24 * 60 * 60_000

const MINIMO_DA_PERGUNTA = 8
const MINIMO_DA_PALAVRA = 3
const ROTULOS = ROTULOS_DE_MIDIA.map(semAcentos)

// As duas listas sem acento, como o texto com que são comparadas; palavra de duas letras já não conta.
const VAZIAS = new Set(
  (
    'uma dos das nos nas por para pra com sem que aos foi ser tem ter mais menos nao sim voce ele ela eles ' +
    'isso isto aquilo aqui meu seu sua minha este esta esse essa'
  ).split(' '),
)
const INICIOS_DE_PERGUNTA = (
  'quem,qual,quais,quando,onde,como,quanto,quanta,quantos,quantas,porque,por que,pq,cade,alguem sabe,' +
  'sabe se,sabe quando,tem como,da pra,da para,pode me,poderia,preciso saber,me diz,me fala,confirma,' +
  'lembra qual,lembra quando,qnd,oq,o que'
).split(',')

/** Cada sim custa uma execução do modelo: na dúvida, não é pergunta. */
export function parecePergunta(mensagem: string): boolean {
  const texto = mensagem.trim()
  const comparavel = semAcentos(texto)
  if (texto.length < MINIMO_DA_PERGUNTA || ROTULOS.some((rotulo) => comparavel.startsWith(rotulo)))
    return false
  if (texto.includes('?')) return palavrasUteis(texto).length >= 2
  return INICIOS_DE_PERGUNTA.some(
    (inicio) => comparavel.startsWith(inicio) || comparavel.includes(` ${inicio} `),
  )
}

/** As linhas que melhor respondem, da melhor para a pior; nenhuma é melhor que uma parecida. */
export async function procurar(
  linhas: readonly LinhaDoHistoricoDoGrupo[],
  pergunta: string,
  { max = TETO_DE_TRECHOS, notaMinima = NOTA_MINIMA, agora = Date.now() } = {},
): Promise<TrechoDoHistorico[]> {
  // Contadas uma vez: o tamanho da pergunta, que um estranho escolhe, não multiplica o do histórico.
  const vezes = new Map<string, number>()
  for (const palavra of palavrasUteis(pergunta)) vezes.set(palavra, (vezes.get(palavra) ?? 0) + 1)
  if (vezes.size === 0) return []

  const trechos = await aosPoucos(linhas, (linha) => {
    let emComum = 0
    for (const palavra of new Set(palavrasUteis(linha.texto))) emComum += vezes.get(palavra) ?? 0
    if (emComum === 0) return []
    const nota = emComum + pesoDeQuemDisse(linha) + pesoDaIdade(linha.at, agora)
    return nota >= notaMinima ? [{ ...linha, nota }] : []
  })
  return trechos.sort((a, b) => b.nota - a.nota || (a.at < b.at ? 1 : a.at > b.at ? -1 : 0)).slice(0, max)
}

function palavrasUteis(texto: string): string[] {
  return normalizarParaComparar(texto)
    .split(' ')
    .filter((palavra) => palavra.length >= MINIMO_DA_PALAVRA && !VAZIAS.has(palavra))
}

const pesoDeQuemDisse = ({ doPatrao, dela }: LinhaDoHistoricoDoGrupo): number =>
  (doPatrao ? PESO_DO_PATRAO : 0) - (dela ? DESCONTO_DELA : 0)

function pesoDaIdade(at: string, agora: number): number {
  const dias = Math.max(0, (agora - Date.parse(at)) / DIA)
  return Number.isNaN(dias) ? 0 : Math.max(0, PESO_DO_RECENTE - dias / DIAS_POR_PONTO)
}
