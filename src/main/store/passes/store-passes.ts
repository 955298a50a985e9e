import { randomUUID } from 'node:crypto'
import { chaveDeChat, ehGrupo, slotDaChave } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { apara } from '#main/base/texto'
import { horarioDasPessoas } from '#main/store/atendimento/atendimento'
import type { EmAberto } from '#main/store/conversas/em-aberto'
import { ultimaDoFeed } from '#main/store/conversas/quem-escreveu'
import { semVazios } from '#main/store/estado/conserto'
import type { Mapa } from '#main/store/estado/estado'
import { peneirar } from '#main/store/estado/peneira'
import { StoreDoGestor } from '#main/store/gestor/store-gestor'
import { type PasseParaHumano, valeNoNumero } from '#shared/passes'
import * as passes from './passes'

const PARA_ALGUEM_VER_MS = 60 * 60_000

/** `slot`: o número da empresa em que ela escreveu. */
type ComoEscreveu = Partial<Pick<PasseParaHumano, 'nome' | 'escreveuEm' | 'slot'>>

/** As conversas reservadas para uma pessoa. A do gestor nunca está: o passe de antes de ele se cadastrar não vale. */
export class StoreDosPasses extends StoreDoGestor {
  donoDaConversa({ chatId, slot }: Conversa, agora = Date.now()): 'humano' | 'obrela' {
    const passe = this.passeEmVigor(chatId, agora)
    return passe && valeNoNumero(passe, slot) ? 'humano' : 'obrela'
  }

  passarParaHumano(
    chatId: string,
    pedido: passes.PedidoDePasse = {},
    agora = Date.now(),
  ): PasseParaHumano | null {
    const chat = chaveDeChat(chatId)
    if (!chat) return null
    const anterior = this.passeVivo(chat, agora)
    // No fim do expediente também não dá tempo de alguém ver a conversa no mesmo dia.
    const faltaGente = [agora, agora + PARA_ALGUEM_VER_MS].some(
      (em) => !this.avisoDaPassagem(em).humanoNoHorario,
    )
    const completo = passes.montarPasse(chat, new Date(agora).toISOString(), this.prazoEmVigor(), {
      ...pedido,
      // Quem não a assumiu prometeu uma pessoa: o passe não acaba antes de alguém ter tempo de vê-lo, mesmo que depois
      // o gestor a assuma.
      soNoHorario: (pedido.por !== 'gestor' && faltaGente) || anterior?.soNoHorario,
      obrelaId: this.getAnt(apara(pedido.obrelaId))?.id,
      ...this.comoEscreveu(chat, pedido.slot),
    })
    const passe: PasseParaHumano = semVazios(completo)
    this.state.passesParaHumano[chat] = passe
    this.ficarComUmaPessoa(passe)
    if (!anterior || !valeNoNumero(anterior, passe.slot)) {
      const doPiloto = pedido.origem === 'piloto'
      const antId = (doPiloto ? this.obrelaDoAtendimento()?.id : passe.obrelaId) ?? 'sistema'
      const horas = passes.horasDoPasse(passe, this.prazoEmVigor())
      const frase = passes.FRASE_DA_ENTREGA[doPiloto ? 'piloto' : passe.por](horas)
      this.relatar(antId, 'passe-para-humano', 'ninguem', pedido.noRelatorio ?? frase, { agora })
    }
    this.salvarLogo()
    return { ...passe }
  }

  devolverParaObrela(chatId: string, por: string): boolean {
    const chat = chaveDeChat(chatId)
    if (!this.state.passesParaHumano[chat]) return false
    this.removerPasse(chat, por)
    this.gravarRemocao()
    return true
  }

  /** Ele conta com uma resposta que o aplicativo ainda não viu ninguém dar. Responde o id da espera dele. */
  deixarPrometido(
    { chatId, slot }: Conversa,
    promessa: Pick<EmAberto, 'promessa' | 'porque' | 'assunto' | 'obrelaId'> & Partial<EmAberto>,
  ): string | undefined {
    const chat = chaveDeChat(chatId)
    if (!chat || this.ehONumeroDoGestor(chat)) return undefined
    const { nome = '' } = this.comoEscreveu(chat, slot)
    const [id, chegouEm] = [randomUUID(), new Date().toISOString()]
    this.deixarEmAberto({ id, slot, chatId: chat, nome, chegouEm, ...semVazios(promessa) })
    return id
  }

  conversasComHumano(agora = Date.now()): PasseParaHumano[] {
    return passes
      .passesVivos(this.passesAteAgora(agora), agora, this.prazoEmVigor())
      .filter(({ chatId }) => !this.ehONumeroDoGestor(chatId))
  }

  prazoDoPasseMs(): number {
    return passes.prazoDoPasse(this.state.atendimento)
  }

  /** Não grava: a varredura devolve muitos e grava uma vez. */
  protected expirarPasses(agora: number): number {
    const vencidos = passes.passesVencidos(this.passesAteAgora(agora), agora, this.prazoEmVigor())
    for (const { chatId } of vencidos) this.removerPasse(chatId, 'prazo')
    return vencidos.length
  }

