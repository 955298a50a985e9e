import { setTimeout as esperar } from 'node:timers/promises'
import type { Buscas } from './buscas'
import { ACOSTUMAR, TEM_RELOGIO } from './relogios'

export type Avaliacao = { ok: true; valor: unknown } | { ok: false; erro: string }

/** A aba em que alguém agiu, o gestor ou uma automação. */
type Aba = {
  readonly fechada: boolean
  readonly carregando: boolean
  readonly buscas: Pick<Buscas, 'faltaAoGesto' | 'desistirDoGesto'>
  avaliar(script: string, prazo: number): Promise<Avaliacao>
}

/** Quantas vezes seguidas a página precisa estar parada para o gesto ter acabado. */
const OLHADAS = 3
const ENTRE_OLHADAS = 50
/** Uma página pode marcar uma hora depois da outra, para sempre. */
const PACIENCIA_COM_RELOGIOS = 2_000
const PACIENCIA_COM_A_PAGINA = 3_000

/**
 * Até a página acabar o que o gesto começou: o que ela pediu ao site, e o que marcou para daqui a pouco. O que
 * ela faz sozinha o tempo todo não conta. A paciência é com o que ela busca; o prazo, também com a carga.
 * Responde se ela acabou.
 */
export async function esperarOGesto(aba: Aba, prazo: number, paciencia = prazo): Promise<boolean> {
  const comeco = performance.now()
  let comRelogios = 0
  for (let paradas = 0; paradas < OLHADAS; paradas++) {
    const olhou = performance.now()
    if (aba.fechada) return false
    if (olhou - comeco >= prazo) {
      aba.buscas.desistirDoGesto()
      return false
    }
    if (olhou - comeco >= paciencia && !aba.carregando) return false
    await esperar(ENTRE_OLHADAS)
    if (aba.carregando || aba.buscas.faltaAoGesto) paradas = -1
    else if (comRelogios < PACIENCIA_COM_RELOGIOS && (await temRelogio(aba))) {
      paradas = -1
      comRelogios += performance.now() - olhou
      if (comRelogios >= PACIENCIA_COM_RELOGIOS) await aba.avaliar(ACOSTUMAR, PACIENCIA_COM_A_PAGINA)
    }
  }
  return true
}

async function temRelogio(aba: Aba): Promise<boolean> {
  const avaliacao = await aba.avaliar(TEM_RELOGIO, PACIENCIA_COM_A_PAGINA)
  return avaliacao.ok && avaliacao.valor === true
}
