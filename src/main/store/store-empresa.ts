/*
 * Manages the company's own records: profile, extra WhatsApp numbers, conversation summaries and
 * the menu configuration. Outside data is normalised before it enters the shared state, and the
 * comparison between old and new decides whether a profile change needs the removal write. The
 * configuration in force is the common source here: the preview, the silence limit and the choice
 * of who signs the reports all derive from it. A configuration already stored is normalised again
 * at opening, where anything cut is logged.
 */
import { type ConfigAtendimento, type Roteiro, roteiroDoNumero } from '#shared/atendimento'
import type { MemoriaEmpresa } from '#shared/empresa'
import type { Resumo } from '#shared/memoria'
import type { HillMessage } from '#shared/mensagens'
import { type NumeroWhatsApp, SLOT_PADRAO } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import * as atendimento from './atendimento'
import { normalizarEmpresa, saiuAlguem } from './empresa'
import type { Mapa } from './estado'
import * as memoria from './memoria'
import * as numeros from './numeros'
import { montarMenu, nomesDoMenu } from './ofertas'
import { StoreBase } from './store-base'
import { apara } from './texto'

/** O que é da empresa, e não dos contatos dela: perfil, números, memória das Obrelas e o menu configurado. */
export class StoreDaEmpresa extends StoreBase {
  // ── Empresa ──

  getEmpresa(): MemoriaEmpresa | null {
    return this.state.empresa
  }

  setEmpresa(dados: unknown): MemoriaEmpresa {
    // Held before the replacement because the choice of write compares the old profile with the
    // new one.
    const antes = this.state.empresa
    const empresa = normalizarEmpresa(dados, new Date().toISOString())
    this.state.empresa = empresa
    if (saiuAlguem(antes, empresa)) this.gravarRemocao()
    else this.save()
    return empresa
  }

  // ── Números ──

  numerosDeWhatsApp(): NumeroWhatsApp[] {
    return numeros.listarNumeros(this.state.numerosWhatsApp)
  }

  adicionarNumeroWhatsApp(rotulo: unknown): NumeroWhatsApp | null {
    const numero = numeros.novoNumero(this.state.numerosWhatsApp, rotulo, new Date().toISOString())
    // A refused number leaves the list as it was and writes nothing.
    if (!numero) return null
    this.state.numerosWhatsApp.push(numero)
    this.save()
    return numero
  }

  renomearNumeroWhatsApp(slot: number, rotulo: unknown): boolean {
    const numero = this.numeroExtra(slot)
    if (!numero) return false
    // A label that comes out empty keeps the old one, and the call still answers true.
    numero.rotulo = numeros.rotuloDoNumero(rotulo) || numero.rotulo
    this.save()
    return true
  }

  removerNumeroWhatsApp(slot: number): boolean {
    if (!this.numeroExtra(slot)) return false
    // Receives the whole state and not just the list of numbers; the removal write then follows.
    numeros.tirarNumero(this.state, slot)
    this.gravarRemocao()
    return true
  }

  private numeroExtra(slot: number): NumeroWhatsApp | undefined {
    // The default slot never matches, even if the list held it, so it can be neither renamed nor
    // removed through here.
    return this.state.numerosWhatsApp.find((numero) => slot !== SLOT_PADRAO && numero.slot === slot)
  }

