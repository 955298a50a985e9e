import { atendeOGestor, type OrigemDaExecucao } from '#main/agents/origens/origem-da-execucao'
import type { DetalhesDaExecucao } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import type { ItemDoGestor } from '#main/gestor/mandou/itens'
import { catalogoDoGestor } from './o-que-ele-mandou'

/** O que uma execução tem do que ele mandou pelo WhatsApp. */
export type DoGestorNaExecucao = {
  /** Só na execução dele. */
  catalogo?: ItemDoGestor[]
  /** Os áudios cujo texto ela tem à vista; cresce com cada um que ela reabre. */
  audios?: Set<number>
}

export async function lerDoGestor(
  runtime: AntRuntime,
  origem: OrigemDaExecucao,
  detalhes: DetalhesDaExecucao,
): Promise<DoGestorNaExecucao> {
  const { tabelaLida, audiosDoGestor } = detalhes
  const herdados = audiosDoGestor ? { audios: new Set(audiosDoGestor) } : {}
  if (!execucaoDoGestor(origem, detalhes)) return herdados
  return { ...herdados, catalogo: tabelaLida?.catalogo ?? (await catalogoDoGestor(runtime)) }
}

/** Só a execução que atende o próprio gestor alcança o que ele mandou pelo WhatsApp. */
function execucaoDoGestor(
  origem: OrigemDaExecucao,
  { ehDoGestor = false, semHumano, escopo }: DetalhesDaExecucao,
): boolean {
  if (escopo || semHumano) return false
  return atendeOGestor({ origem, chatEhDoGestor: ehDoGestor })
}
