import { naoChegou, rodarTarefaAgendada } from '#main/agents/entradas/tarefa-agendada'
import type { ResultadoDaTarefa } from '#main/agents/runtime/contratos'
import { mensagemDoErro } from '#main/base/erros'
import { primeirosCaracteres } from '#main/base/texto'
import { sincronizarExpediente } from '#main/equipe/expediente'
import { getRuntime } from '#main/equipe/runtimes'
import { servicoResponde } from '#main/integrations/conta-no-servico'
import { redigirIdentificadores } from '#main/store/retencao/redacao'
import { faltaNoCelular } from '#main/whatsapp/celular-dele'
import { diaLocal } from '#shared/dias'
import type { DesfechoDaTarefa, Tarefa, TarefaRodada } from '#shared/tarefas'
import { anotar, chatDaEntrega, contar } from './desfecho'
import { comODiaDeVolta, comODiaReservado, jaReservou } from './horario'
import { mudarTarefas } from './tarefas'

const TAMANHO_DO_RESUMO = 200
/** Cabe o que o gestor pode fazer, que vem no fim. */
const TAMANHO_DO_MOTIVO = 600

/** O que fez a tarefa começar. */
type Comeco = 'na-hora' | 'atrasada' | 'a-pedido'

/** Com `semInternet` ela nem começou, e nada fica anotado. */
type Rodada = TarefaRodada & { semInternet?: boolean }

/** As que reservaram o dia e ainda não terminaram. */
const rodando = new Set<string>()

export const estaRodando = (id: string): boolean => rodando.has(id)

/** No disco antes de rodar: o que cair no meio não se repete. Lança quando o disco recusa, e nada fica reservado. */
export function reservar(id: string, agora: Date): boolean {
  if (estaRodando(id)) return false
  const reservadas = mudarTarefas(
    (tarefa) => tarefa.id === id && !jaReservou(tarefa, agora),
    (tarefa) => comODiaReservado(tarefa, agora),
  )
  if (reservadas.length > 0) rodando.add(id)
  return reservadas.length > 0
}

/** Só quem reservou libera: a execução avulsa pode terminar no meio da do dia. */
export function liberar(tarefa: Tarefa, { semInternet }: Rodada): void {
  if (semInternet) anotar(tarefa, (salva) => comODiaDeVolta(tarefa, salva))
  rodando.delete(tarefa.id)
}

/** Nunca rejeita: a falha é um desfecho como os outros. */
export async function executar(tarefa: Tarefa, comeco: Comeco): Promise<Rodada> {
  const comecouEm = new Date().toISOString()
  anotar(tarefa, (salva) => ({ ...salva, comecouEm }))
  const resultado: ResultadoDaTarefa = await pedirAObrela(tarefa, comeco).catch((erro: unknown) => {
    console.error(`[tarefas] "${tarefa.nome}" falhou:`, erro)
    return { ok: false, texto: mensagemDoErro(erro) }
  })
  const { ok, texto, interrompida, semNovidade, nadaFeito, nemComecou } = resultado
  const semInternet = nemComecou && !(await servicoResponde())
  const falta = ok && !semNovidade && tarefa.noWhatsApp && !chatDaEntrega(tarefa) ? faltaNoCelular() : null
  const semEntrega = falta ? naoChegou(falta.porque) : resultado.semEntrega
  const ultima: DesfechoDaTarefa = {
    em: new Date().toISOString(),
    ok,
    // Fica fora do estado, onde nem a retenção nem a limpeza do WhatsApp alcançam o telefone de um cliente.
    resumo: primeirosCaracteres(
      redigirIdentificadores(texto).texto,
      ok ? TAMANHO_DO_RESUMO : TAMANHO_DO_MOTIVO,
    ),
    atrasada: comeco === 'atrasada',
    interrompida,
    semNovidade,
    nadaFeito,
    semEntrega,
  }
  // A avulsa pode terminar no meio da do dia, que continua rodando.
  anotar(tarefa, (salva) => ({
    ...salva,
    ultima: semInternet ? salva.ultima : ultima,
    comecouEm: salva.comecouEm === comecouEm ? undefined : salva.comecouEm,
  }))
  if (semInternet) return { ok, texto, semInternet }

  // A que ele mandou fazer agora responde na tela.
  const jaNaTela = comeco === 'a-pedido'
  if (!interrompida) contar(tarefa, ultima, { texto, marcas: resultado.marcas, jaNaTela })
  return { ok, texto, ...(semEntrega && { semEntrega }) }
}

async function pedirAObrela(tarefa: Tarefa, comeco: Comeco): Promise<ResultadoDaTarefa> {
  // O expediente tem o seu próprio tique: sem isto, a tarefa das 08:00 acharia de folga quem começa às 08:00.
  sincronizarExpediente()
  return rodarTarefaAgendada(getRuntime(tarefa.obrelaId), {
    nome: tarefa.nome,
    pedido: tarefa.pedido,
    atrasada: comeco === 'atrasada',
    faltouInternet: tarefa.diaSemInternet === diaLocal(new Date()),
    aPedido: comeco === 'a-pedido',
    marcadaPara: tarefa.hora,
    chatDoGestor: chatDaEntrega(tarefa),
  })
}
