/*
 * Tracks, for each conversation with a contact, the notes of its flow, whether a person has taken
 * it over, and its point in the menu. These sit in three maps of the shared state, keyed by the
 * normalised chat, with the flows grouped by Obrela first. Reads compare against the clock, so an
 * expired record already counts as ended before the sweep removes it. The sweep and the wipe
 * change the maps and leave the final write to their caller, while the opening routines write when
 * they discarded something.
 */
import type { PontoDoMenu, SituacaoDoContato } from '#shared/atendimento'
import type { EstadoDeContato } from '#shared/contatos'
import type { PasseParaHumano } from '#shared/passes'
import { chaveDeChat, expirou } from './chats'
import * as contatos from './contatos'
import { type Mapa, mapaVazio } from './estado'
import { MenusMontados } from './menus-montados'
import * as passes from './passes'
import { peneirar } from './peneira'
import { clonarPonto, situacaoDoContato } from './pontos'
import { numeroDaConversa } from './quem-escreveu'
import { StoreDoAtendimento } from './store-atendimento'
import { apara } from './texto'

/** O que se guarda de cada conversa com um contato: o fluxo, com quem ela está e onde ela parou no menu. */
export class StoreDosContatos extends StoreDoAtendimento {
  /**
   * Kept outside the state, so it is not saved with it; a wipe of third-party data has to clear it
   * separately.
   */
  protected readonly menusMontados = new MenusMontados()

  // ── Contatos ──

  fichaDoContato(obrelaId: string, chatId: string, agora = Date.now()): contatos.FichaDoContato {
    // Normalised once, so the three lookups below use the same key.
    const chat = chaveDeChat(chatId)
    const passe = this.passeVivo(chat, agora)
    return {
      chatId: chat,
      dono: passe ? 'humano' : 'obrela',
      donoDesde: passe?.desde ?? null,
      devolveEm: passe?.devolveEm ?? null,
      menu: this.pontoDoMenu(chat, agora).ponto,
      estado: this.estadoDoContato(obrelaId, chat, agora),
    }
  }

  estadoDoContato(obrelaId: string, chatId: string, agora = Date.now()): EstadoDeContato | null {
    return contatos.estadoVivo(this.contatosDe(obrelaId)?.[chaveDeChat(chatId)], agora)
  }

  estadosDaObrela(obrelaId: string, agora = Date.now()): EstadoDeContato[] {
    return contatos.estadosVivos(this.contatosDe(obrelaId), agora)
  }

  anotarNoContato(
    obrelaId: string,
    chatId: string,
    anotacao: contatos.AnotacaoNoContato,
  ): contatos.ResultadoDaAnotacao {
    const id = apara(obrelaId)
    const chat = chaveDeChat(chatId)
    const recusa = contatos.recusaDaAnotacao(chat, this.getAnt(id) !== undefined)
    // A refusal returns before anything is touched: no map is created and nothing is saved.
    if (recusa) return { ok: false, recusa, estado: null, recusadas: [], cortadas: [] }

    // For a first contact this map is still loose; it joins the state only further down, once the
    // note has been worked out.
    const daObrela = this.contatosDe(id) ?? mapaVazio<EstadoDeContato>()
    const agora = new Date().toISOString()
    const { estado, recusadas, cortadas, saiuDado, cedemVaga } = contatos.anotar(
      daObrela,
      chat,
      anotacao,
      agora,
    )
    // Records that give up their place leave before the new one enters.
    for (const antigo of cedemVaga) delete daObrela[antigo]
    daObrela[chat] = estado
    this.state.estadosDeContato[id] = daObrela
    if (cedemVaga.length > 0) console.warn(contatos.linhaDaVagaAberta(id, cedemVaga.length))
    // Either a value dropped from this record or another contact pushed out means data left, and
    // that calls for the removal write. A note that only adds takes the ordinary save.
    if (saiuDado || cedemVaga.length > 0) this.gravarRemocao()
    else this.save()
    // The caller gets a clone, so editing the answer does not alter the stored record.
    return { ok: true, recusa: null, estado: contatos.clonarEstado(estado), recusadas, cortadas }
  }

