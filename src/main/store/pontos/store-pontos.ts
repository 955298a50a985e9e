import { chaveDeChat, ehGrupo, expirou } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { StoreDoAtendimento } from '#main/store/atendimento/store-atendimento'
import { semVazios } from '#main/store/estado/conserto'
import { quemCedeVaga } from '#main/store/estado/vagas'
import { fazPergunta, type PontoDoMenu, type SituacaoDoContato, type UltimaFala } from '#shared/atendimento'
import {
  chaveDoPonto,
  clonarPonto,
  contaComResposta,
  peneirarPontos,
  pontoDaVez,
  sanearPonto,
  situacaoDoContato,
  TETO_PONTOS_DO_MENU,
} from './pontos'

/** Em que altura do atendimento cada cliente está, em cada número. */
export class StoreDosPontos extends StoreDoAtendimento {
  /** A conversa que passou do silêncio não é retomada, mesmo que a varredura ainda não a tenha tirado. */
  pontoDoMenu(
    conversa: Conversa,
    agora = Date.now(),
  ): { situacao: SituacaoDoContato; ponto: PontoDoMenu | null } {
    const ponto = this.state.pontosDoMenu[chaveDoPonto(conversa)]
    const situacao = situacaoDoContato(ponto, agora, this.prazoDeSilencioMs())
    return { situacao, ponto: ponto && situacao === 'retomada' ? clonarPonto(ponto) : null }
  }

  concluirOpcao(conversa: Conversa): boolean {
    const ponto = this.state.pontosDoMenu[chaveDoPonto(conversa)]
    if (!ponto?.opcaoId) return false
    delete ponto.opcaoId
    this.save()
    return true
  }

  /** O que ele acabou de ler, também quem nunca passou pelo menu. */
  lembrarFala(conversa: Conversa, ultimaFala: UltimaFala): void {
    const agora = Date.now()
    const contaComAlguem = ultimaFala !== 'resposta' && ultimaFala !== 'pergunta'
    const falaEm = contaComAlguem ? new Date(agora).toISOString() : undefined
    // A resposta a uma pergunta pode vir amanhã, e o texto da opção diz a quê.
    const termina = ultimaFala !== 'pergunta' && { opcaoId: undefined }
    this.mudarPonto(conversa, { ultimaFala, falaEm, ...termina }, agora)
  }

  /** Alguém da empresa lhe escreveu, e é a isso que ele responde. */
  lembrarQueAlguemEscreveu(conversa: Conversa, texto: string): void {
    if (!ehGrupo(conversa.chatId)) this.lembrarFala(conversa, fazPergunta(texto) ? 'equipe' : 'aviso')
  }

  /** Dito junto com o menu, ele ainda escolhe ali, e o resto do que escreve continua a ser para a equipe. */
  lembrarQueSabeDaEquipe(conversa: Conversa): void {
    const { ultimaFala = 'resposta' } = this.state.pontosDoMenu[chaveDoPonto(conversa)] ?? {}
    this.mudarPonto(conversa, { ultimaFala, sabeDaEquipe: true })
  }

  /** Sem resposta, ele não pode esperar que o gestor olhe a lista. */
  contaComAEquipe(conversa: Conversa): boolean {
    return this.pontoDoMenu(conversa).ponto?.sabeDaEquipe === true
  }

  /** Escreveram a ele pelo telefone, e ele responde por outro endereço. */
  levarFala(de: Conversa, para: Conversa): void {
    const antiga = chaveDoPonto(de)
    const { ultimaFala } = this.state.pontosDoMenu[antiga] ?? {}
    if (antiga === chaveDoPonto(para) || (ultimaFala !== 'equipe' && ultimaFala !== 'aviso')) return
    delete this.state.pontosDoMenu[antiga]
    this.lembrarFala(para, ultimaFala)
  }

  /** Quando a conversa voltar, ele ainda responde a ela, até se calar. Não grava, nem guarda quem não está no menu. */
  ficarComUmaPessoa(conversa: Conversa): void {
    const ponto = this.state.pontosDoMenu[chaveDoPonto(conversa)]
    if (!ponto) return
    ponto.ultimaFala = 'aviso'
    delete ponto.opcaoId
    delete ponto.falaEm
  }

  private mudarPonto(conversa: Conversa, mudanca: Partial<PontoDoMenu>, agora = Date.now()): void {
    const chave = chaveDoPonto(conversa)
    if (!chave) return
    const anterior = this.state.pontosDoMenu[chave]
    const ponto = pontoDaVez(anterior, chaveDeChat(conversa.chatId), agora, this.prazoDeSilencioMs())
    this.porPonto(chave, semVazios({ ...ponto, ...mudanca }))
    this.save()
  }

  /** A mais parada pode sair para esta caber; quem chama grava. */
  protected porPonto(chave: string, ponto: PontoDoMenu): void {
    const pontos = this.state.pontosDoMenu
    const cedem = pontos[chave] ? [] : quemCedeVaga(pontos, TETO_PONTOS_DO_MENU, (outro) => outro.ultimaEm)
    for (const antigo of cedem) delete pontos[antigo]
    if (cedem.length > 0) {
      console.warn(
        `[store] teto de ${TETO_PONTOS_DO_MENU} conversas com menu: ${cedem.length} encerrada(s) para abrir vaga`,
      )
      this.pedirRemocao()
    }
    pontos[chave] = ponto
  }

  /** Não grava: a varredura tira muitos e grava uma vez. */
  protected expirarPontos(agora: number): number {
    const silencio = this.prazoDeSilencioMs()
    const { mapa, removidos } = peneirarPontos(this.state.pontosDoMenu, (ponto) =>
      expirou(ponto.ultimaEm, agora, silencio) && !contaComResposta(ponto, agora) ? null : ponto,
    )
    this.state.pontosDoMenu = mapa
    return removidos
  }

  protected sanearPontos(): void {
    const pontos = peneirarPontos(this.state.pontosDoMenu, (bruto, chave) => sanearPonto(chave, bruto))
    const mudou = JSON.stringify(pontos.mapa) !== JSON.stringify(this.state.pontosDoMenu)
    this.state.pontosDoMenu = pontos.mapa
    if (pontos.removidos > 0) {
      console.warn(`[store] ${pontos.removidos} ponto(s) de menu ilegíveis descartados na abertura`)
      this.gravarRemocao()
    } else if (mudou) this.save()
  }
}
