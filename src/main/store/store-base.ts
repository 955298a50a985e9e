/*
 * Keeps one in-memory state, obtained from Gravacao, and offers the reads and changes over the
 * team and its conversations that the subclasses build on. Methods change that shared state first
 * and then choose how it reaches disk: an ordinary save request, a write at once, or the removal
 * write when data leaves. Ids get extra care, since messages and outside files are keyed by them:
 * a catalogue sync moves what lives elsewhere before it adopts the new team. Confidentiality
 * labels sit beside the state and apply to messages as they are appended.
 */
import { randomUUID } from 'node:crypto'
import type { ActionLog, DailyReport, HillMessage, MarcaDeMensagem, TipoDeRegistro } from '#shared/mensagens'
import type { AcessoCliente, Ant, Expediente, StatusDaObrela } from '#shared/obrelas'
import { gravacaoDoClienteTravada } from '../trava'
import { ehFeed } from './canais'
import { sincronizarEquipe } from './catalogo'
import * as equipe from './equipe'
import type { State } from './estado'
import { Gravacao, type OndeFica, type ResultadoDaGravacao } from './gravacao'
import * as mensagens from './mensagens'
import {
  adotarEquipe,
  apagarMarcasSemCanal,
  darIdAQuemNaoTem,
  devolverCanaisOrfaos,
  type MudancaDeId,
} from './mudanca-de-id'
import { apara } from './texto'

export type GanchoDaTrocaDeId = (de: string, para: string) => void

/** O que todo assunto do store usa: o estado, a gravação, a equipe e as conversas. */
export class StoreBase {
  /**
   * The reference stays fixed for the life of the store; methods replace or edit its properties
   * instead.
   */
  readonly state: State
  private readonly gravacao: Gravacao
  /**
   * Lives in memory and not in the state, so armed labels are gone after a restart.
   */
  private readonly sigilos = new Map<string, string>()
  /**
   * Does nothing until aoTrocarId supplies a hook, so an earlier sync changes ids without any
   * outside file being told.
   */
  private levarDeOutrosArquivos: GanchoDaTrocaDeId = () => {}

  constructor(ondeFica: OndeFica) {
    this.gravacao = new Gravacao(ondeFica)
    this.state = this.gravacao.estado
  }

  // ── Gravação ──

  get file(): string {
    return this.gravacao.arquivo
  }

  get resgate(): string {
    return this.gravacao.resgate
  }

  /**
   * Returns no outcome; a caller that needs one uses gravarAgora.
   */
  save(): void {
    this.gravacao.pedir()
  }

  gravarAgora(): ResultadoDaGravacao {
    return this.gravacao.gravar()
  }

  /** Quem avisa o gestor de que algo saiu do disco lê daqui, e não da contagem da remoção. */
  estadoDaGravacao(): ResultadoDaGravacao {
    return this.gravacao.ultima
  }

  limparCopiasDoEstado(refrescarBak: boolean, corrompidoAPedido = false): void {
    this.gravacao.limparCopias(refrescarBak, corrompidoAPedido)
  }

  temCopiasSoltas(): boolean {
    return this.gravacao.temCopiasSoltas()
  }

  /** Para toda remoção de dado de terceiros: nem o arquivo nem a cópia podem guardar o que saiu. */
  gravarRemocao(corrompidoAPedido = false): void {
    this.gravacao.gravarRemocao(corrompidoAPedido)
  }

  travarGravacao(): void {
    this.gravacao.travar()
  }

  gravacaoTravada(): boolean {
    return gravacaoDoClienteTravada()
  }

  // ── Equipe ──

  listAnts(): Ant[] {
    // Hands out the live array, so an edit made by the caller lands in the state without being
    // saved.
    return this.state.ants
  }

  getAnt(id: string): Ant | undefined {
    return this.state.ants.find((ant) => ant.id === id)
  }

  setHired(id: string, hired: boolean): Ant | undefined {
    return this.mudarObrela(id, { hired })
  }

  setStatus(id: string, status: StatusDaObrela): Ant | undefined {
    return this.mudarObrela(id, { status })
  }

  setInstrucoes(id: string, instrucoes: string): Ant | undefined {
    return this.mudarObrela(id, { instrucoes })
  }

  setSchedule(id: string, schedule: Expediente): Ant | undefined {
    return this.mudarObrela(id, { schedule })
  }

  /**
   * The current name goes into the nickname rule along with the request. An unknown id gives an
   * empty name there, and the answer is then null.
   */
  setApelido(id: string, apelido: string): Ant | null {
    const nome = this.getAnt(id)?.name ?? ''
    return this.mudarObrela(id, { apelido: equipe.apelidoDaObrela(apelido, nome) }) ?? null
  }

