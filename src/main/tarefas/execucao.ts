import { rodarTarefaAgendada } from '#main/agents/entradas/tarefa-agendada'
import type { ResultadoDaTarefa } from '#main/agents/runtime/contratos'
import { numeroComparavelDoGestor } from '#main/base/chats'
import { mensagemDoErro, semFalhar } from '#main/base/erros'
import { primeirosCaracteres } from '#main/base/texto'
import { sincronizarExpediente } from '#main/equipe/expediente'
import { getRuntime } from '#main/equipe/runtimes'
import { redigirIdentificadores } from '#main/store/retencao/redacao'
import { store } from '#main/store/store'
import type { DesfechoDaTarefa, Tarefa, TarefaRodada } from '#shared/tarefas'
import { comODiaReservado, jaReservou } from './horario'
import { mudarTarefas } from './tarefas'

const TAMANHO_DO_RESUMO = 200
/** Cabe o que o gestor pode fazer, que vem no fim. */
const TAMANHO_DO_MOTIVO = 600

/** O que fez a tarefa começar. */
type Comeco = 'na-hora' | 'atrasada' | 'a-pedido'

/** As que reservaram o dia e ainda não terminaram. */
const rodando = new Set<string>()

export const estaRodando = (id: string): boolean => rodando.has(id)

export const temQuemFaca = ({ obrelaId }: Tarefa): boolean => store.getAnt(obrelaId)?.hired === true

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
export function liberar(id: string): void {
  rodando.delete(id)
}

/** Vazio quando a resposta fica só no aplicativo. */
export function chatDaEntrega({ noWhatsApp }: Tarefa): string {
  const { ativo, chatId, numero } = store.getContatoDoGestor()
  return noWhatsApp && ativo ? chatId || numeroComparavelDoGestor(numero) : ''
}

/** Nunca rejeita: a falha é um desfecho como os outros. */
export async function executar(tarefa: Tarefa, comeco: Comeco): Promise<TarefaRodada> {
  const { ok, texto, interrompida }: ResultadoDaTarefa = await pedirAObrela(tarefa, comeco).catch(
    (erro: unknown) => {
      console.error(`[tarefas] "${tarefa.nome}" falhou:`, erro)
      return { ok: false, texto: mensagemDoErro(erro) }
    },
  )
  const em = new Date().toISOString()
  // Fica fora do estado, onde nem a retenção nem a limpeza do WhatsApp alcançam o telefone de um cliente.
  const resumo = primeirosCaracteres(
    redigirIdentificadores(texto).texto,
    ok ? TAMANHO_DO_RESUMO : TAMANHO_DO_MOTIVO,
  )
  const ultima = { em, ok, resumo, atrasada: comeco === 'atrasada', ...(interrompida && { interrompida }) }
  semFalhar(() => anotar(tarefa, ultima), '[tarefas] não anotei o desfecho:')
  return { ok, texto }
}

async function pedirAObrela(tarefa: Tarefa, comeco: Comeco): Promise<ResultadoDaTarefa> {
  // O expediente tem o seu próprio tique: sem isto, a tarefa das 08:00 acharia de folga quem começa às 08:00.
  sincronizarExpediente()
  return rodarTarefaAgendada(getRuntime(tarefa.obrelaId), {
    nome: tarefa.nome,
    pedido: tarefa.pedido,
    atrasada: comeco === 'atrasada',
    aPedido: comeco === 'a-pedido',
    marcadaPara: tarefa.hora,
    chatDoGestor: chatDaEntrega(tarefa),
  })
}

/** Apagada e criada de novo enquanto rodava, ela tem o mesmo id e é outra. */
function anotar({ id, criadaEm }: Tarefa, ultima: DesfechoDaTarefa): void {
  mudarTarefas(
    (tarefa) => tarefa.id === id && tarefa.criadaEm === criadaEm,
    (tarefa) => ({ ...tarefa, ultima }),
  )
}
