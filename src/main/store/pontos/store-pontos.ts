import { chaveDeChat, ehGrupo, expirou } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { StoreDoAtendimento } from '#main/store/atendimento/store-atendimento'
import { semVazios } from '#main/store/estado/conserto'
import { quemCedeVaga } from '#main/store/estado/vagas'
import {
  fazPergunta,
  type NaOpcao,
  type PontoDoMenu,
  type SituacaoDoContato,
  type UltimaFala,
} from '#shared/atendimento'
import {
  chaveDoPonto,
  clonarPonto,
  contaComResposta,
  esqueceuAlgo,
  fecharOpcao,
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

  /** Chegou a vez dele: a opção está aberta, tenha alguém lhe escrito ou não enquanto ele esperava. */
  abrirOpcao(conversa: Conversa, opcaoId: string, naOpcao: NaOpcao): void {
    this.mudarPonto(conversa, (ponto) => Object.assign(ponto, { opcaoId, naOpcao }))
  }

  /** A consulta que termina tarde não abre de novo a que já fechou, nem escreve na que veio depois. */
  anotarNaOpcao(conversa: Conversa, opcaoId: string, naOpcao: NaOpcao): boolean {
    const aberta = this.state.pontosDoMenu[chaveDoPonto(conversa)]?.opcaoId === opcaoId
    if (aberta) this.abrirOpcao(conversa, opcaoId, naOpcao)
    return aberta
  }

  concluirOpcao(conversa: Conversa): boolean {
    const ponto = this.state.pontosDoMenu[chaveDoPonto(conversa)]
    if (!ponto?.opcaoId) return false
    this.mudarPonto(conversa, fecharOpcao)
    return true
  }

  /** O que ele acabou de ler, também quem nunca passou pelo menu. */
  lembrarFala(conversa: Conversa, ultimaFala: UltimaFala): void {
    const agora = Date.now()
    const contaComAlguem = ultimaFala !== 'resposta' && ultimaFala !== 'pergunta'
    const falaEm = contaComAlguem ? new Date(agora).toISOString() : undefined
    const mudar = (ponto: PontoDoMenu) => {
      Object.assign(ponto, { ultimaFala, falaEm })
      // A resposta a uma pergunta pode vir amanhã, e o texto da opção diz a quê.
      if (ultimaFala !== 'pergunta') fecharOpcao(ponto)
    }
    this.mudarPonto(conversa, mudar, agora)
  }

  /** Alguém da empresa lhe escreveu, e é a isso que ele responde. */
  lembrarQueAlguemEscreveu(conversa: Conversa, texto: string): void {
    if (!ehGrupo(conversa.chatId)) this.lembrarFala(conversa, fazPergunta(texto) ? 'equipe' : 'aviso')
  }

  /** Dito junto com o menu, ele ainda escolhe ali, e o resto do que escreve continua a ser para a equipe. */
  lembrarQueSabeDaEquipe(conversa: Conversa): void {
    const { ultimaFala = 'resposta' } = this.state.pontosDoMenu[chaveDoPonto(conversa)] ?? {}
    this.mudarPonto(conversa, (ponto) => Object.assign(ponto, { ultimaFala, sabeDaEquipe: true }))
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
    const chave = chaveDoPonto(conversa)
    const anterior = this.state.pontosDoMenu[chave]
    if (!anterior) return
    const ponto = clonarPonto(anterior)
    ponto.ultimaFala = 'aviso'
    fecharOpcao(ponto)
    delete ponto.falaEm
    this.porPonto(chave, ponto)
  }

  private mudarPonto(conversa: Conversa, mudar: (ponto: PontoDoMenu) => void, agora = Date.now()): void {
    const chave = chaveDoPonto(conversa)
    if (!chave) return
    const anterior = this.state.pontosDoMenu[chave]
    const ponto = pontoDaVez(anterior, chaveDeChat(conversa.chatId), agora, this.prazoDeSilencioMs())
    mudar(ponto)
    this.porPonto(chave, semVazios(ponto))
    this.save()
  }

  /** A mais parada sai para esta caber; o que o cliente disse e já não serve, também das cópias. Quem chama grava. */
  protected porPonto(chave: string, ponto: PontoDoMenu): void {
    const pontos = this.state.pontosDoMenu
    const anterior = pontos[chave]
    if (anterior && esqueceuAlgo(anterior, ponto)) this.pedirRemocao()
    const cedem = anterior ? [] : quemCedeVaga(pontos, TETO_PONTOS_DO_MENU, (outro) => outro.ultimaEm)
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
