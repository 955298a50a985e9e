import {
  contarQueNaoFicouPronta,
  rodarTarefaAgendada,
  SEM_CADASTRO,
} from '#main/agents/entradas/tarefa-agendada'
import type { ResultadoDaTarefa } from '#main/agents/runtime/contratos'
import { mensagemDoErro, semFalhar } from '#main/base/erros'
import { primeirosCaracteres } from '#main/base/texto'
import { sincronizarExpediente } from '#main/equipe/expediente'
import { getRuntime } from '#main/equipe/runtimes'
import { redigirIdentificadores } from '#main/store/retencao/redacao'
import { store } from '#main/store/store'
import { notify } from '#main/tela/notificacoes'
import type { Tarefa, TarefaRodada } from '#shared/tarefas'
import { TELAS } from '#shared/telas'
import { comODiaReservado, jaReservou } from './horario'
import { listarTarefas, mudarTarefas } from './tarefas'

const TAMANHO_DO_RESUMO = 200
/** Cabe o que o gestor pode fazer, que vem no fim. */
const TAMANHO_DO_MOTIVO = 600

const PELA_METADE =
  'O Talvim fechou, ou o computador desligou, enquanto eu trabalhava nela. Pode ter ficado pela metade: confira o que já saiu antes de pedir de novo.'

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
export const chatDaEntrega = ({ noWhatsApp }: Tarefa): string => (noWhatsApp ? store.chatDoGestor() : '')

/** Nunca rejeita: a falha é um desfecho como os outros. */
export async function executar(tarefa: Tarefa, comeco: Comeco): Promise<TarefaRodada> {
  const comecouEm = new Date().toISOString()
  anotar(tarefa, (salva) => ({ ...salva, comecouEm }))
  const resultado: ResultadoDaTarefa = await pedirAObrela(tarefa, comeco).catch((erro: unknown) => {
    console.error(`[tarefas] "${tarefa.nome}" falhou:`, erro)
    return { ok: false, texto: mensagemDoErro(erro) }
  })
  const { ok, texto, interrompida } = resultado
  const semEntrega = ok && tarefa.noWhatsApp && !chatDaEntrega(tarefa) ? SEM_CADASTRO : resultado.semEntrega
  const em = new Date().toISOString()
  // Fica fora do estado, onde nem a retenção nem a limpeza do WhatsApp alcançam o telefone de um cliente.
  const resumo = primeirosCaracteres(
    redigirIdentificadores(texto).texto,
    ok ? TAMANHO_DO_RESUMO : TAMANHO_DO_MOTIVO,
  )
  const ultima = {
    em,
    ok,
    resumo,
    atrasada: comeco === 'atrasada',
    ...(interrompida && { interrompida }),
    ...(semEntrega && { semEntrega }),
  }
  // A avulsa pode terminar no meio da do dia, que continua rodando.
  anotar(tarefa, (salva) => ({
    ...salva,
    ultima,
    comecouEm: salva.comecouEm === comecouEm ? undefined : salva.comecouEm,
  }))
  if (!ok && !interrompida) contarQueFalhou(tarefa, texto, resultado.marcas)
  // A que ele mandou fazer agora responde na tela.
  if (comeco !== 'a-pedido' && !interrompida) avisar(tarefa, ok, semEntrega)
  return { ok, texto, ...(semEntrega && { semEntrega }) }
}

/** Na abertura: as que caíram com o aplicativo não se repetem sozinhas, e ele fica sabendo. */
export function contarAsQueCairam(): void {
  for (const tarefa of listarTarefas()) {
    const { comecouEm: em } = tarefa
    if (!em) continue
    const ultima = { em, ok: false, resumo: PELA_METADE, atrasada: false, interrompida: true } as const
    anotar(tarefa, (salva) => ({ ...salva, ultima, comecouEm: undefined }))
    contarQueFalhou(tarefa, PELA_METADE)
    avisar(tarefa, false)
  }
}

function contarQueFalhou(tarefa: Tarefa, porque: string, marcas?: ResultadoDaTarefa['marcas']): void {
  if (!temQuemFaca(tarefa)) return
  const { nome, obrelaId } = tarefa
  const chatDoGestor = chatDaEntrega(tarefa)
  semFalhar(
    () => contarQueNaoFicouPronta(getRuntime(obrelaId), { nome, chatDoGestor }, porque, marcas),
    '[tarefas] não contei que ela falhou:',
  )
}

/** Fora da janela, só o nome que ele deu à tarefa: o porquê pode repetir o que ela leu. */
function avisar({ nome, obrelaId }: Tarefa, ok: boolean, semEntrega = ''): void {
  const onde = `na conversa com ${store.nomeDe(obrelaId)}, no ${TELAS.obreleiro}`
  if (!ok) notify('Uma tarefa agendada não ficou pronta', `"${nome}": o motivo está ${onde}.`)
  else if (semEntrega)
    notify('Confira o resultado de uma tarefa agendada', `"${nome}" está ${onde}. ${semEntrega}`)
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
function anotar({ id, criadaEm }: Tarefa, mudar: (salva: Tarefa) => Tarefa): void {
  semFalhar(
    () => mudarTarefas((tarefa) => tarefa.id === id && tarefa.criadaEm === criadaEm, mudar),
    '[tarefas] não anotei como ela está:',
  )
}