  // ── Memória ──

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
    // These are the live maps, so deleting an entry from them changes the state. A new kind of
    // summary has to be added here to be reached by the clean-ups.
    return [this.state.resumos, this.state.resumosDoWhatsApp]
  }

  mensagensParaMemoria(antId: string, dias: number, comWhatsAppDoGestor = false): HillMessage[] {
    // This method and the next differ only in the side they ask for, "dentro" or "antes". With the
    // same arguments they ask about the two sides of one memory window.
    const pedido = { antId, dias, comWhatsAppDoGestor, agora: Date.now(), lado: 'dentro' } as const
    return memoria.selecionarMemoria(this.state.messages, pedido)
  }

  mensagensAnterioresAMemoria(antId: string, dias: number, comWhatsAppDoGestor = false): HillMessage[] {
    const pedido = { antId, dias, comWhatsAppDoGestor, agora: Date.now(), lado: 'antes' } as const
    return memoria.selecionarMemoria(this.state.messages, pedido)
  }

  guardaWhatsAppDoGestor(antId: string): boolean {
    return memoria.guardaWhatsAppDoGestor(this.getAnt(antId))
  }

  setGuardarWhatsAppDoGestor(antId: string, guardar: unknown): Ant | undefined {
    const ant = this.getAnt(antId)
    const guardarWhatsAppDoGestor = guardar === true
    // A record without the field is not equal to false, so a first request to turn it off is
    // stored explicitly. Repeating that request writes nothing.
    if (ant?.guardarWhatsAppDoGestor === guardarWhatsAppDoGestor) return ant
    return this.mudarObrela(antId, { guardarWhatsAppDoGestor })
  }

  // ── Menu configurado ──

  getConfigAtendimento(): ConfigAtendimento {
    // A deep copy, since the configuration in force may be the stored object itself and the caller
    // is free to edit what it receives.
    return structuredClone(this.configEmVigor())
  }

  setConfigAtendimento(dados: unknown): ConfigAtendimento {
    // Starts at zero and is passed along to be filled during normalisation; the log lines are
    // built from it afterwards.
    const corte = { opcoesDescartadas: 0, consultasIncompletas: 0 }
    this.state.atendimento = atendimento.normalizarConfig(dados, new Date().toISOString(), corte)
    for (const linha of atendimento.linhasDoCorte(corte)) console.error(linha)
    this.save()
    return this.getConfigAtendimento()
  }

  /** O menu do primeiro contato, como o cliente vai ler; a configuração dada não é gravada. */
  previaDoMenu(config?: unknown, slot = SLOT_PADRAO): string {
    // A configuration given by the caller passes through the same normalisation as a saved one, so
    // the preview follows the rules of what would be stored.
    const emUso = config ? atendimento.normalizarConfig(config, '') : this.configEmVigor()
    const roteiro = roteiroDoNumero(emUso, slot)
    return montarMenu(roteiro, nomesDoMenu(this.getAnt(roteiro.obrelaId), this.state.empresa), true)
  }

  prazoDeSilencioMs(): number {
    // Minutes become milliseconds: 30 gives 1,800,000.
    return this.configEmVigor().minutosAteEncerrar * 60_000
  }

  atendentePorMenu({ obrelaId }: Pick<Roteiro, 'obrelaId'>): Ant | null {
    // An empty choice matches nobody, and a chosen Obrela who is no longer hired does not count
    // either.
    return this.state.ants.find((ant) => obrelaId !== '' && ant.id === obrelaId && ant.hired) ?? null
  }

  /** Em nome de quem vai ao relatório o que é da configuração; ninguém lê o relatório do sistema. */
  obrelaDoAtendimento(): Ant | null {
    // The first script with a hired attendant wins, in the order of the list. Failing that, it is
    // the first hired Obrela whose instructions are not blank, and null if there is none.
    for (const roteiro of this.configEmVigor().roteiros) {
      const atendente = this.atendentePorMenu(roteiro)
      if (atendente) return atendente
    }
    return this.state.ants.find((ant) => ant.hired && apara(ant.instrucoes)) ?? null
  }

  avisarNoRelatorio(aviso: string): void {
    const obrela = this.obrelaDoAtendimento()
    // With nobody to sign it, the notice is dropped.
    if (obrela) this.relatar(obrela.id, 'erro', aviso)
  }

  /** O registro vivo, já normalizado na porta: refazer isso a cada mensagem custaria milissegundos. */
  protected configEmVigor(): ConfigAtendimento {
    // May return the stored object itself, so code in this class must treat it as read-only;
    // getConfigAtendimento is the copy for outside.
    return this.state.atendimento ?? atendimento.configPadraoDeAtendimento()
  }

  protected sanearConfigAtendimento(): void {
    const guardada = this.state.atendimento
    if (guardada === null) return
    const corte = { opcoesDescartadas: 0, consultasIncompletas: 0 }
    // The stored date goes back in instead of the current time, otherwise the comparison below
    // would find a difference at each opening.
    const config = atendimento.normalizarConfig(guardada, apara(guardada.atualizadoEm), corte)
    this.state.atendimento = config
    if (JSON.stringify(config) !== JSON.stringify(guardada)) {
      console.log('[store] configuração do atendimento normalizada na abertura')
      this.save()
    }
    // Cuts are reported in the name of whoever answers the default number; without such an Obrela
    // they go only to the console.
    const atendente = this.atendentePorMenu(roteiroDoNumero(config, SLOT_PADRAO))
    for (const { linha, aviso } of atendimento.avisosDaAbertura(corte)) {
      console.error(linha)
      if (atendente) this.relatar(atendente.id, 'erro', aviso)
    }
    for (const roteiro of config.roteiros) {
      if (!roteiro.ativo || this.atendentePorMenu(roteiro)) continue
      console.error(
        `[store] atendimento por menu está LIGADO no número ${roteiro.slot} mas a Obrela escolhida não está contratada nesta máquina: o menu não vai responder até o gestor escolher outra.`,
      )
    }
  }
}