  setAcesso(id: string, acesso: AcessoCliente): Ant | null {
    return this.mudarObrela(id, { acessoCliente: equipe.acessoSemRepetidas(acesso) }) ?? null
  }

  /**
   * The raw value is normalised before comparing, so a request that comes down to the current
   * number of days returns the record without a write.
   */
  setMemoriaDias(id: string, dias: unknown): Ant | undefined {
    const memoriaDias = equipe.diasDeMemoria(dias)
    const ant = this.getAnt(id)
    return ant?.memoriaDias === memoriaDias ? ant : this.mudarObrela(id, { memoriaDias })
  }

  /** Na hora: um fim durante a apresentação não pode fazê-la se apresentar outra vez. */
  marcarApresentada(id: string): void {
    const ant = this.getAnt(id)
    if (!ant || ant.apresentou) return
    ant.apresentou = true
    this.gravarAgora()
  }

  navegacaoWebLigada(): boolean {
    return this.state.navegacaoWeb
  }

  ligarNavegacaoWeb(ligada: unknown): boolean {
    // Only the boolean true turns it on: 1 or the text "true" turns it off.
    this.state.navegacaoWeb = ligada === true
    this.save()
    return this.state.navegacaoWeb
  }

  /** O gancho leva o que outros arquivos guardam pelo id; vem antes do estado e pode se repetir. */
  aoTrocarId(gancho: GanchoDaTrocaDeId): void {
    this.levarDeOutrosArquivos = gancho
  }

  /**
   * The order matters: missing ids are given first, the new team is computed, the hook moves
   * outside data, and only then does the state adopt the result. If the hook throws halfway, the
   * old team stays, so the next sync can ask for the same exchanges again. That is why the hook
   * must bear repetition.
   */
  sincronizarCatalogo(catalogo: Ant[]): Ant[] {
    const batizadas = darIdAQuemNaoTem(this.state)
    const nova = sincronizarEquipe(this.state.ants, catalogo)
    try {
      for (const { de, para } of nova.trocas) this.levarDeOutrosArquivos(de, para)
    } catch (erro) {
      console.error('[store] equipe não sincronizada: o que é de uma Obrela não foi para o id novo:', erro)
      this.save()
      return this.state.ants
    }
    const mudancas = adotarEquipe(this.state, nova)
    for (const { name, id } of nova.repetidas)
      console.log(`[store] Obrela repetida descartada: ${name} (${id})`)
    // Both lists go together so that a single decision covers how all the id changes are written.
    this.gravarMudancasDeId([...batizadas, ...mudancas])
    return this.state.ants
  }

  dispensar(id: string, existeNoCatalogo: boolean): Ant | null {
    // One that exists in the catalogue stays in the team, unhired and paused; any other is taken
    // out of the state below.
    if (existeNoCatalogo) return this.mudarObrela(id, { hired: false, status: 'pausada' }) ?? null
    const ant = this.getAnt(id)
    if (!ant) return null
    const fichas = equipe.removerDaEquipe(this.state, ant)
    // Null and zero differ here: null takes the ordinary save, while a count, even 0, is logged
    // and takes the removal write.
    if (fichas === null) this.save()
    else {
      console.log(`[store] ${fichas} fluxo(s) de contato saíram junto com a Obrela removida`)
      this.gravarRemocao()
    }
    return ant
  }

  protected mudarObrela(id: string, mudanca: Partial<Ant>): Ant | undefined {
    const ant = this.getAnt(id)
    if (!ant) return undefined
    // The merge is shallow and in place: a new schedule replaces the old one whole, and references
    // already handed out see the change. An unknown id writes nothing.
    Object.assign(ant, mudanca)
    this.save()
    return ant
  }

  protected curarCanaisOrfaos(): void {
    const mudancas = [...darIdAQuemNaoTem(this.state), ...devolverCanaisOrfaos(this.state)]
    const marcas = apagarMarcasSemCanal(this.state)
    // An id change decides the write, which also carries the deleted marks because they are in the
    // same state. With marks alone the write is still immediate; with neither there is none.
    if (mudancas.length > 0) this.gravarMudancasDeId(mudancas)
    else if (marcas > 0) this.gravarAgora()
  }

  private gravarMudancasDeId(mudancas: MudancaDeId[]): void {
    for (const { de, para, mensagens } of mudancas) {
      console.log(`[store] "${de}" agora é "${para}": ${mensagens} mensagem(ns) foram junto`)
    }
    const descartadas = mudancas.filter((mudanca) => mudanca.fichasDescartadas > 0)
    for (const { de, para, fichasDescartadas } of descartadas) {
      console.log(
        `[store] ${fichasDescartadas} fluxo(s) de contato de "${de}" descartado(s): "${para}" já tinha`,
      )
    }
    // One discarded contact flow is enough to send the whole batch through the removal write. With
    // two changes of which one discarded 1 flow, a single removal write covers both. An empty list
    // falls through to the ordinary save.
    if (descartadas.length > 0) this.gravarRemocao()
    else if (mudancas.length > 0) this.gravarAgora()
    else this.save()
  }

