import { audiosDoCatalogo } from '#main/agents/memoria/audios-do-gestor'
import { falasDaSessao } from '#main/agents/memoria/conversas'
import { comecoDaMemoria } from '#main/agents/memoria/recados'
import { podeReler } from '#main/agents/memoria/reler'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { codigoDoPedido } from '#main/store/conversas/decisoes'
import { store } from '#main/store/store'
import { ehAConversaDoGestor } from '#main/whatsapp/celular-dele'
import type { HillMessage } from '#shared/mensagens'
import type { DoGestorNaExecucao } from './do-gestor'
import { catalogoDoGestor } from './o-que-ele-mandou'

/** Só o que ela mesma disse, nos dias da memória dela, e não o que saiu de um áudio que ele já apagou. */
export async function acharOQueElaDisse(
  runtime: AntRuntime,
  codigo: string,
  doGestor: DoGestorNaExecucao,
): Promise<HillMessage | undefined> {
  const guardados = audiosDoCatalogo(await catalogoDoGestor(runtime))
  const { id, memoriaDias } = runtime.ant
  const dita = [...store.listMessages(), ...falasDaSessao(runtime.conversas, ehAConversaDoGestor)].find(
    (uma) => codigoDoPedido(uma) === codigo && podeReler(uma, id),
  )
  const { createdAt = '', conteudoDeAudio: audios } = dita ?? {}
  if (Date.parse(createdAt) < comecoDaMemoria(memoriaDias)) return undefined
  if (!audios) return dita
  if (!audios.every((n) => guardados.includes(n))) return undefined
  // A resposta nova pode repetir os mesmos áudios.
  doGestor.audios = new Set([...(doGestor.audios ?? []), ...audios])
  return dita
}
