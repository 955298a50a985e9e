import { randomUUID } from 'node:crypto'
import type { ActionLog, ArquivoEntregue, TipoDeRegistro } from '#shared/mensagens'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import { mensagemDoErro } from '../erros'
import type {
  Colonia,
  DetalhesDaExecucao,
  EventosDaObrela,
  Execucao,
  ExecucaoEmVoo,
  OrigemDaExecucao,
  RespostaDaColega,
  ResultadoDaTarefa,
  TarefaAgendada,
} from './contratos'
import { apresentar, handleManagerMessage, receberDeObrela, rodarTarefaAgendada } from './entradas'
import type { Coleta } from './execucao/coleta'
import { runAteTerminar } from './execucao/continuacao'
import { executar } from './execucao/execucao'
import { avisarQueOAppFechou } from './execucao/relato'
import type { Ferrolho } from './guarda/ferrolho'
import type { AudioDaTabela } from './memoria/audios-do-gestor'
import type { Conversas } from './memoria/conversas'
import { LIMITE_FILA_DO_GESTOR, Raia } from './raia'

export type Fala = {
  /** A fala trouxe dado dos sistemas da empresa: fica na tela e não volta como memória. */
  semMemoria?: boolean
  arquivos?: ArquivoEntregue[]
  conteudoDeAudio?: number[]
}

/** Uma por Obrela contratada: tudo o que ela tem em andamento enquanto o aplicativo está aberto. */
export class AntRuntime {
  running = false
  readonly conversas: Conversas = new Map()
  tabelaDoGestor: AudioDaTabela[] = []
  /** Um conjunto: ela atende o gestor, uma colega e uma tarefa agendada ao mesmo tempo. */
  readonly ativos = new Set<ExecucaoEmVoo>()
  readonly coletasEmVoo = new Set<Coleta>()
  readonly raiaDoGestor = new Raia(LIMITE_FILA_DO_GESTOR)
  /** Contratada fora do expediente: a apresentação espera o próximo início. */
  apresentacaoPendente = false
  apresentando = false

  constructor(
    public ant: Ant,
    readonly events: EventosDaObrela,
    readonly colonia: Colonia,
  ) {}

  start(): void {
    if (this.running) return
    this.running = true
    this.log('tarefa-concluida', `${this.ant.name} iniciou o expediente.`)
    if (!this.apresentacaoPendente) return
    this.apresentar().catch((erro: unknown) => {
      this.log('erro', `Falha ao me apresentar: ${mensagemDoErro(erro)}`)
    })
  }

  /** O que já está em andamento termina; só o que começar depois é recusado. */
  stop(): void {
    if (!this.running) return
    this.running = false
    this.log('tarefa-concluida', `${this.ant.name} encerrou o expediente.`)
  }

  isRunning(): boolean {
    return this.running
  }

  estaTrabalhandoAgora(): boolean {
    return this.ativos.size > 0 || this.raiaDoGestor.ocupada
  }

  /** Para o que está em andamento; o que espera a vez continua esperando. */
  interrupt(): void {
    if (this.ativos.size === 0) return
    for (const execucao of this.ativos) execucao.interrupt().catch(() => execucao.abortar())
    this.log('tarefa-concluida', 'Tarefa interrompida pelo gestor.')
  }

  atualizarAnt(ant: Ant): void {
    this.ant = ant
  }

  say(text: string, { semMemoria = false, arquivos = [], conteudoDeAudio }: Fala = {}): void {
    this.events.onMessage({
      id: randomUUID(),
      channelId: this.ant.id,
      from: { kind: 'ant', id: this.ant.id, name: nomeDaObrela(this.ant) },
      text,
      createdAt: new Date().toISOString(),
      ...(semMemoria && { semMemoria }),
      ...(conteudoDeAudio && { conteudoDeAudio: [...conteudoDeAudio] }),
      ...(arquivos.length > 0 && { arquivos }),
    })
  }

  log(kind: TipoDeRegistro, summary: string, detail?: string): void {
    const registro: ActionLog = {
      id: randomUUID(),
      antId: this.ant.id,
      at: new Date().toISOString(),
      kind,
      summary,
    }
    this.events.onLog(detail ? { ...registro, detail } : registro)
  }

  run(prompt: string, origem: OrigemDaExecucao, detalhes?: DetalhesDaExecucao): Promise<Execucao> {
    return executar(this, prompt, origem, detalhes)
  }

  runAteTerminar(prompt: string, origem: OrigemDaExecucao, detalhes?: DetalhesDaExecucao): Promise<Execucao> {
    return runAteTerminar(this, prompt, origem, detalhes)
  }

  handleManagerMessage(texto: string, anexos: string[] = [], turno?: string): Promise<void> {
    return handleManagerMessage(this, texto, anexos, turno)
  }

  receberDeObrela(
    origemNome: string,
    mensagem: string,
    doGestor = false,
    travaDeQuemChamou?: Ferrolho,
    audiosDeQuemChamou?: number[],
  ): Promise<RespostaDaColega> {
    return receberDeObrela(this, origemNome, mensagem, doGestor, travaDeQuemChamou, audiosDeQuemChamou)
  }

  rodarTarefaAgendada(tarefa: TarefaAgendada): Promise<ResultadoDaTarefa> {
    return rodarTarefaAgendada(this, tarefa)
  }

  apresentar(): Promise<void> {
    return apresentar(this)
  }

  /** `true` quando havia trabalho em andamento e o aviso ficou no canal dela. */
  avisarQueOAppFechou(): boolean {
    return avisarQueOAppFechou(this)
  }
}