  /** O fluxo acabou ou a pessoa pediu: não espera as 72 horas. */
  esquecerContato(obrelaId: string, chatId: string): boolean {
    const daObrela = this.contatosDe(obrelaId)
    const chat = chaveDeChat(chatId)
    if (!daObrela?.[chat]) return false
    delete daObrela[chat]
    // The last contact takes the Obrela's own entry with it, so no empty map is left under that
    // id.
    if (Object.keys(daObrela).length === 0) delete this.state.estadosDeContato[apara(obrelaId)]
    this.gravarRemocao()
    return true
  }

  /** Não grava: a varredura tira muitos e grava uma vez. */
  expirarContatos(agora = Date.now()): contatos.RemovidosDosContatos {
    const equipe = new Set(this.state.ants.map((ant) => ant.id))
    const estados = contatos.semContatosVencidos(this.state.estadosDeContato, equipe, agora)
    this.state.estadosDeContato = estados.mapa

    // The expired passes are listed first and then removed one by one through removerPasse, so
    // each leaves its line in the log.
    const vencidos = passes.passesVencidos(this.state.passesParaHumano, agora, this.prazoDoPasseMs())
    for (const { chatId } of vencidos) this.removerPasse(chatId, 'prazo')

    const silencio = this.prazoDeSilencioMs()
    // Returning null drops the entry and returning the point keeps it. With a silence of 30
    // minutes, a conversation whose last message is 40 minutes old is dropped.
    const pontos = peneirar(this.state.pontosDoMenu, (ponto) =>
      expirou(ponto.ultimaEm, agora, silencio) ? null : ponto,
    )
    this.state.pontosDoMenu = pontos.mapa
    return { estados: estados.removidos, passes: vencidos.length, atendimentos: pontos.removidos }
  }

  /** Nada disto é do gestor, e por isso nada fica; quem chama grava. */
  esquecerContatosDeTerceiros(): contatos.RemovidosDosContatos {
    // The old maps are held here because the counts in the answer are taken after the state has
    // received empty ones.
    const { estadosDeContato, passesParaHumano, pontosDoMenu } = this.state
    this.state.estadosDeContato = mapaVazio()
    this.state.passesParaHumano = mapaVazio()
    this.state.pontosDoMenu = mapaVazio()
    this.menusMontados.esquecer()
    // The flows are two levels deep, so the keys of each inner map are flattened and counted: two
    // Obrelas with 3 and 1 contacts give 4.
    return {
      estados: Object.values(estadosDeContato).flatMap(Object.keys).length,
      passes: Object.keys(passesParaHumano).length,
      atendimentos: Object.keys(pontosDoMenu).length,
    }
  }

  /** A conversa que passou do silêncio não é retomada, mesmo que a varredura ainda não a tenha tirado. */
  pontoDoMenu(
    chatId: string,
    agora = Date.now(),
  ): { situacao: SituacaoDoContato; ponto: PontoDoMenu | null } {
    const ponto = this.state.pontosDoMenu[chaveDeChat(chatId)]
    const situacao = situacaoDoContato(ponto, agora, this.prazoDeSilencioMs())
    // The point goes out only when the conversation is being resumed, and as a clone. In any other
    // situation the caller sees null, even if a record is still stored.
    return { situacao, ponto: ponto && situacao === 'retomada' ? clonarPonto(ponto) : null }
  }

  private contatosDe(obrelaId: string): Mapa<EstadoDeContato> | undefined {
    return this.state.estadosDeContato[apara(obrelaId)]
  }

  protected sanearContatos(): void {
    const prazo = this.prazoDoPasseMs()
    const estados = contatos.sanearEstados(this.state.estadosDeContato)
    // Entries are read as unknown because stored data may not match the declared type; each one is
    // rebuilt or dropped.
    const reservas = peneirar<unknown, PasseParaHumano>(this.state.passesParaHumano, (bruto, chave) =>
      passes.sanearPasse(chave, bruto, prazo),
    )
    this.state.estadosDeContato = estados.mapa
    this.state.passesParaHumano = reservas.mapa
    const descartados = estados.removidos + reservas.removidos
    if (descartados === 0) return
    console.warn(`[store] ${descartados} registro(s) de contato ilegíveis descartados na abertura`)
    this.gravarRemocao()
  }

