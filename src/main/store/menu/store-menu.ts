import { chaveDeChat, ehGrupo, expirou } from '#main/base/chats'
import { nomesDoMenu, opcoesDoMenu, soEscolheu } from '#main/store/atendimento/ofertas'
import { quemCedeVaga } from '#main/store/estado/vagas'
import type { PedidoDePasse } from '#main/store/passes/passes'
import { StoreDoPiloto } from '#main/store/piloto/store-piloto'
import {
  type PontoDoMenu,
  roteiroDoNumero,
  type SituacaoDoContato,
  type UltimaFala,
  type VereditoDoMenu,
} from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import { SLOT_PADRAO } from '#shared/numeros'
import type { PasseParaHumano } from '#shared/passes'
import { AVISO_SEM_MENU, type DecisaoDoMenu, decidirNoMenu, motivoDoPasse } from './menu'
import { MenusMontados } from './menus-montados'
import {
  chaveDoPonto,
  clonarPonto,
  peneirarPontos,
  pontoNovo,
  sanearPonto,
  situacaoDoContato,
  TETO_PONTOS_DO_MENU,
} from './pontos'

const PRAZO_AVISO_SEM_MENU = 30 * 60_000

/** O menu em andamento com cada cliente. */
export class StoreDoMenu extends StoreDoPiloto {
  protected readonly menusMontados = new MenusMontados()
  private avisadoSemMenuEm = 0

  /** `null` quer dizer que o menu não se aplica e a mensagem segue o caminho dela. */
  avaliarMensagemDoCliente(
    chatId: string,
    mensagem: unknown,
    agora = Date.now(),
    slot = SLOT_PADRAO,
  ): VereditoDoMenu | null {
    const config = this.configEmVigor()
    const roteiro = roteiroDoNumero(config, slot)
    const atendente = this.atendentePorMenu(roteiro)
    const chat = chaveDeChat(chatId)
    if (!roteiro.ativo || !atendente || !chat || ehGrupo(chat)) return null
    if (this.ehONumeroDoGestor(chat) || this.donoDaConversa(chat, agora, roteiro.slot) === 'humano')
      return null

    const chave = chaveDoPonto(chat, roteiro.slot)
    const ponto = this.state.pontosDoMenu[chave]
    const nomes = nomesDoMenu(atendente, this.state.empresa)
    const decisao = decidirNoMenu({ chatId: chat, ponto, config, roteiro, nomes, agora }, mensagem)
    // Antes da transferência, que ainda marca o ponto.
    this.guardarPonto(chave, decisao, agora)
    if (decisao.veredito.acao === 'transferir') {
      this.transferirDoMenu(decisao, atendente.id, roteiro.slot, agora)
    }
    return decisao.veredito
  }

  /** Quando a conversa voltar, ele ainda estará falando com a pessoa: não escolher não é errar. */
  override passarParaHumano(chatId: string, pedido?: PedidoDePasse, agora?: number): PasseParaHumano | null {
    const passe = super.passarParaHumano(chatId, pedido, agora)
    const ponto = passe && this.state.pontosDoMenu[chaveDoPonto(passe.chatId, passe.slot)]
    if (ponto) {
      ponto.ultimaFala = 'resposta'
      this.save()
    }
    return passe
  }

  /** Só depois de o envio dar certo: vale a lista que saiu, mesmo que o gestor já tenha salvado outra. */
  registrarMenuEnviado(chatId: string, slot = SLOT_PADRAO): boolean {
    const chave = chaveDoPonto(chatId, slot)
    const ponto = this.state.pontosDoMenu[chave]
    if (!ponto) return false
    const marca = this.menusMontados.retirar(chave, ponto.ultimaEm)
    if (marca === null) {
      console.warn(
        '[atendimento] envio de menu confirmado sem a marca do menu montado — não marquei nada (a pessoa recebe o menu de novo na próxima mensagem)',
      )
      return false
    }
    ponto.menuVisto = marca
    delete ponto.opcaoId
    this.save()
    return true
  }

  concluirOpcao(chatId: string, slot = SLOT_PADRAO): boolean {
    const ponto = this.state.pontosDoMenu[chaveDoPonto(chatId, slot)]
    if (!ponto?.opcaoId) return false
    delete ponto.opcaoId
    this.save()
    return true
  }

