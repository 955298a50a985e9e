import { chaveDeChat, ehGrupo, expirou } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { marcaDeTexto } from '#main/store/atendimento/ofertas'
import { StoreDoAtendimento } from '#main/store/atendimento/store-atendimento'
import { semVazios } from '#main/store/estado/conserto'
import { quemCedeVaga } from '#main/store/estado/vagas'
import type { NaOpcao, OQueLeu, PontoDoMenu, SituacaoDoContato, UltimaFala } from '#shared/atendimento'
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

  /** Chegou a vez dele: a opção está aberta, e o que alguém lhe escreveu enquanto ele esperava fica para trás. */
  abrirOpcao(conversa: Conversa, opcaoId: string, naOpcao: NaOpcao): void {
    const aberta = { opcaoId, naOpcao, ultimaFala: undefined, promessa: undefined }
    this.mudarPonto(conversa, (ponto) => Object.assign(ponto, aberta))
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
  lembrarFala(conversa: Conversa, ultimaFala: UltimaFala, agora?: number): void {
    this.lembrarLeitura(conversa, { ultimaFala }, agora)
  }

  /** Leu que alguém da equipe continua. Uma opção ele ainda escolhe; o resto do que escreve é para ela. */
  lembrarPromessa(conversa: Conversa, frase: string): void {
    this.lembrarLeitura(conversa, { ultimaFala: 'resposta', promessa: marcaDeTexto(frase) })
  }

  /** Sem resposta, ele não pode esperar que o gestor olhe a lista. */
  contaComAEquipe(conversa: Conversa): boolean {
    return this.pontoDoMenu(conversa).ponto?.promessa !== undefined
  }

  /** Escreveram a ele pelo telefone, e ele responde por outro endereço. */
  levarFala(de: Conversa, para: Conversa): void {
    const pontos = this.state.pontosDoMenu
    const [antiga, nova] = [chaveDoPonto(de), chaveDoPonto(para)]
    const { ultimaFala, ultimaEm = '' } = pontos[antiga] ?? {}
    if (antiga === nova || !ultimaFala) return
    delete pontos[antiga]
    if (ultimaEm > (pontos[nova]?.ultimaEm ?? '')) this.lembrarFala(para, ultimaFala, Date.parse(ultimaEm))
  }

  /** O que ela lhe escreve, o aplicativo não vê: pode ter perguntado algo. */
  ficarComUmaPessoa(conversa: Conversa): void {
    this.lembrarFala(conversa, 'equipe')
  }

  protected lembrarLeitura(conversa: Conversa, leu: Partial<OQueLeu>, agora = Date.now()): void {
    const ultimaEm = new Date(agora).toISOString()
    const mudar = (ponto: PontoDoMenu) => {
      Object.assign(ponto, { ultimaFala: undefined, promessa: undefined, ...leu, ultimaEm })
      // A resposta a uma pergunta pode vir amanhã, e o texto da opção diz a quê.
      if (leu.ultimaFala !== 'pergunta') fecharOpcao(ponto)
    }
    this.mudarPonto(conversa, mudar, agora)
  }

  private mudarPonto(conversa: Conversa, mudar: (ponto: PontoDoMenu) => void, agora = Date.now()): void {
    const chave = chaveDoPonto(conversa)
    if (!chave || ehGrupo(conversa.chatId)) return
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