  protected expirarNaAbertura(): void {
    const { estados, passes, atendimentos } = this.expirarContatos()
    // The log line and the immediate write are skipped when nothing expired.
    if (estados + passes + atendimentos === 0) return
    console.log(
      `[store] abertura: ${estados} fluxo(s) de contato vencido(s), ${passes} passe(s) para humano devolvido(s) por prazo e ${atendimentos} conversa(s) encerrada(s) por silêncio`,
    )
    this.gravarAgora()
  }

  // ── Passes ──

  /** Perguntado a cada mensagem: um passe vencido acaba aqui, e não na próxima varredura. */
  donoDaConversa(chatId: string, agora = Date.now()): 'humano' | 'obrela' {
    const chat = chaveDeChat(chatId)
    if (this.passeVivo(chat, agora)) return 'humano'
    // An entry that got past the check above has expired. This question therefore changes the
    // state: it removes the pass, logs the return and writes.
    if (this.state.passesParaHumano[chat]) {
      this.removerPasse(chat, 'prazo')
      this.gravarRemocao()
    }
    return 'obrela'
  }

  passarParaHumano(
    chatId: string,
    pedido: passes.PedidoDePasse = {},
    agora = Date.now(),
  ): PasseParaHumano | null {
    const chat = chaveDeChat(chatId)
    if (!chat) return null
    // Must be read before the new pass replaces the old one. It keeps a renewal from logging a
    // second handover.
    const jaReservada = this.passeVivo(chat, agora) !== null
    // O feed só vive meia hora; depois dela, quem ainda sabe o número é o passe anterior.
    const slot = numeroDaConversa(this.state.messages, chat) ?? this.state.passesParaHumano[chat]?.slot
    // The later keys win over the spread request: the Obrela is kept only if she is in the team,
    // and a requested slot only if it is an integer. Slot 0 therefore counts as given, while an
    // absent one falls back to the slot found above.
    const passe = passes.montarPasse(chat, new Date(agora).toISOString(), this.prazoDoPasseMs(), {
      ...pedido,
      obrelaId: this.getAnt(apara(pedido.obrelaId))?.id,
      slot: Number.isInteger(pedido.slot) ? pedido.slot : slot,
    })
    this.state.passesParaHumano[chat] = passe
    if (!jaReservada) {
      const doPiloto = pedido.origem === 'piloto'
      // A handover by the pilot is logged under whoever answers the menu, any other under the
      // Obrela of the pass, and "sistema" stands in when there is none.
      const antId = (doPiloto ? this.obrelaDoAtendimento()?.id : passe.obrelaId) ?? 'sistema'
      const frase = passes.FRASE_DA_ENTREGA[doPiloto ? 'piloto' : passe.por]
      this.relatar(antId, 'passe-para-humano', frase(this.horasDoPasse()), agora)
    }
    this.save()
    // A shallow copy, so reassigning its fields does not touch the stored pass.
    return { ...passe }
  }

  devolverParaObrela(chatId: string, por: string): boolean {
    const chat = chaveDeChat(chatId)
    if (!this.state.passesParaHumano[chat]) return false
    this.removerPasse(chat, por)
    this.gravarRemocao()
    return true
  }

  conversasComHumano(agora = Date.now()): PasseParaHumano[] {
    return passes.passesVivos(this.state.passesParaHumano, agora, this.prazoDoPasseMs())
  }

  prazoDoPasseMs(): number {
    return passes.prazoDoPasse(this.state.atendimento)
  }

  horasDoPasse(): number {
    return passes.horasDoPasse(this.prazoDoPasseMs())
  }

  private passeVivo(chat: string, agora: number): PasseParaHumano | null {
    const passe = this.state.passesParaHumano[chat]
    // Only looks: an expired pass reads as null but stays in the map. passarParaHumano relies on
    // that to recover the slot from an expired pass.
    return passe && !passes.passeVenceu(passe, agora, this.prazoDoPasseMs()) ? passe : null
  }

  /** Não grava: quem chama tira um ou muitos e grava uma vez. */
  private removerPasse(chat: string, por: string): void {
    const passe = this.state.passesParaHumano[chat]
    if (!passe) return
    delete this.state.passesParaHumano[chat]
    // The Obrela may have left the team since the handover, so her id is looked up again and
    // "sistema" takes her place if she is gone.
    const antId = this.getAnt(passe.obrelaId ?? '')?.id ?? 'sistema'
    this.relatar(antId, 'passe-para-humano', passes.fraseDaDevolucao(por, this.horasDoPasse()))
  }
}
