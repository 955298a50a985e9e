import { comecarATrabalhar } from '#main/agents/entradas/apresentacao'
import { memoriaDaObrela } from '#main/agents/memoria/contexto'
import { semEsperar } from '#main/base/sem-esperar'
import { levarConexoesParaOutroId } from '#main/conexoes/registro/equipe'
import { cancelarColeta } from '#main/conexoes/senha/coleta'
import { levarItensParaOutroId } from '#main/gestor/mandou/mudanca-de-id'
import { levarParticaoParaOutroId } from '#main/navegador/janelas'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { levarGruposParaOutroId } from '#main/whatsapp/historico-grupo/indice'
import type { Atendentes } from '#shared/canais'
import { MEMORIA_DIAS_PADRAO } from '#shared/memoria'
import type { Ant, Expediente } from '#shared/obrelas'
import { demitir } from './demissao'
import { sincronizarExpediente } from './expediente'
import { escolherPastaParaLiberar, salvarAcesso } from './liberacao-de-pastas'
import {
  apresentarSeEstreando,
  contratar,
  excecaoManual,
  getRuntime,
  levarRuntimeParaOutroId,
  runtimes,
} from './runtimes'

export const canaisDaEquipe = {
  'ants:list': () => store.listAnts(),
  'ants:hire': contratar,
  'ants:start': porParaTrabalhar,
  'ants:stop': pausar,
  'ants:interrupt': interromper,
  'ants:dispensar': demitir,
  'ants:setSchedule': mudarExpediente,
  'ants:setInstrucoes': (id, instrucoes) => contarMudanca(store.setInstrucoes(id, instrucoes)),
  'ants:setApelido': (id, apelido) => contarMudanca(store.setApelido(id, apelido)),
  'ants:setMemoria': (id, dias) => contarMudanca(store.setMemoriaDias(id, dias)),
  'ants:setGuardarWhatsApp': (id, ligado) => contarMudanca(store.setGuardarWhatsAppDoGestor(id, ligado)),
  'ants:setAcesso': async (id, acesso) => contarMudanca(await salvarAcesso(id, acesso)),
  'ants:escolherPasta': escolherPastaParaLiberar,
  'ants:memoria': (id) => ({
    ...memoriaDaObrela(id, true),
    dias: store.getAnt(id)?.memoriaDias ?? MEMORIA_DIAS_PADRAO,
  }),
} satisfies Atendentes

/** O que é dela fora do estado. O disco vem primeiro: se ele recusar, ela continua inteira no id antigo. */
export function levarObrelaParaOutroId(de: string, para: string): void {
  levarConexoesParaOutroId(de, para)
  levarGruposParaOutroId(de, para)
  // Por último entre os do disco: num id que ainda não é dela, a poda apagaria os itens.
  levarItensParaOutroId(de, para)
  levarRuntimeParaOutroId(de, para)
  semEsperar(levarParticaoParaOutroId(de, para), '[navegador] os logins dela ficaram no id antigo:')
  cancelarColeta(de, 'O catálogo atualizou esta Obrela antes de você informar a senha.')
}

/** À mão ela trabalha mesmo fora do horário, até o próximo expediente começar. */
function porParaTrabalhar(id: string): Ant {
  const runtime = getRuntime(id)
  comecarATrabalhar(runtime)
  excecaoManual.add(id)
  store.setStatus(id, 'trabalhando')
  apresentarSeEstreando(runtime.ant)
  return runtime.ant
}

/** O que está em andamento termina; ela só volta quando o gestor mandar. */
function pausar(id: string): Ant {
  const runtime = getRuntime(id)
  runtime.stop()
  excecaoManual.delete(id)
  store.setStatus(id, 'pausada')
  return runtime.ant
}

function interromper(id: string): true {
  runtimes.get(id)?.interrupt()
  return true
}

function mudarExpediente(id: string, expediente: Expediente): Ant | undefined {
  const ant = store.setSchedule(id, expediente)
  sincronizarExpediente()
  return ant
}

/** A tela relê a equipe, e o que ela fizer a seguir já vale com o registro novo. */
function contarMudanca<Mudada extends Ant | null | undefined>(ant: Mudada): Mudada {
  if (!ant) return ant
  runtimes.get(ant.id)?.atualizarAnt(ant)
  avisarTela('talvim:antsChanged')
  return ant
}