  // ── Conversas ──

  appendMessage(mensagem: HillMessage): HillMessage {
    // What enters the state is the result of comSigilo, so callers should go on with the returned
    // message and not with the one they passed.
    const guardada = mensagens.comSigilo(mensagem, this.sigilos)
    this.state.messages.push(guardada)
    this.save()
    return guardada
  }

  /** Só o argumento ausente lista tudo: o id vazio é um canal, e não "todos". */
  listMessages(canal?: string): HillMessage[] {
    const { messages } = this.state
    return canal === undefined ? messages : messages.filter((mensagem) => mensagem.channelId === canal)
  }

  deleteMessage(id: string): true {
    // An unknown id writes nothing and still answers true: what is promised is that the message is
    // not there.
    if (this.removerMensagens((mensagem) => mensagem.id === id) > 0) this.gravarRemocao()
    return true
  }

  toggleMessageFlag(id: string, marca: MarcaDeMensagem): HillMessage | undefined {
    const mensagem = this.state.messages.find((candidata) => candidata.id === id)
    if (!mensagem) return undefined
    // A mark that was not set yet counts as false, so the first call turns it on.
    mensagem[marca] = !mensagem[marca]
    this.save()
    return mensagem
  }

  appendLog(registro: ActionLog): ActionLog {
    this.state.logs.push(registro)
    this.save()
    return registro
  }

  relatar(antId: string, kind: TipoDeRegistro, summary: string, agora = Date.now()): void {
    this.appendLog({ id: randomUUID(), antId, at: new Date(agora).toISOString(), kind, summary })
  }

  naoLidas(): Record<string, number> {
    return mensagens.contarNaoLidas(this.state)
  }

  marcarVisto(canal: string): Record<string, number> {
    // The last message is taken by position in the array, not by comparing dates. Seeing the same
    // message twice does not write again, and an empty channel leaves the marks alone.
    const ultima = this.state.messages.findLast((mensagem) => mensagem.channelId === canal)
    if (ultima && this.state.vistoEm[canal] !== ultima.createdAt) {
      this.state.vistoEm[canal] = ultima.createdAt
      this.save()
    }
    return this.naoLidas()
  }

  limparCanal(canal: string): number {
    const removidas = this.removerMensagens((mensagem) => mensagem.channelId === canal)
    delete this.state.vistoEm[canal]
    // Messages leaving a feed take the removal write; those of other channels take the ordinary
    // save.
    if (removidas > 0 && ehFeed(canal)) this.gravarRemocao()
    else if (removidas > 0) this.save()
    return removidas
  }

  armarSigilo(canal: string, rotulo: string): void {
    // Channel keys are trimmed here and in the two methods below, so the lookups agree. A blank
    // channel is ignored, and arming again replaces the label.
    if (apara(canal)) this.sigilos.set(apara(canal), apara(rotulo))
  }

  desarmarSigilo(canal: string): boolean {
    return this.sigilos.delete(apara(canal))
  }

  sigiloDoCanal(canal: string): string | null {
    return this.sigilos.get(apara(canal)) ?? null
  }

  mensagemDoFeed(id: string): HillMessage | undefined {
    return mensagens.mensagemDoFeed(this.state.messages, id)
  }

  substituirTextoDoFeed(id: string, texto: string): boolean {
    // Blank text stops before the lookup, so the message keeps what it had.
    return apara(texto) !== '' && this.mudarNoFeed(id, { text: apara(texto) })
  }

  anexarArquivoNoFeed(id: string, arquivo: string): boolean {
    return this.mudarNoFeed(id, { arquivo })
  }

  buildDailyReport(id: string, data: string): DailyReport {
    return mensagens.montarRelatorio(this.state.logs, id, data)
  }

  /**
   * Writes nothing: each caller picks its write from the count. With 5 messages of which 2 match,
   * the array is replaced by one of 3 and the answer is 2. An array handed out earlier by
   * listMessages keeps the removed ones.
   */
  protected removerMensagens(sai: (mensagem: HillMessage) => boolean): number {
    const antes = this.state.messages.length
    this.state.messages = this.state.messages.filter((mensagem) => !sai(mensagem))
    return antes - this.state.messages.length
  }

  private mudarNoFeed(id: string, mudanca: Partial<HillMessage>): boolean {
    const mensagem = this.mensagemDoFeed(id)
    if (!mensagem) return false
    Object.assign(mensagem, mudanca)
    this.save()
    return true
  }
}
