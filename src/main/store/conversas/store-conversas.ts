import { randomUUID } from 'node:crypto'
import { apara } from '#main/base/texto'
import type { Mapa } from '#main/store/estado/estado'
import { StoreDosRegistros } from '#main/store/registros/store-registros'
import type { AnexoDado } from '#shared/anexos'
import type { Decisao } from '#shared/decisoes'
import type { Resumo } from '#shared/memoria'
import type { ActionLog, HillMessage, MarcaDeMensagem, SobreQuem, TipoDeRegistro } from '#shared/mensagens'
import { canalDoNumero } from '#shared/numeros'
import { semCitacoes } from './citacoes'
import type { EmAberto } from './em-aberto'
import { ehFeed } from './ids-de-canal'
import * as memoria from './memoria'
import * as mensagens from './mensagens'

type DoRelato = { detail?: string; agora?: number }

/** O histórico da equipe: as mensagens de cada canal, o relatório, o que disso vira memória. */
export class StoreDasConversas extends StoreDosRegistros {
  private readonly sigilos = new Map<string, string>()
  /** O que uma Obrela ainda faz com uma delas só é registrado quando termina. */
  private readonly apagadas: HillMessage[] = []

  appendMessage(mensagem: HillMessage): HillMessage {
    const guardada = mensagens.comNomeDele(mensagens.comSigilo(mensagem, this.sigilos), this.state)
    this.state.messages.push(guardada)
    this.save()
    return guardada
  }

  /** Só o argumento ausente lista tudo: o id vazio é um canal, e não "todos". */
  listMessages(canal?: string): HillMessage[] {
    const { messages } = this.state
    return canal === undefined ? messages : messages.filter((mensagem) => mensagem.channelId === canal)
  }

  /** O que o gestor anexou na conversa com esta Obrela, do mais antigo ao mais novo; o que ele deu a outra não entra. */
  anexosDadosA(obrelaId: string): AnexoDado[] {
    return this.listMessages(obrelaId)
      .filter(({ from }) => from.kind === 'gestor')
      .flatMap(({ anexos = [], createdAt: em }) => anexos.map((caminho) => ({ caminho, em })))
  }

  deleteMessage(id: string): true {
    const apagada = this.state.messages.find((mensagem) => mensagem.id === id)
    if (!apagada) return true
    this.removerMensagens((mensagem) => mensagem.id === id)
    this.largarResumosCom(apagada)
    const dona = this.state.ants.find((ant) => ant.id === apagada.channelId)
    if (dona?.anexosParaClientes && apagada.anexos)
      dona.anexosParaClientes = dona.anexosParaClientes.filter((anexo) => !apagada.anexos?.includes(anexo))
    this.apagadas.push(apagada)
    this.state.logs = this.state.logs.map((registro) => semCitacoes(registro, [apagada], this.state.messages))
    this.anotarParaOsMeses({ tipo: 'apagar', mensagem: apagada })
    this.gravarRemocao()
    return true
  }

  toggleMessageFlag(id: string, marca: MarcaDeMensagem): HillMessage | undefined {
    const mensagem = this.state.messages.find((candidata) => candidata.id === id)
    if (!mensagem) return undefined
    const marcada = this.trocarMensagem(mensagem, { [marca]: !mensagem[marca] })
    this.save()
    return marcada
  }

  comecarPedido(id: string): void {
    this.trocarPedidos((mensagem) => mensagem.id === id, true)
  }

  terminarPedido(id: string): void {
    // A resposta dela, e o que ele escreveu enquanto a esperava.
    if (this.state.messages.some((mensagem) => mensagem.id === id && mensagem.deConexao))
      this.marcarConversaDeConexao(id)
    this.trocarPedidos((mensagem) => mensagem.id === id && mensagem.emAndamento === true, undefined)
  }

  /** Ao fechar, ele já foi avisado do que ficou no meio. */
  largarPedidos(): void {
    this.trocarPedidos(({ emAndamento }) => emAndamento === true, undefined)
  }

  private trocarPedidos(quais: (mensagem: HillMessage) => boolean, emAndamento: true | undefined): void {
    const trocadas = this.state.messages.filter(quais)
    for (const mensagem of trocadas) this.trocarMensagem(mensagem, { emAndamento })
    if (trocadas.length > 0) this.save()
  }

  /** Neste pedido ela cadastra uma conexão, ou tentou. */
  marcarConversaDeConexao(id: string): void {
    const novas = mensagens.conversaDoPedido(this.state.messages, id).filter(({ deConexao }) => !deConexao)
    if (novas.length === 0) return
    for (const mensagem of novas) {
      this.largarResumosCom(mensagem)
      this.trocarMensagem(mensagem, { deConexao: true })
    }
    this.salvarLogo()
  }

  /** Sem `decisao`, o que esperava por ele sai daqui, e fica a frase que conta isso. */
  trocarDecisao(id: string, decisao: Decisao | undefined, text?: string): HillMessage | undefined {
    const mensagem = this.state.messages.find((candidata) => candidata.id === id)
    if (!mensagem?.decisao) return undefined
    const trocada = this.trocarMensagem(mensagem, { decisao, ...(text && { text }) })
    // O que ela dizia de um cliente não pode ficar na cópia.
    if (decisao) this.save()
    else this.pedirRemocao()
    return trocada
  }

  appendLog(registro: ActionLog): ActionLog {
    const guardado = semCitacoes(registro, this.apagadas, this.state.messages)
    this.state.logs.push(guardado)
    this.save()
    return guardado
  }

