import { chaveDeChat, ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { apara } from '#main/base/texto'
import { ehFeed } from '#main/store/conversas/ids-de-canal'
import { quemEscreveu } from '#main/store/conversas/quem-escreveu'
import { StoreDosPasses } from '#main/store/passes/store-passes'
import type { QuemEscreveu } from '#shared/contatos'
import type { ConfigPiloto, ContatoDoPiloto, MotivoQueLibera } from '#shared/piloto'
import * as piloto from './piloto'

/** Quem chega às Obrelas enquanto um número está em teste. */
export class StoreDoPiloto extends StoreDosPasses {
  private gruposGuardados: () => ReadonlySet<string> = () => new Set()

  getConfigPiloto(): ConfigPiloto {
    const guardado = this.state.piloto
    if (guardado === null) return piloto.configPadraoDoPiloto()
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
    if (completados > 0) this.trocarPiloto(config)
    return completados
  }

  pilotoLigadoEm(slot: number, config = this.getConfigPiloto()): boolean {
    return piloto.ligadoNoNumero(config, slot)
  }

  numeroLiberadoNoPiloto(chatId: string, config = this.getConfigPiloto()): boolean {
    return piloto.estaNaLista(config, chatId)
  }

  porQueOPilotoLibera({ chatId, slot }: Conversa, config = this.getConfigPiloto()): MotivoQueLibera | null {
    return piloto.porQueLibera(
      config,
      chaveDeChat(chatId),
      slot,
      (chat) => this.ehONumeroDoGestor(chat),
      (chat) => this.ehGrupoGuardado(chat),
    )
  }

  /** Quem já está com uma pessoa não ganha outro passe: renovado a cada mensagem, ele não acabaria. */
  portaoDoPiloto(conversa: Conversa, agora = Date.now()): piloto.RespostaDoPortao {
    const { chatId, slot } = conversa
    const libera = this.porQueOPilotoLibera(conversa)
    if (libera) return { bloqueado: false, porque: libera, reservouAgora: false, semPasse: false }
    const porque = piloto.porQueSegura(chaveDeChat(chatId))
    if (this.passeEmVigor(chatId, agora)) {
      return { bloqueado: true, porque, reservouAgora: false, semPasse: false }
    }
    const pedido = { por: 'gestor', motivo: piloto.MOTIVO_DO_PILOTO, origem: 'piloto', slot }
    const reservouAgora = this.passarParaHumano(chatId, pedido, agora) !== null
    return { bloqueado: true, porque, reservouAgora, semPasse: !reservouAgora }
  }

  definirGruposGuardados(fonte: () => ReadonlySet<string>): void {
    this.gruposGuardados = fonte
  }

  ehGrupoGuardado(chat: string): boolean {
    try {
      return ehGrupo(chat) && this.gruposGuardados().has(chat)
    } catch (erro) {
      console.error('[piloto] não consegui ler os grupos guardados:', erro)
      return false
    }
  }

  numerosDoFeed(teto = 20): QuemEscreveu[] {
    return quemEscreveu(this.state.messages, teto, ehFeed)
  }

  private lerPiloto(bruto: unknown, atualizadoEm: unknown) {
    const numeros = this.numerosDeWhatsApp().map((numero) => numero.slot)
    const agora = new Date().toISOString()
    return piloto.normalizarPiloto(bruto, { atualizadoEm: apara(atualizadoEm), agora, numeros })
  }

  /** Responde se saiu dado de alguém, que então já deixou também o disco e o resgate. */
  private trocarPiloto(config: ConfigPiloto): boolean {
    const antes = this.state.piloto
    this.state.piloto = config
    const saiu = piloto.saiuAlguemDoPiloto(antes, config)
    this.gravarCadastro(saiu, piloto.numerosQueSairamDoPiloto(antes, config))
    return saiu
  }

  protected sanearPiloto(): void {
    const guardado = this.state.piloto
    if (guardado === null) return
    const { config, recusados, ilegivel } = this.lerPiloto(guardado, guardado.atualizadoEm)
    if (JSON.stringify(config) !== JSON.stringify(guardado)) {
      const saiu = this.trocarPiloto(config)
      const nota = saiu ? ' — a lista perdeu contato, gravado no disco na hora e cópias limpas' : ''
      console.log(`[piloto] configuração normalizada na abertura${nota}`)
    }
    this.avisarDaAbertura(piloto.avisosDaAbertura(recusados, ilegivel))
  }
}
