/*
 * Puts the contact rules to work on the store's state: it reads, writes, expires and forgets what
 * was noted per contact, and keeps the day's list of notices. Decisions come from the `contatos`
 * functions, while this class supplies the clock, replaces the maps in `this.state` and asks for
 * the save. On opening, stored records are repaired by one method and expired ones swept by
 * another, each writing only if something left. Passes and menu points are handled alongside the
 * contact records, so removals are counted by kind.
 */
import { chaveDeChat, chaveNoNumero } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { apara } from '#main/base/texto'
import { equipeIncompleta } from '#main/store/equipe/equipe'
import { type Mapa, mapaVazio } from '#main/store/estado/estado'
import { peneirar } from '#main/store/estado/peneira'
import { StoreDoMenu } from '#main/store/menu/store-menu'
import type { EstadoDeContato } from '#shared/contatos'
import type { PasseParaHumano } from '#shared/passes'
import * as contatos from './contatos'

/** O que se guarda de cada contato em cada número, do primeiro dado anotado ao esquecimento. */
export class StoreDosContatos extends StoreDoMenu {
  estadoDoContato(obrelaId: string, { chatId, slot }: Conversa, agora = Date.now()): EstadoDeContato | null {
    // Gives a copy, or null for an unknown Obrela, an unknown contact or an expired record.
    // Reading deletes nothing.
    return contatos.estadoVivo(this.contatosDe(obrelaId)?.[chaveNoNumero(chaveDeChat(chatId), slot)], agora)
  }

  anotarNoContato(
    obrelaId: string,
    { chatId, slot }: Conversa,
    anotacao: contatos.AnotacaoNoContato,
  ): contatos.ResultadoDaAnotacao {
    // Trimmed once here, so the check and the write use the same id.
    const id = apara(obrelaId)
    const chat = chaveDeChat(chatId)
    const recusa = contatos.recusaDaAnotacao(chat, this.getAnt(id) !== undefined)
    // Returns before the state is touched: a refused note renews no deadline and saves nothing.
    if (recusa) return { ok: false, recusa, estado: null, recusadas: [], cortadas: [] }

    // A first note creates the map, which joins the state only when it is assigned below.
    const daObrela = this.contatosDe(id) ?? mapaVazio<EstadoDeContato>()
    const chave = chaveNoNumero(chat, slot)
    const agora = new Date().toISOString()
    const { estado, recusadas, cortadas, saiuDado, cedemVaga } = contatos.anotar(
      daObrela,
      chave,
      anotacao,
      agora,
    )
    // Evicted contacts leave before the new one enters, so the Obrela does not pass her limit.
    for (const antigo of cedemVaga) delete daObrela[antigo]
    daObrela[chave] = estado
    this.state.estadosDeContato[id] = daObrela
    if (cedemVaga.length > 0) console.warn(contatos.linhaDaVagaAberta(id, cedemVaga.length))
    // Asked for only when something left, by erasure or eviction; a note that just adds goes
    // straight to the save.
    if (saiuDado || cedemVaga.length > 0) this.pedirRemocao()
    this.save()
    // The caller gets a copy, because `estado` is now the stored object and changing it would skip
    // the limits.
    return { ok: true, recusa: null, estado: contatos.clonarEstado(estado), recusadas, cortadas }
  }

  /** Os que cada conversa já causou hoje sem o gestor. */
  avisosDeHoje(): readonly string[] {
    const { dia, quais } = this.state.avisosDoDia
    // A list from another day reads as empty, so the count restarts at local midnight without a
    // timer.
    return dia === new Date().toDateString() ? quais : []
  }

  /** Responde o que chamar se não chegou: a vez é de outra pessoa. */
  contarAviso(aviso: string): () => void {
    // Fixed at the time of counting. If the notice was already there, the returned function does
    // nothing, so it cannot undo someone else's count.
    const novo = !this.avisosDeHoje().includes(aviso)
    if (novo) this.anotarAvisos([...this.avisosDeHoje(), aviso])
    return () => {
      // The list is read again when undoing, so notices added in the meantime are kept.
      if (novo) this.anotarAvisos(this.avisosDeHoje().filter((um) => um !== aviso))
    }
  }

  private anotarAvisos(quais: string[]): void {
    // Day and list are replaced together, so the first notice of a new day drops yesterday's.
    this.state.avisosDoDia = { dia: new Date().toDateString(), quais }
    this.salvarLogo()
  }

  /** Não grava: a varredura tira muitos e grava uma vez. */
  expirarContatos(agora = Date.now()): contatos.RemovidosDosContatos {
    const { estadosDeContato, ants } = this.state
    // While the team is incomplete, every Obrela with records counts as a member, so none loses
    // contacts for being absent from the list. The 72 hours still apply.
    const equipe = equipeIncompleta(this.state, agora)
      ? Object.keys(estadosDeContato)
      : ants.map((ant) => ant.id)
    const estados = contatos.semContatosVencidos(estadosDeContato, new Set(equipe), agora)
    this.state.estadosDeContato = estados.mapa
    return {
      estados: estados.removidos,
      passes: this.expirarPasses(agora),
      atendimentos: this.expirarPontos(agora),
    }
  }

  /** Nada disto é do gestor, e por isso só ficam as conversas que ainda são de uma pessoa; quem chama grava. */
  esquecerContatosDeTerceiros(fica: (passe: PasseParaHumano) => boolean): contatos.RemovidosDosContatos {
    // Taken before the maps are replaced, since the totals returned below are counted from the old
    // ones.
    const { estadosDeContato, pontosDoMenu } = this.state
    const passes = peneirar(this.state.passesParaHumano, (passe) => (fica(passe) ? passe : null))
    this.state.estadosDeContato = mapaVazio()
    this.state.passesParaHumano = passes.mapa
    this.state.pontosDoMenu = mapaVazio()
    return {
      estados: Object.values(estadosDeContato).flatMap(Object.keys).length,
      passes: passes.removidos,
      atendimentos: Object.keys(pontosDoMenu).length,
    }
  }

  private contatosDe(obrelaId: string): Mapa<EstadoDeContato> | undefined {
    return this.state.estadosDeContato[apara(obrelaId)]
  }

  protected sanearContatos(): void {
    const estados = contatos.sanearEstados(this.state.estadosDeContato)
    this.state.estadosDeContato = estados.mapa
    const descartados = estados.removidos + this.sanearPasses()
    if (descartados === 0) return
    console.warn(`[store] ${descartados} registro(s) de contato ilegíveis descartados na abertura`)
    this.gravarRemocao()
  }

  protected expirarNaAbertura(): void {
    const { estados, passes, atendimentos } = this.expirarContatos()
    if (estados + passes + atendimentos === 0) return
    console.log(
      `[store] abertura: ${estados} fluxo(s) de contato vencido(s), ${passes} passe(s) para humano devolvido(s) por prazo e ${atendimentos} conversa(s) encerrada(s) por silêncio`,
    )
    this.gravarAgora()
  }
}