  relatar(
    antId: string,
    kind: TipoDeRegistro,
    sobre: SobreQuem,
    summary: string,
    { detail, agora = Date.now() }: DoRelato = {},
  ): void {
    this.appendLog({
      id: randomUUID(),
      antId,
      at: new Date(agora).toISOString(),
      kind,
      sobre,
      summary,
      ...(detail && { detail }),
    })
  }

  naoLidas(): Record<string, number> {
    return mensagens.contarNaoLidas(this.state)
  }

  marcarVisto(canal: string): Record<string, number> {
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
    const doCanal = this.fecharEmAberto(({ slot }) => canalDoNumero(slot) === canal)
    if (ehFeed(canal)) this.state.celularDoGestor.guardadas = []
    const saiuAlgo = removidas + doCanal.length > 0
    if (ehFeed(canal) && (saiuAlgo || this.temRemocaoPedida())) this.gravarRemocao()
    else if (removidas > 0) this.save()
    return removidas
  }

  emAberto(): readonly EmAberto[] {
    return this.state.emAberto
  }

  /** No lugar da que tem o mesmo id. A quem se prometeu uma resposta, uma queda não pode esquecer. */
  deixarEmAberto(mensagem: EmAberto): void {
    this.state.emAberto = [...this.state.emAberto.filter(({ id }) => id !== mensagem.id), mensagem]
    if (mensagem.promessa) this.salvarLogo()
    else this.save()
  }

  /** Responde as que saíram. */
  fecharEmAberto(sai: (mensagem: EmAberto) => boolean): EmAberto[] {
    const saem = this.state.emAberto.filter(sai)
    if (saem.length === 0) return saem
    this.state.emAberto = this.state.emAberto.filter((mensagem) => !saem.includes(mensagem))
    this.save()
    return saem
  }

  armarSigilo(canal: string, rotulo: string): void {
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
    return apara(texto) !== '' && this.mudarNoFeed(id, { text: apara(texto) })
  }

  anexarArquivoNoFeed(id: string, arquivo: string): boolean {
    return this.mudarNoFeed(id, { arquivo })
  }

  /** Responde se ela ainda está lá. */
  mudarNoFeed(id: string, mudanca: Partial<HillMessage>): boolean {
    const mensagem = this.mensagemDoFeed(id)
    if (!mensagem) return false
    this.trocarMensagem(mensagem, mudanca)
    this.save()
    return true
  }

  getResumo(antId: string): Resumo | null {
    return this.state.resumos[antId] ?? null
  }

  setResumo(antId: string, texto: string, ateEm: string): void {
    this.state.resumos[antId] = { texto, ateEm }
    this.save()
  }

  getResumoDoWhatsApp(antId: string): Resumo | null {
    return this.state.resumosDoWhatsApp[antId] ?? null
  }

  setResumoDoWhatsApp(antId: string, texto: string, ateEm: string): void {
    this.state.resumosDoWhatsApp[antId] = { texto, ateEm }
    this.save()
  }

  /** Toda limpeza passa por esta lista: nenhum resumo fica de fora dela. */
  mapasDeResumo(): Mapa<Resumo>[] {
    return [this.state.resumos, this.state.resumosDoWhatsApp]
  }

  mensagensParaMemoria(antId: string, dias: number, paraOGestor = false): HillMessage[] {
    const pedido = { antId, dias, paraOGestor, agora: Date.now(), lado: 'dentro' } as const
    return memoria.selecionarMemoria(this.state.messages, pedido)
  }

  /** Só as que podem repetir outra pessoa, sem ler de novo a memória toda. */
  marcadasNaMemoria(antId: string, dias: number): HillMessage[] {
    const marcadas = this.state.messages.filter(({ deFora }) => deFora)
    const pedido = { antId, dias, paraOGestor: true, agora: Date.now(), lado: 'dentro' } as const
    return memoria.selecionarMemoria(marcadas, pedido)
  }

  mensagensAnterioresAMemoria(antId: string, dias: number, paraOGestor = false): HillMessage[] {
    const pedido = { antId, dias, paraOGestor, agora: Date.now(), lado: 'antes' } as const
    return memoria.selecionarMemoria(this.state.messages, pedido)
  }

  /** O que havia antes das marcas de leitura conta como visto: o histórico todo não pode acender de novo. */
  protected semearLeitura(): void {
    if (this.state.leituraIniciada) return
    mensagens.marcarTudoVisto(this.state)
    this.state.leituraIniciada = true
    this.save()
  }

  protected removerMensagens(sai: (mensagem: HillMessage) => boolean): number {
    const antes = this.state.messages.length
    this.state.messages = this.state.messages.filter((mensagem) => !sai(mensagem))
    return antes - this.state.messages.length
  }

  /** Não grava. */
  protected trocarMensagem(anterior: HillMessage, mudanca: Partial<HillMessage>): HillMessage {
    const { messages } = this.state
    // Com `...` o Node 20 guarda uma descrição dos campos para cada objeto, maior do que ele.
    const nova = Object.assign({}, anterior, mudanca)
    messages[messages.lastIndexOf(anterior)] = nova
    return nova
  }

  /** De um resumo não se tira uma fala: ele sai inteiro, e é refeito das mensagens que ficaram. */
  private largarResumosCom(mensagem: HillMessage): void {
    const resumos = mensagem.via ? this.state.resumosDoWhatsApp : this.state.resumos
    for (const [antId, resumo] of Object.entries(resumos))
      if (memoria.entrouNoResumo(mensagem, antId, resumo)) delete resumos[antId]
  }
}
