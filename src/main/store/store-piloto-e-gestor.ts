/*
 * Manages whom the manager has registered: the contacts released in the pilot and the manager's
 * own identity. Reads normalise the stored record again without writing, and changes go through
 * one swap method per record, which compares old and new to learn who left. Both swaps end in the
 * same write, which also takes the departed identities out of the rescue file. For an incoming
 * chat, the gate combines these registrations with the human passes of the parent class to decide
 * whether the conversation is released or held.
 */
import type { QuemEscreveu } from '#shared/contatos'
import type { ContatoDoGestor } from '#shared/gestor'
import { CANAL_WHATSAPP } from '#shared/numeros'
import type { ConfigPiloto, ContatoDoPiloto, MotivoQueLibera } from '#shared/piloto'
import { ehFeed } from './canais'
import { chaveDeChat, ehGrupo } from './chats'
import * as gestor from './gestor'
import * as piloto from './piloto'
import { quemEscreveu } from './quem-escreveu'
import { tirarNumerosDoResgate } from './resgate'
import { StoreDosContatos } from './store-contatos'
import { apara } from './texto'

/** Quem o gestor cadastrou: os liberados no piloto e ele mesmo. */
export class StoreDoPilotoEGestor extends StoreDosContatos {
  /**
   * Until a source is defined the set is empty, so no group counts as kept.
   */
  private gruposGuardados: () => ReadonlySet<string> = () => new Set()
  private gestorSaiuNaAbertura = false

  // ── Piloto ──

  getConfigPiloto(): ConfigPiloto {
    const guardado = this.state.piloto
    if (guardado === null) return piloto.configPadraoDoPiloto()
    // The record's own date is passed back in, so reading does not make it look freshly updated.
    return this.lerPiloto(guardado, guardado.atualizadoEm).config
  }

  setConfigPiloto(dados: unknown): { config: ConfigPiloto; recusados: number } {
    const { config, recusados } = this.lerPiloto(dados, new Date().toISOString())
    if (recusados > 0) console.warn(piloto.linhaDosRecusados(recusados))
    if (this.trocarPiloto(config)) {
      console.log('[piloto] a lista perdeu contato — gravado no disco na hora e cópias limpas')
    }
    console.log(
      `[piloto] ligado em ${config.ligadoEm.length} número(s) do gestor, com ${config.contatos.length} contato(s) liberado(s)`,
    )
    return { config: this.getConfigPiloto(), recusados }
  }

  /** Os endereços achados depois de uma busca demorada; responde quantos contatos os receberam. */
  completarChatsDoPiloto(achados: Pick<ContatoDoPiloto, 'numero' | 'chatId'>[]): number {
    const { config, completados } = piloto.comChatsAchados(this.getConfigPiloto(), achados)
    // When no contact received an address, the list is neither replaced nor written.
    if (completados > 0) this.trocarPiloto(config)
    return completados
  }

  pilotoLigadoEm(slot: number, config = this.getConfigPiloto()): boolean {
    return piloto.ligadoNoNumero(config, slot)
  }

  numeroLiberadoNoPiloto(chatId: string, config = this.getConfigPiloto()): boolean {
    return piloto.estaNaLista(config, chatId)
  }

  porQueOPilotoLibera(chatId: string, slot = 0, config = this.getConfigPiloto()): MotivoQueLibera | null {
    return piloto.porQueLibera(
      config,
      chaveDeChat(chatId),
      slot,
      (chat) => this.ehONumeroDoGestor(chat),
      (chat) => this.ehGrupoGuardado(chat),
    )
  }

