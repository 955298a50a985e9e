import { comecarATrabalhar } from '#main/agents/entradas/apresentacao'
import { memoriaDaObrela } from '#main/agents/memoria/contexto'
import { ehDoGestor } from '#main/agents/runtime/runtime'
import { conferirDecisoes } from '#main/decisoes/validade'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { quemElaAvisaria } from '#main/whatsapp/avisados'
import type { Atendentes } from '#shared/canais'
import { MEMORIA_DIAS_PADRAO } from '#shared/memoria'
import type { AcessoCliente, Ant, Expediente } from '#shared/obrelas'
import { demitir } from './demissao'
import { sincronizarExpediente } from './expediente'
import { escolherPastaParaLiberar, salvarAcesso } from './liberacao-de-pastas'
import {
  andarAsFilas,
  apresentarSeEstreando,
  contratar,
  excecaoManual,
  getRuntime,
  runtimes,
} from './runtimes'

export const canaisDaEquipe = {
  'ants:list': () => store.listAnts(),
  'ants:hire': contratar,
  'ants:start': porParaTrabalhar,
  'ants:stop': pausar,
  'ants:seguirHorario': seguirHorario,
  'ants:interrupt': interromper,
  'ants:dispensar': demitir,
  'ants:setSchedule': mudarExpediente,
  'ants:setInstrucoes': (id, instrucoes) => contarMudanca(store.setInstrucoes(id, instrucoes)),
  'ants:avisados': quemElaAvisaria,
  'ants:setAvisado': (id, avisado, ligado) => contarMudanca(store.setAvisado(id, avisado, ligado)),
  'ants:setApelido': (id, apelido) => contarMudanca(store.setApelido(id, apelido)),
  'ants:setMemoria': (id, dias) => contarMudanca(store.setMemoriaDias(id, dias)),
  'ants:setGuardarWhatsApp': (id, ligado) => contarMudanca(store.setGuardarWhatsAppDoGestor(id, ligado)),
  'ants:setAcesso': mudarAcesso,
  'ants:escolherPasta': escolherPastaParaLiberar,
  'ants:memoria': (id) => ({
    ...memoriaDaObrela(id, true),
    dias: store.getAnt(id)?.memoriaDias ?? MEMORIA_DIAS_PADRAO,
  }),
} satisfies Atendentes

/** À mão ela trabalha mesmo fora do horário, até o próximo expediente começar. */
function porParaTrabalhar(id: string): Ant {
  const runtime = getRuntime(id)
  comecarATrabalhar(runtime)
  excecaoManual.add(id)
  store.setStatus(id, 'trabalhando')
  apresentarSeEstreando(runtime.ant)
  // Dentro do horário não há exceção: iniciada no último minuto dele, ela viraria a noite.
  sincronizarExpediente()
  andarAsFilas()
  return runtime.ant
}

/** O que está em andamento termina; ela só volta quando o gestor mandar. */
function pausar(id: string): Ant {
  const runtime = getRuntime(id)
  runtime.stop()
  excecaoManual.delete(id)
  store.setStatus(id, 'pausada')
  andarAsFilas()
  return runtime.ant
}

/** Desfaz o que o gestor decidiu à mão: se ela trabalha agora, quem diz é o relógio. */
function seguirHorario(id: string): Ant {
  const { ant } = getRuntime(id)
  excecaoManual.delete(id)
  if (ant.status === 'pausada') store.setStatus(id, 'fora-do-expediente')
  sincronizarExpediente()
  return ant
}

/** Quem ela atende não pediu que ela parasse, e ficaria sem resposta. */
function interromper(id: string): true {
  runtimes.get(id)?.interrupt('gestor', ehDoGestor)
  return true
}

function mudarExpediente(id: string, expediente: Expediente): Ant | undefined {
  const ant = store.setSchedule(id, expediente)
  sincronizarExpediente()
  return ant
}

async function mudarAcesso(id: string, acesso: AcessoCliente): Promise<Ant | null> {
  const ant = contarMudanca(await salvarAcesso(id, acesso))
  conferirDecisoes()
  return ant
}

/** A tela relê a equipe, e o que ela fizer a seguir já vale com o registro novo. */
export function contarMudanca<Mudada extends Ant | null | undefined>(ant: Mudada): Mudada {
  if (!ant) return ant
  runtimes.get(ant.id)?.atualizarAnt(ant)
  avisarTela('talvim:antsChanged')
  return ant
}
