import { PODERES } from '#main/agents/origens/origem-da-execucao'
import type { FatosDaExecucao } from './fatos'

/** Onde se lê a resposta desta execução: o que ainda pode sair, e por onde, depende disso. */
export type Lugar =
  | 'obreleiro'
  /** Uma tarefa agendada: ao terminar, o aplicativo manda a ele o texto final. */
  | 'tarefa-para-o-celular'
  | 'celular-do-gestor'
  | 'contato'

export type LugarDoGestor = Exclude<Lugar, 'contato'>

type Conversa = Pick<FatosDaExecucao, 'origem' | 'chatDaExecucao' | 'chatEhDoGestor'>

export function lugarDa({ origem, chatDaExecucao, chatEhDoGestor }: Conversa): Lugar {
  if (PODERES[origem].gestorPeloNumero) return chatEhDoGestor ? 'celular-do-gestor' : 'contato'
  return chatDaExecucao ? 'tarefa-para-o-celular' : 'obreleiro'
}
