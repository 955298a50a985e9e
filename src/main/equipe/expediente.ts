import { comecarATrabalhar } from '#main/agents/entradas/apresentacao'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { estaNoHorario, horaDe } from '#main/base/tempo'
import { type Store, store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { diaLocal, maisDias } from '#shared/dias'
import { type Ant, type Expediente, nomeComEspecialidade } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { apresentarSeEstreando, excecaoManual, getRuntime } from './runtimes'

const INTERVALO_DO_EXPEDIENTE = 60_000

type Ganchos = { aoSincronizar(ant: Ant, deveriaTrabalhar: boolean): void }

/** Compara, de minuto em minuto, o relógio do computador com o horário de cada contratada. */
export class Scheduler {
  constructor(
    private readonly equipe: Pick<Store, 'listAnts'>,
    private readonly ganchos: Ganchos,
  ) {}

  run(): void {
    this.sincronizar()
    setInterval(() => this.sincronizar(), INTERVALO_DO_EXPEDIENTE).unref()
  }

  sincronizar(): void {
    const agora = new Date()
    for (const ant of this.equipe.listAnts()) {
      if (!ant.hired) continue
      try {
        this.ganchos.aoSincronizar(ant, estaNoHorario(ant.schedule, agora))
      } catch (erro) {
        console.error(`[expediente] não consegui conferir o horário de ${ant.id}:`, erro)
      }
    }
  }
}

let scheduler: Scheduler | undefined

export function iniciarExpediente(): void {
  scheduler = new Scheduler(store, { aoSincronizar })
  scheduler.run()
}

/** Para quem acabou de mudar algo de que o expediente depende; antes da abertura não faz nada. */
export function sincronizarExpediente(): void {
  scheduler?.sincronizar()
}

export function aoSincronizar(ant: Ant, deveriaTrabalhar: boolean): void {
  const runtime = getRuntime(ant.id)
  if (ant.status === 'pausada') runtime.stop()
  else if (deveriaTrabalhar) comecarExpediente(ant, runtime)
  else if (!excecaoManual.has(ant.id)) encerrarExpediente(ant, runtime)
}

function comecarExpediente(ant: Ant, runtime: AntRuntime): void {
  // Daqui em diante ela segue o horário, mesmo que o gestor a tenha posto para trabalhar antes.
  excecaoManual.delete(ant.id)
  if (!runtime.isRunning()) {
    const jaTrabalhava = ant.status === 'trabalhando'
    comecarATrabalhar(runtime)
    store.setStatus(ant.id, 'trabalhando')
    avisarTela('talvim:antsChanged')
    if (!jaTrabalhava)
      notify('Expediente iniciado', `${nomeComEspecialidade(ant)} começou a trabalhar.`, { passageira: true })
  }
  apresentarSeEstreando(ant)
}

function encerrarExpediente(ant: Ant, runtime: AntRuntime): void {
  const trabalhava = runtime.isRunning()
  if (!trabalhava && ant.status !== 'trabalhando') return
  runtime.fechar()
  store.setStatus(ant.id, 'fora-do-expediente')
  avisarTela('talvim:antsChanged')
  if (!trabalhava) return

  const relatorio = store.buildDailyReport(ant.id, diaDoTurno(ant.schedule, new Date()))
  avisarTela('talvim:dailyReport', relatorio)
  const falhou = relatorio.falhas.length > 0 ? ` Algo não deu certo: veja em ${TELAS.relatorios}.` : ''
  notify('Relatório do dia pronto 📋', `${nomeComEspecialidade(ant)}: ${relatorio.headline}${falhou}`)
}

/** O turno que passa da meia-noite é do dia em que começou: o do fim ainda não tem quase nada. */
function diaDoTurno({ start, end }: Expediente, fim: Date): string {
  const comecouOntem = start > end && horaDe(fim) < start
  return diaLocal(maisDias(fim, -Number(comecouOntem)))
}