  protected sanearPasses(): void {
    const prazo = this.prazoEmVigor()
    const { mapa, removidos } = peneirar<unknown, PasseParaHumano>(
      this.state.passesParaHumano,
      (bruto, chave) => passes.sanearPasse(chave, bruto, prazo),
    )
    this.state.passesParaHumano = mapa
    if (removidos === 0) return
    console.warn(`[store] ${removidos} passe(s) ilegíveis descartados na abertura`)
    this.gravarRemocao()
  }

  /** Em qualquer número. O vencido acaba aqui, e não na próxima varredura. */
  protected passeEmVigor(chatId: string, agora: number): PasseParaHumano | null {
    const chat = chaveDeChat(chatId)
    const passe = this.passeVivo(chat, agora)
    if (!passe && this.state.passesParaHumano[chat]) {
      this.removerPasse(chat, this.ehONumeroDoGestor(chat) ? 'gestor' : 'prazo')
      this.pedirRemocao()
    }
    return passe
  }

  private passeVivo(chat: string, agora: number): PasseParaHumano | null {
    const passe = this.passesAteAgora(agora)[chat]
    if (!passe || passes.passeVenceu(passe, agora, this.prazoEmVigor())) return null
    return this.ehONumeroDoGestor(chat) ? null : passe
  }

  /** Gravado na hora em que se nota: contado de novo a cada leitura, o passe não acabaria. */
  private passesAteAgora(agora: number): Mapa<PasseParaHumano> {
    const mapa = this.state.passesParaHumano
    for (const passe of Object.values(mapa)) {
      const acertado = passes.comecadoAteAgora(passe, agora, this.prazoEmVigor())
      if (acertado === passe) continue
      mapa[passe.chatId] = acertado
      this.salvarLogo()
    }
    return mapa
  }

  private prazoEmVigor(): passes.Prazo {
    return { ms: this.prazoDoPasseMs(), horario: horarioDasPessoas(this.configEmVigor()) }
  }

  /**
   * O feed só vive meia hora; depois dela, quem ainda sabe é a falta de resposta, o passe anterior e, por três dias, o
   * que a empresa lhe disse. Ausente, ninguém sabe.
   */
  ultimaVezDe(ehEla: (chatId: string) => boolean): ComoEscreveu | undefined {
    const { emAberto, passesParaHumano, messages, pontosDoMenu } = this.state
    const aberta = emAberto.findLast(({ chatId }) => ehEla(chatId))
    const [ouviu] = Object.entries(pontosDoMenu)
      .filter(([, { chatId }]) => ehEla(chatId))
      .sort(([, um], [, outro]) => Date.parse(outro.ultimaEm) - Date.parse(um.ultimaEm))
    return (
      ultimaDoFeed(messages, ehEla) ??
      (aberta && { ...aberta, escreveuEm: aberta.escritaEm ?? aberta.chegouEm }) ??
      Object.values(passesParaHumano).find(({ chatId }) => ehEla(chatId)) ??
      (ouviu && { slot: slotDaChave(ouviu[0]) })
    )
  }

  private comoEscreveu(chat: string, slot: number | undefined): ComoEscreveu {
    const ultima = this.ultimaVezDe((chatId) => chaveDeChat(chatId) === chat)
    return {
      nome: ehGrupo(chat) ? undefined : ultima?.nome,
      escreveuEm: ultima?.escreveuEm,
      slot: Number.isInteger(slot) ? slot : ultima?.slot,
    }
  }

  /** Não grava: quem chama tira um ou muitos e grava uma vez. */
  private removerPasse(chat: string, por: string): void {
    const passe = this.state.passesParaHumano[chat]
    if (!passe) return
    delete this.state.passesParaHumano[chat]
    // Também no fim: a vez dela pode ter durado dias.
    this.ficarComUmaPessoa(passe)
    const antId = this.getAnt(passe.obrelaId ?? '')?.id ?? 'sistema'
    const horas = passes.horasDoPasse(passe, this.prazoEmVigor())
    this.relatar(antId, 'passe-para-humano', 'ninguem', passes.fraseDaDevolucao(por, horas))
    const eleDevolveu = por === 'gestor'
    // Quem está fora do piloto, o gestor atende como sempre, até devolver a conversa; de um grupo, ninguém em especial espera.
    if (ehGrupo(chat) || (passe.origem && !eleDevolveu)) return
    // Assumida e devolvida, só espera quem já esperava.
    if (eleDevolveu && passe.por === 'gestor' && !passe.origem) return
    this.deixarPrometido(passe, {
      promessa: 'pessoa',
      porque: passes.NINGUEM_DISSE,
      assunto: passe.origem ? undefined : passe.motivo,
      obrelaId: passe.obrelaId,
      nome: passe.nome ?? '',
      chegouEm: passe.escreveuEm ?? passe.desde,
      voltouEm: new Date().toISOString(),
    })
  }
}