  /** Quem já está com uma pessoa não ganha outro passe: renovado a cada mensagem, ele não acabaria. */
  portaoDoPiloto(chatId: string, agora = Date.now(), slot = 0): piloto.RespostaDoPortao {
    // Release is decided first, so a released chat gets its answer without a pass being looked up
    // or created.
    const libera = this.porQueOPilotoLibera(chatId, slot)
    if (libera) return { bloqueado: false, porque: libera, reservouAgora: false, semPasse: false }
    const porque = piloto.porQueSegura(chaveDeChat(chatId))
    // This question also removes an expired pass, so a chat whose time ran out goes on to receive
    // a new one instead of being treated as still reserved.
    if (this.donoDaConversa(chatId, agora) === 'humano') {
      return { bloqueado: true, porque, reservouAgora: false, semPasse: false }
    }
    const pedido = { por: 'gestor', motivo: piloto.MOTIVO_DO_PILOTO, origem: 'piloto', slot }
    // The pass is null only when the chat key comes out empty. The conversation is then still
    // blocked, with reservouAgora false and semPasse true, so the caller can tell that nobody was
    // assigned.
    const reservouAgora = this.passarParaHumano(chatId, pedido, agora) !== null
    return { bloqueado: true, porque, reservouAgora, semPasse: !reservouAgora }
  }

  definirGruposGuardados(fonte: () => ReadonlySet<string>): void {
    this.gruposGuardados = fonte
  }

  ehGrupoGuardado(chat: string): boolean {
    try {
      // The source is consulted only for group chats. If reading it fails, the error is logged and
      // the group counts as not kept.
      return ehGrupo(chat) && this.gruposGuardados().has(chat)
    } catch (erro) {
      console.error('[piloto] não consegui ler os grupos guardados:', erro)
      return false
    }
  }

  numerosDoFeed(teto = 20): QuemEscreveu[] {
    // Accepts any feed channel, while chatsDoFeed further down accepts just the WhatsApp one.
    return quemEscreveu(this.state.messages, teto, ehFeed)
  }

  private lerPiloto(bruto: unknown, atualizadoEm: unknown) {
    // The slots registered now go into the normalisation, so its result depends on the current
    // list of numbers as well as on the data given.
    const numeros = this.numerosDeWhatsApp().map((numero) => numero.slot)
    const agora = new Date().toISOString()
    return piloto.normalizarPiloto(bruto, { atualizadoEm: apara(atualizadoEm), agora, numeros })
  }

  /** Responde se saiu dado de alguém, que então já deixou também o disco e o resgate. */
  private trocarPiloto(config: ConfigPiloto): boolean {
    // The old list must be held before the swap: it is compared twice, once to learn whether
    // someone left and once to learn which identities to clear.
    const antes = this.state.piloto
    this.state.piloto = config
    const saiu = piloto.saiuAlguemDoPiloto(antes, config)
    this.gravarCadastro(saiu, piloto.identidadesQueSairamDoPiloto(antes, config))
    return saiu
  }

  protected sanearPiloto(): void {
    const guardado = this.state.piloto
    if (guardado === null) return
    const { config, recusados, ilegivel } = this.lerPiloto(guardado, guardado.atualizadoEm)
    // The comparison is on the serialised text, so a different order of keys also counts as a
    // change. When the text is equal nothing is rewritten.
    if (JSON.stringify(config) !== JSON.stringify(guardado)) {
      const saiu = this.trocarPiloto(config)
      const nota = saiu ? ' — a lista perdeu contato, gravado no disco na hora e cópias limpas' : ''
      console.log(`[piloto] configuração normalizada na abertura${nota}`)
    }
    // These notices come from the reading itself, so they are given even when the swap above was
    // not needed.
    for (const { linha, aviso } of piloto.avisosDaAbertura(recusados, ilegivel)) {
      console.warn(linha)
      this.avisarNoRelatorio(aviso)
    }
  }

  // ── Gestor ──

  getContatoDoGestor(): ContatoDoGestor {
    const guardado = this.state.gestor
    // Without a stored record an empty one is normalised, so callers receive a contact and not
    // null.
    return gestor.normalizarGestor(guardado ?? {}, apara(guardado?.atualizadoEm)).contato
  }

