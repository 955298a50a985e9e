import { randomUUID } from 'node:crypto'
import type { FilaDeAtendimento, Lote, MensagemDaFila } from '#main/agents/fila/fila'
import type { Conversas } from '#main/agents/memoria/conversas'
import { Raia } from '#main/base/raia'
import { estaNoHorario } from '#main/base/tempo'
import type { AudioDaTabela } from '#main/gestor/mandou/itens'
import { type DadosDaMensagem, novaMensagem } from '#main/store/conversas/nova-mensagem'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import type { ParaQuem } from '#shared/chat'
import { MINUTOS_PARA_TERMINAR } from '#shared/expediente'
import type { ActionLog, SobreQuem, TipoDeRegistro } from '#shared/mensagens'
import { type Ant, nomeDaObrela } from '#shared/obrelas'
import type { Coleta } from './coleta'
import type { Colonia, EventosDaObrela, ExecucaoEmVoo } from './contratos'
import { INTERRUPCOES, type PorQueInterromper } from './interrupcoes'

export const LIMITE_FILA_DO_GESTOR = 12

export type Fala = Pick<
  DadosDaMensagem,
  | 'semMemoria'
  | 'deFora'
  | 'deContato'
  | 'semContato'
  | 'deConexao'
  | 'leu'
  | 'sobre'
  | 'conteudoDeAudio'
  | 'arquivos'
  | 'naAgenda'
  | 'respondeA'
>

/** A dela, que nasce da primeira vez que alguém precisa. */
export type RuntimeDe = (obrelaId: string) => AntRuntime

/** O que é a mensagem só a entrada que a pôs na fila sabe: `trabalho` recebe as que vieram com ele. */
export interface MensagemNaFila extends MensagemDaFila {
  conteudo: unknown
  trabalho(runtime: AntRuntime, lote: Lote<unknown>): Promise<PorQueParou | undefined>
  /** As que podem fazer este trabalho agora, trabalhando ou não. */
  quemAtende(): AntRuntime[]
}

/** `noHorario` é falso na que só começou porque o gestor a pôs para trabalhar fora dele. */
export type ConversaComecada = { slot: number; em: number; respondeu: boolean; noHorario: boolean }

export const ehDoGestor = ({ slot }: ExecucaoEmVoo): boolean => slot === undefined

/** Uma por Obrela contratada: tudo o que ela tem em andamento enquanto o aplicativo está aberto. */
export class AntRuntime {
  running = false
  readonly conversas: Conversas = new Map()
  tabelaDoGestor: AudioDaTabela[] = []
  /** Um conjunto: ela atende o gestor, uma colega e uma tarefa agendada ao mesmo tempo. */
  readonly ativos = new Set<ExecucaoEmVoo>()
  readonly coletasEmVoo = new Set<Coleta>()
  readonly raiaDoGestor = new Raia(LIMITE_FILA_DO_GESTOR)
  /** Por ela passa tudo o que entra no canal da conversa que ele tem com ela pelo WhatsApp. */
  readonly cadeiaDaConversaDoGestor = new Raia(Number.POSITIVE_INFINITY)
  /** Nasce com a primeira mensagem, nas entradas: são elas que sabem atender e avisar. */
  filaDoWhatsApp?: FilaDeAtendimento<MensagemNaFila>
  /** As conversas do WhatsApp que ela pegou trabalhando, da mais antiga à mais nova. */
  readonly comecadas = new Map<string, ConversaComecada>()
  private fechouPeloHorario = false
  /** Contratada fora do expediente: a apresentação espera o próximo início. */
  apresentacaoPendente = false
  apresentando = false
  /** O WhatsApp foi limpo: o que as execuções deste runtime ainda disserem traria de volta o que saiu. */
  descartado = false

  constructor(
    public ant: Ant,
    readonly events: EventosDaObrela,
    readonly colonia: Colonia,
  ) {}

  start(): void {
    this.fechouPeloHorario = false
    if (this.running) return
    this.running = true
    this.log('andamento', 'ninguem', `${nomeDaObrela(this.ant)} iniciou o expediente.`)
  }

  /** O que já está em andamento termina; só o que começar depois é recusado. */
  stop(): void {
    this.fechouPeloHorario = false
    if (!this.running) return
    this.running = false
    this.log('andamento', 'ninguem', `${nomeDaObrela(this.ant)} encerrou o expediente.`)
  }

  /** O horário dela acabou: ninguém a mandou parar, e o que começou com um cliente ela ainda termina. */
  fechar(): void {
    this.stop()
    this.fechouPeloHorario = true
  }

  isRunning(): boolean {
    return this.running
  }

  /** Quem ela ainda atende depois de fechar é a entrada de cada mensagem que sabe. */
  atendeClientes(): boolean {
    if (this.running) return true
    const haPouco = new Date(Date.now() - MINUTOS_PARA_TERMINAR * 60_000)
    return this.fechouPeloHorario && estaNoHorario(this.ant.schedule, haPouco)
  }

  estaTrabalhandoAgora(): boolean {
    return this.ativos.size > 0 || this.raiaDoGestor.ocupada || this.filaDoWhatsApp?.ocupada === true
  }

  /** O gestor só tem de esperar pelo que ele mesmo pediu. */
  paraQuemTrabalha(): ParaQuem | null {
    if (this.raiaDoGestor.ocupada || [...this.ativos].some(ehDoGestor)) return 'gestor'
    return this.estaTrabalhandoAgora() ? 'outros' : null
  }

  /** O que espera a vez continua esperando. Com `quais`, o resto do que está em andamento também continua. */
  interrupt(porque: PorQueInterromper, quais: (execucao: ExecucaoEmVoo) => boolean = () => true): void {
    const execucoes = [...this.ativos].filter(quais)
    if (execucoes.length === 0) return
    for (const execucao of execucoes) {
      execucao.interrompidaPor = porque
      execucao.interrupt().catch(() => execucao.abortar())
    }
    this.log('andamento', 'ninguem', INTERRUPCOES[porque].noRelatorio)
  }

  atualizarAnt(ant: Ant): void {
    this.ant = ant
  }

  say(text: string, fala: Fala = {}): void {
    const { id } = this.ant
    const from = { kind: 'ant', id, name: nomeDaObrela(this.ant) } as const
    this.events.onMessage(novaMensagem({ channelId: id, from, text, ...fala }))
  }

  log(kind: TipoDeRegistro, sobre: SobreQuem, summary: string, detail?: string): void {
    const registro: ActionLog = {
      id: randomUUID(),
      antId: this.ant.id,
      at: new Date().toISOString(),
      kind,
      sobre,
      summary,
    }
    this.events.onLog(detail ? { ...registro, detail } : registro)
  }
}
