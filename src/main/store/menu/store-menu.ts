import { chaveDeChat, ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { nomesDoMenu, opcoesDoMenu, pedeOMenu } from '#main/store/atendimento/ofertas'
import { StoreDoPiloto } from '#main/store/piloto/store-piloto'
import { chaveDoPonto, clonarPonto } from '#main/store/pontos/pontos'
import { roteiroDoNumero, type VereditoDoMenu } from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import { nomesDaObrela } from '#shared/obrelas'
import { soSeDespede } from './despedida'
import { AVISO_SEM_MENU, type DecisaoDoMenu, decidirNoMenu, motivoDoPasse, passeNoRelatorio } from './menu'
import { MenusMontados } from './menus-montados'

const PRAZO_AVISO_SEM_MENU = 30 * 60_000

/** O menu em andamento com cada cliente. */
export class StoreDoMenu extends StoreDoPiloto {
  protected readonly menusMontados = new MenusMontados()
  private avisadoSemMenuEm = 0

  /** `null` quer dizer que o menu não se aplica e a mensagem segue o caminho dela. */
  avaliarMensagemDoCliente(
    { chatId, slot }: Conversa,
    texto: string,
    agora = Date.now(),
    acabou = true,
  ): VereditoDoMenu | null {
    const config = this.configEmVigor()
    const roteiro = roteiroDoNumero(config, slot)
    const atendente = this.atendentePorMenu(roteiro)
    const chat = chaveDeChat(chatId)
    if (!roteiro.ativo || !atendente || !chat || ehGrupo(chat)) return null
    const conversa = { chatId: chat, slot: roteiro.slot }
    if (this.ehONumeroDoGestor(chat) || this.donoDaConversa(conversa, agora) === 'humano') return null

    const chave = chaveDoPonto(conversa)
    const ponto = this.state.pontosDoMenu[chave]
    const nomes = nomesDoMenu(atendente, this.state.empresa)
    const noMenu = { chatId: chat, ponto, config, roteiro, nomes, agora }
    const decisao = decidirNoMenu(noMenu, {
      texto,
      acabou,
      seDespede: this.soSeDespede(texto, ponto?.ultimaFala === 'resposta'),
    })
    // Antes da transferência, que ainda marca o ponto.
    this.guardarPonto(chave, decisao, agora)
    if (decisao.veredito.acao === 'transferir') {
      this.transferirDoMenu(conversa, decisao, atendente.id, agora)
    }
    return decisao.veredito
  }

  /** Só depois de o envio dar certo: vale a lista que saiu, mesmo que o gestor já tenha salvado outra. */
  registrarMenuEnviado(conversa: Conversa): boolean {
    const chave = chaveDoPonto(conversa)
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
    delete ponto.ultimaFala
    delete ponto.falaEm
    this.save()
    return true
  }

  /** Agradeceu, e não espera por ninguém. `respondido`: a empresa acabou de lhe responder. */
  soSeDespede(texto: string, respondido?: boolean): boolean {
    return soSeDespede(texto, this.state.ants.flatMap(nomesDaObrela), respondido)
  }

  /** Diz se esta mensagem é o recado que foi pedido ao cliente; ele só o deixa uma vez. */
  recolherRecado(conversa: Conversa, mensagem: string, agora = Date.now()): boolean {
    const ponto = this.state.pontosDoMenu[chaveDoPonto(conversa)]
    if (ponto?.ultimaFala !== 'pedido-de-recado' || this.soSeDespede(mensagem)) return false
    const roteiro = roteiroDoNumero(this.configEmVigor(), conversa.slot)
    const comMenu = roteiro.ativo && this.atendentePorMenu(roteiro) !== null
    // Sem o menu, as Obrelas leem quem volta outro dia.
    if (!comMenu && !this.pontoDoMenu(conversa, agora).ponto) return false
    if (comMenu && pedeOMenu(opcoesDoMenu(roteiro), normalizarParaComparar(mensagem))) return false
    this.lembrarFala(conversa, 'resposta')
    return true
  }

  /** A conversa fica reservada aqui mesmo: um veredito de transferência nunca sai sem o passe. */
  private transferirDoMenu(
    { chatId, slot }: Conversa,
    { veredito }: DecisaoDoMenu,
    obrelaId: string,
    agora: number,
  ): void {
    if (veredito.motivo === null && agora - this.avisadoSemMenuEm >= PRAZO_AVISO_SEM_MENU) {
      this.avisadoSemMenuEm = agora
      this.relatar(obrelaId, 'erro', 'ninguem', AVISO_SEM_MENU, { agora })
    }
    const [motivo, noRelatorio] = [motivoDoPasse(veredito.motivo), passeNoRelatorio(veredito)]
    const pedido = { por: 'obrela', obrelaId, motivo, noRelatorio, slot, prometido: true }
    this.passarParaHumano(chatId, pedido, agora)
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
}
