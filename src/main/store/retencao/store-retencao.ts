import { expirou } from '#main/base/chats'
import { apara } from '#main/base/texto'
import type { EmAberto } from '#main/store/conversas/em-aberto'
import { canaisComMensagem, canaisOrfaos, ehFeed } from '#main/store/conversas/ids-de-canal'
import { mapaVazio } from '#main/store/estado/estado'
import { peneirar } from '#main/store/estado/peneira'
import { StoreDoMenu } from '#main/store/menu/store-menu'
import type { ContagemDoEsquecimento } from '#shared/chat'
import type { HillMessage } from '#shared/mensagens'
import { SLOT_PADRAO } from '#shared/numeros'
import type { PasseParaHumano } from '#shared/passes'
import { esquecerRegistrosDerivados } from './derivados'
import * as retencao from './retencao'

/** Como o que é de terceiros sai do estado: por prazo ou de uma vez. */
export class StoreDaRetencao extends StoreDoMenu {
  private readonly varridos: retencao.Varridos = new WeakSet()

  /** Responde só as linhas de feed que saíram: é com elas que a tela reconta. */
  podarFeedWhatsApp(agora = Date.now()): number {
    const removidas = this.removerDoFeed(({ createdAt }) =>
      expirou(createdAt, agora, retencao.RETENCAO_FEED_MS),
    )
    const venceuAlgo = this.aplicarPrazoDoContato(agora)
    if (removidas > 0 || venceuAlgo) this.pedirRemocao()
    if (this.temCopiasSoltas()) this.limparCopiasDoEstado(false)
    return removidas
  }

  /** `fica` diz quem continua à espera de uma resposta. */
  limparFeedWhatsApp(fica: (mensagem: EmAberto) => boolean = () => false): number {
    const removidas = this.removerDoFeed(() => true)
    const emAberto = this.fecharEmAberto((mensagem) => !fica(mensagem))
    this.state.celularDoGestor.guardadas = []
    if (removidas + emAberto.length > 0 || this.temRemocaoPedida()) this.gravarRemocao()
    return removidas
  }

  /** A linha fica com o rótulo: o gestor apagou o que disse, e não que disse algo. */
  apagarTextoDoFeed(ids: string[], rotulo: string): HillMessage[] {
    const texto = apara(rotulo)
    // Uma volta só: um mês de áudios contra anos de conversas seguraria o aplicativo.
    const alvos = new Set(ids)
    const mudadas = this.state.messages
      .filter(({ id, channelId, text }) => alvos.has(id) && ehFeed(channelId) && texto && text !== texto)
      .map((mensagem) => this.trocarMensagem(mensagem, { text: texto }))
    if (mudadas.length > 0) this.gravarRemocao()
    return mudadas
  }

  esquecerConteudoDeTerceiros(motivo: retencao.MotivoDoEsquecimento): ContagemDoEsquecimento {
    // Só então saem também os contatos que ele mesmo citou, e o que estava ilegível e talvez ainda se resgatasse.
    const aPedidoDoGestor = motivo === 'pedido-do-gestor'
    // Outro celular no número principal não herda os clientes dele; os dos outros números continuam a ser da empresa.
    const fica = ({ slot }: { slot: number }) => !aPedidoDoGestor && slot !== SLOT_PADRAO
    const feed = this.limparFeedWhatsApp(fica)
    const canaisOrfaos = this.removerCanaisOrfaos()
    const mensagensDeCanais = retencao.redigirConversas(this.state.messages, this.varridos, aPedidoDoGestor)
    const nomes = retencao.nomesDoCliente(this.state.ants, this.state.empresa)
    const resumos = retencao.limparResumos(this.mapasDeResumo(), nomes)
    const { passes, atendimentos } = this.esquecerContatos(fica)
    const derivados = esquecerRegistrosDerivados(this.state.logs)
    this.state.logs = derivados.logs
    this.anotarParaOsMeses({ tipo: 'esquecer', aPedidoDoGestor })

    const contagem = {
      mensagensDeCanais,
      resumos,
      logs: derivados.tratados,
      canaisOrfaos,
      passesParaHumano: passes,
      atendimentos,
    }
    this.relatar('sistema', 'tarefa-concluida', 'ninguem', retencao.fraseDoEsquecimento(motivo, contagem))
    this.gravarRemocao(aPedidoDoGestor)
    console.log(retencao.linhaDoEsquecimento(motivo, feed, contagem))
    return contagem
  }

  /** Não grava: a varredura tira muitos e grava uma vez. */
  expirarContatos(agora = Date.now()): retencao.Removidos {
    return { passes: this.expirarPasses(agora), atendimentos: this.expirarPontos(agora) }
  }

  protected expirarNaAbertura(): void {
    const { passes, atendimentos } = this.expirarContatos()
    if (passes + atendimentos === 0) return
    console.log(
      `[store] abertura: ${passes} passe(s) para humano devolvido(s) por prazo e ${atendimentos} conversa(s) encerrada(s) por silêncio`,
    )
    this.gravarAgora()
  }

  /** Só ficam as conversas que ainda são de uma pessoa; quem chama grava. */
  private esquecerContatos(fica: (passe: PasseParaHumano) => boolean): retencao.Removidos {
    const passes = peneirar(this.state.passesParaHumano, (passe) => (fica(passe) ? passe : null))
    const atendimentos = Object.keys(this.state.pontosDoMenu).length
    this.state.passesParaHumano = passes.mapa
    this.state.pontosDoMenu = mapaVazio()
    return { passes: passes.removidos, atendimentos }
  }

  /** Não grava: o que vence espera por outras mudanças, e o que o gestor limpa não espera. */
  private removerDoFeed(sai: (mensagem: HillMessage) => boolean): number {
    const removidas = this.removerMensagens((mensagem) => ehFeed(mensagem.channelId) && sai(mensagem))
    if (removidas > 0) {
      const canais = canaisComMensagem(this.state.messages)
      for (const canal of Object.keys(this.state.vistoEm)) {
        if (ehFeed(canal) && !canais.has(canal)) delete this.state.vistoEm[canal]
      }
    }
    return removidas
  }

  /** Não grava. */
  private aplicarPrazoDoContato(agora: number): boolean {
    const redigidas =
      retencao.redigirConversasVencidas(this.state.messages, agora, this.varridos) +
      retencao.redigirResumosVencidos(this.mapasDeResumo(), agora, this.varridos)
    const soltas = retencao.soltarRecadosVencidos(this.state.messages, agora)
    const emAberto = retencao.emAbertoNoPrazo(this.state.emAberto, agora)
    const venceuEmAberto = emAberto.length < this.state.emAberto.length
    this.state.emAberto = emAberto
    const removidos = this.expirarContatos(agora)
    const linhas = retencao.linhasDoPrazo(redigidas, removidos, this.prazoDeSilencioMs() / 60_000)
    for (const linha of linhas) console.log(linha)
    return linhas.length > 0 || soltas > 0 || venceuEmAberto
  }

  private removerCanaisOrfaos(): number {
    const orfaos = new Set(canaisOrfaos(this.state))
    for (const canal of orfaos) delete this.state.vistoEm[canal]
    return this.removerMensagens((mensagem) => orfaos.has(mensagem.channelId))
  }
}