  setContatoDoGestor(dados: unknown): {
    config: ContatoDoGestor
    numeroRecusado: boolean
    identidadeSaiu: boolean
  } {
    const agora = new Date().toISOString()
    // The current contact goes in with the new data. A refused number is reported but does not
    // stop the rest from being saved.
    const { contato, numeroRecusado } = gestor.contatoDoGestorSalvo(dados, this.getContatoDoGestor(), agora)
    if (numeroRecusado) {
      console.warn('[gestor] o número não foi gravado: sem DDD ou em formato que não dá para comparar')
    }
    const identidadeSaiu = this.trocarGestor(contato)
    if (identidadeSaiu) {
      console.log('[gestor] o número mudou ou saiu — gravado no disco na hora e cópias limpas')
    }
    console.log(
      `[gestor] cadastro ${contato.ativo ? 'LIGADO' : 'desligado'}, ${contato.numero ? 'com' : 'sem'} número`,
    )
    return { config: this.getContatoDoGestor(), numeroRecusado, identidadeSaiu }
  }

  /**
   * The contact can be passed in by a caller that already has it, which avoids normalising the
   * record again for each chat tested.
   */
  ehONumeroDoGestor(chatId: string, config = this.getContatoDoGestor()): boolean {
    return gestor.ehDoGestor(config, chatId)
  }

  formasComparadasDoGestor(config = this.getContatoDoGestor()): string[] {
    return gestor.formasComparadas(config.numero)
  }

  chatsDoFeed(teto = 20): QuemEscreveu[] {
    return quemEscreveu(this.state.messages, teto, (canal) => canal === CANAL_WHATSAPP)
  }

  obrelaChamadaNoTexto(texto: string): gestor.ObrelaChamada | null {
    return gestor.obrelaChamada(texto, this.state.ants)
  }

  quemOGestorChamou(texto: string, agora = Date.now()): gestor.QuemOGestorChamou {
    // The last remembered conversation goes in with the text and the time, so the answer can
    // depend on whom he was already talking to.
    return gestor.quemOGestorChamou(texto, this.state.ants, this.state.conversaDoGestor, agora)
  }

  /** Só depois da entrega: uma mensagem barrada não muda com quem ele está falando. */
  lembrarConversaDoGestor(obrelaId: string): void {
    const id = apara(obrelaId)
    // A blank id keeps the previous conversation instead of erasing it.
    if (!id) return
    this.state.conversaDoGestor = { obrelaId: id, em: new Date().toISOString() }
    this.save()
  }

  identidadeDoGestorSaiuNaAbertura(): boolean {
    return this.gestorSaiuNaAbertura
  }

  private trocarGestor(contato: ContatoDoGestor): boolean {
    // Computed before the assignment below; afterwards the old identities would no longer be in
    // the state to compare.
    const sairam = gestor.identidadesDoGestorQueSairam(this.state.gestor, contato)
    this.state.gestor = contato
    this.gravarCadastro(sairam.length > 0, sairam)
    return sairam.length > 0
  }

  private gravarCadastro(saiuAlguem: boolean, identidades: string[]): void {
    // The caller must have put the new record in the state already, because this writes the state
    // as it stands. The rescue file is handled last, with a list that is empty when nobody left.
    if (saiuAlguem) this.gravarRemocao()
    else this.save()
    tirarNumerosDoResgate(this.resgate, identidades)
  }

  protected sanearGestor(): void {
    const guardado = this.state.gestor
    if (guardado === null) return
    const { contato, numeroRecusado, ilegivel } = gestor.normalizarGestor(
      guardado,
      apara(guardado.atualizadoEm),
    )
    if (JSON.stringify(contato) !== JSON.stringify(guardado)) {
      // Stays false when the record needed no change, and also when it was rewritten without any
      // identity leaving.
      this.gestorSaiuNaAbertura = this.trocarGestor(contato)
      console.log('[gestor] cadastro normalizado na abertura')
    }
    for (const { linha, aviso } of gestor.avisosDaAbertura(numeroRecusado, ilegivel)) {
      console.warn(linha)
      this.avisarNoRelatorio(aviso)
    }
  }
}
