import {
  contarNoCelular,
  contarQueNaoFicouPronta,
  rodarTarefaAgendada,
  SEM_CADASTRO,
} from '#main/agents/entradas/tarefa-agendada'
import type { ResultadoDaTarefa } from '#main/agents/runtime/contratos'
import { mensagemDoErro, semFalhar } from '#main/base/erros'
import { semEsperar } from '#main/base/sem-esperar'
import { primeirosCaracteres } from '#main/base/texto'
import { sincronizarExpediente } from '#main/equipe/expediente'
import { getRuntime } from '#main/equipe/runtimes'
import { servicoResponde } from '#main/integrations/conta-no-servico'
import { redigirIdentificadores } from '#main/store/retencao/redacao'
import { store } from '#main/store/store'
import { notify } from '#main/tela/notificacoes'
import type { DesfechoDaTarefa, Tarefa, TarefaRodada } from '#shared/tarefas'
import { TELAS } from '#shared/telas'
import { comODiaDeVolta, comODiaReservado, jaReservou, perdeuODia } from './horario'
import { listarTarefas, mudarTarefas } from './tarefas'

const TAMANHO_DO_RESUMO = 200
/** Cabe o que o gestor pode fazer, que vem no fim. */
const TAMANHO_DO_MOTIVO = 600

const PELA_METADE =
  'O Talvim fechou, ou o computador desligou, enquanto eu trabalhava nela. Pode ter ficado pela metade: confira o que já saiu antes de pedir de novo.'

const ficouSemInternet = ({ diaSemInternet = '', hora }: Tarefa): string =>
  `Ela era do dia ${diaSemInternet.split('-').slice(1).reverse().join('/')}, às ${hora}. Faltou internet neste computador, e o dia acabou sem eu poder começar.`

/** O que fez a tarefa começar. */
type Comeco = 'na-hora' | 'atrasada' | 'a-pedido'

/** Com `semInternet` ela nem começou, e nada fica anotado. */
type Rodada = TarefaRodada & { semInternet?: boolean }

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
export function liberar(tarefa: Tarefa, { semInternet }: Rodada): void {
  if (semInternet) anotar(tarefa, (salva) => comODiaDeVolta(tarefa, salva))
  rodando.delete(tarefa.id)
}

/** Vazio quando a resposta fica só no aplicativo. */
export const chatDaEntrega = ({ noWhatsApp }: Tarefa): string => (noWhatsApp ? store.chatDoGestor() : '')

/** Nunca rejeita: a falha é um desfecho como os outros. */
export async function executar(tarefa: Tarefa, comeco: Comeco): Promise<Rodada> {
  const comecouEm = new Date().toISOString()
  anotar(tarefa, (salva) => ({ ...salva, comecouEm }))
  const resultado: ResultadoDaTarefa = await pedirAObrela(tarefa, comeco).catch((erro: unknown) => {
    console.error(`[tarefas] "${tarefa.nome}" falhou:`, erro)
    return { ok: false, texto: mensagemDoErro(erro) }
  })
  const { ok, texto, interrompida, nemComecou } = resultado
  const semInternet = nemComecou && !(await servicoResponde())
  const semEntrega = ok && tarefa.noWhatsApp && !chatDaEntrega(tarefa) ? SEM_CADASTRO : resultado.semEntrega
  const ultima: DesfechoDaTarefa = {
    em: new Date().toISOString(),
    ok,
    // Fica fora do estado, onde nem a retenção nem a limpeza do WhatsApp alcançam o telefone de um cliente.
    resumo: primeirosCaracteres(
      redigirIdentificadores(texto).texto,
      ok ? TAMANHO_DO_RESUMO : TAMANHO_DO_MOTIVO,
    ),
    atrasada: comeco === 'atrasada',
    ...(interrompida && { interrompida }),
    ...(semEntrega && { semEntrega }),
  }
  // A avulsa pode terminar no meio da do dia, que continua rodando.
  anotar(tarefa, (salva) => ({
    ...salva,
    ultima: semInternet ? salva.ultima : ultima,
    comecouEm: salva.comecouEm === comecouEm ? undefined : salva.comecouEm,
  }))
  if (semInternet) return { ok, texto, semInternet }

  if (semEntrega) void contarDepois(tarefa, ultima)
  if (!ok && !interrompida) contarQueFalhou(tarefa, ultima, texto, resultado.marcas)
  // A que ele mandou fazer agora responde na tela.
  if (comeco !== 'a-pedido' && !interrompida) avisar(tarefa, ok, semEntrega)
  return { ok, texto, ...(semEntrega && { semEntrega }) }
}

/** Na abertura: as que caíram com o aplicativo não se repetem sozinhas, e ele fica sabendo. */
export function contarAsQueCairam(): void {
  for (const tarefa of listarTarefas())
    if (tarefa.comecouEm) darPorPerdida(tarefa, tarefa.comecouEm, PELA_METADE, { interrompida: true })
}

/** A internet não voltou a tempo, e o dia que acabou não se repõe. */
export function contarAsQuePerderamODia(agora: Date): void {
  for (const tarefa of listarTarefas())
    if (perdeuODia(tarefa, agora)) darPorPerdida(tarefa, agora.toISOString(), ficouSemInternet(tarefa))
}

export const temOQueContar = ({ ultima }: Tarefa): boolean => ultima?.porContar === true

/** Com a internet de volta, e uma vez só: se não era por ela que o aviso não saía, insistir não adianta. */
export function contarOQueFaltou(): void {
  for (const tarefa of listarTarefas()) {
    const { nome, obrelaId, ultima } = tarefa
    if (!ultima?.porContar) continue
    anotar(tarefa, (salva) => ({ ...salva, ultima: { ...ultima, porContar: undefined } }))
    const qual = { nome, chatDoGestor: chatDaEntrega(tarefa) }
    if (temQuemFaca(tarefa)) void contarNoCelular(getRuntime(obrelaId), qual, ultima)
  }
}

function darPorPerdida(tarefa: Tarefa, em: string, resumo: string, como: { interrompida?: true } = {}): void {
  const ultima = { em, ok: false, resumo, atrasada: false, ...como }
  anotar(tarefa, (salva) => ({ ...salva, ultima, comecouEm: undefined, diaSemInternet: undefined }))
  contarQueFalhou(tarefa, ultima)
  avisar(tarefa, false)
}

function contarQueFalhou(
  tarefa: Tarefa,
  ultima: DesfechoDaTarefa,
  porque = ultima.resumo,
  marcas?: ResultadoDaTarefa['marcas'],
): void {
  const contar = async () => {
    const qual = { nome: tarefa.nome, chatDoGestor: chatDaEntrega(tarefa) }
    const soube = await contarQueNaoFicouPronta(getRuntime(tarefa.obrelaId), qual, porque, marcas)
    if (!soube) await contarDepois(tarefa, ultima)
  }
  if (temQuemFaca(tarefa)) semEsperar(contar(), '[tarefas] não contei que ela falhou:')
}

/** O que não chegou ao celular dele por falta de internet espera que ela volte. */
async function contarDepois(tarefa: Tarefa, ultima: DesfechoDaTarefa): Promise<void> {
  if (!chatDaEntrega(tarefa) || (await servicoResponde())) return
  const porContar = { ...ultima, porContar: true as const }
  anotar(tarefa, (salva) => (salva.ultima?.em === ultima.em ? { ...salva, ultima: porContar } : salva))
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
    faltouInternet: tarefa.diaSemInternet !== undefined,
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