  /** Também de quem não passou pelo menu: a fila cheia pede um recado. */
  lembrarFala(chatId: string, ultimaFala: UltimaFala, slot = SLOT_PADRAO, agora = Date.now()): void {
    const chave = chaveDoPonto(chatId, slot)
    if (!chave) return
    const ponto = this.pontoDoMenu(chatId, agora, slot).ponto ?? pontoNovo(chaveDeChat(chatId), agora)
    this.porPonto(chave, { ...ponto, ultimaFala })
    this.save()
  }

  /** Diz se esta mensagem é o recado que foi pedido ao cliente; ele só o deixa uma vez. */
  recolherRecado(chatId: string, mensagem: string, slot = SLOT_PADRAO, agora = Date.now()): boolean {
    const { ponto } = this.pontoDoMenu(chatId, agora, slot)
    if (ponto?.ultimaFala !== 'pedido-de-recado') return false
    const roteiro = roteiroDoNumero(this.configEmVigor(), slot)
    const temMenu = roteiro.ativo && this.atendentePorMenu(roteiro) !== null
    if (temMenu && soEscolheu(opcoesDoMenu(roteiro), normalizarParaComparar(mensagem))) return false
    delete ponto.ultimaFala
    this.porPonto(chaveDoPonto(chatId, slot), ponto)
    this.save()
    return true
  }

  /** A conversa que passou do silêncio não é retomada, mesmo que a varredura ainda não a tenha tirado. */
  pontoDoMenu(
    chatId: string,
    agora = Date.now(),
    slot = SLOT_PADRAO,
  ): { situacao: SituacaoDoContato; ponto: PontoDoMenu | null } {
    const ponto = this.state.pontosDoMenu[chaveDoPonto(chatId, slot)]
    const situacao = situacaoDoContato(ponto, agora, this.prazoDeSilencioMs())
    return { situacao, ponto: ponto && situacao === 'retomada' ? clonarPonto(ponto) : null }
  }

  /** Não grava: a varredura tira muitos e grava uma vez. */
  protected expirarPontos(agora: number): number {
    const silencio = this.prazoDeSilencioMs()
    const { mapa, removidos } = peneirarPontos(this.state.pontosDoMenu, (ponto) =>
      expirou(ponto.ultimaEm, agora, silencio) ? null : ponto,
    )
    this.state.pontosDoMenu = mapa
    return removidos
  }

  /** A conversa fica reservada aqui mesmo: um veredito de transferência nunca sai sem o passe. */
  private transferirDoMenu(
    { veredito, avisoForaDoHorario }: DecisaoDoMenu,
    obrelaId: string,
    slot: number,
    agora: number,
  ): void {
    if (veredito.motivo === null && agora - this.avisadoSemMenuEm >= PRAZO_AVISO_SEM_MENU) {
      this.avisadoSemMenuEm = agora
      this.relatar(obrelaId, 'erro', AVISO_SEM_MENU, { agora })
    }
    const motivo = motivoDoPasse(veredito.motivo)
    this.passarParaHumano(
      veredito.ponto.chatId,
      { por: 'obrela', obrelaId, motivo, slot, prometido: true },
      agora,
    )
    if (avisoForaDoHorario) this.relatar(obrelaId, 'passe-para-humano', avisoForaDoHorario, { agora })
  }

  private guardarPonto(
    chave: string,
    { veredito, menuMontado, apagouPerguntas }: DecisaoDoMenu,
    agora: number,
  ): void {
    this.porPonto(chave, clonarPonto(veredito.ponto))
    if (menuMontado) this.menusMontados.lembrar(chave, menuMontado, veredito.ponto.ultimaEm, agora)
    if (apagouPerguntas) this.pedirRemocao()
    this.save()
  }

  /** A mais parada pode sair para esta caber; quem chama grava. */
  private porPonto(chave: string, ponto: PontoDoMenu): void {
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

  protected sanearAtendimento(): void {
    this.sanearConfigAtendimento()
    const pontos = peneirarPontos(this.state.pontosDoMenu, (bruto, chave) => sanearPonto(chave, bruto))
    const mudou = JSON.stringify(pontos.mapa) !== JSON.stringify(this.state.pontosDoMenu)
    this.state.pontosDoMenu = pontos.mapa
    if (pontos.removidos > 0) {
      console.warn(`[store] ${pontos.removidos} ponto(s) de menu ilegíveis descartados na abertura`)
      this.gravarRemocao()
    } else if (mudou) this.save()
  }
}
