import type { Servido } from '#main/agents/origens/servido'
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

/** Só a execução que atende o próprio gestor alcança o que ele mandou pelo WhatsApp. */
export async function lerDoGestor(runtime: AntRuntime, servido: Servido): Promise<DoGestorNaExecucao> {
  switch (servido.tipo) {
    case 'gestor-na-tela':
      return { catalogo: await catalogoDoGestor(runtime) }
    case 'gestor-no-celular':
      return { ...comAudios(servido), catalogo: servido.mandou.catalogo }
    case 'colega':
      return comAudios(servido)
    case 'tarefa-agendada':
    case 'apresentacao':
    case 'contato':
    case 'opcao-do-menu':
    case 'chamada-no-grupo':
    case 'historico-do-grupo':
      return {}
  }
}

const comAudios = ({ audios }: { audios?: number[] | undefined }): DoGestorNaExecucao =>
  audios ? { audios: new Set(audios) } : {}
