import { chaveDeChat, ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { casarOpcao, nomesDoMenu, opcoesDoMenu, pedeOMenu } from '#main/store/atendimento/ofertas'
import { StoreDoPiloto } from '#main/store/piloto/store-piloto'
import { chaveDoPonto, clonarPonto } from '#main/store/pontos/pontos'
import { roteiroDoNumero, type VereditoDoMenu } from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import { soSeDespede } from './cortesia'
import { AVISO_SEM_MENU, type DecisaoDoMenu, decidirNoMenu, motivoDoPasse } from './menu'
import { MenusMontados } from './menus-montados'

const PRAZO_AVISO_SEM_MENU = 30 * 60_000

/** O menu em andamento com cada cliente. */
export class StoreDoMenu extends StoreDoPiloto {
  protected readonly menusMontados = new MenusMontados()
  private readonly abertoDesde = Date.now()
  private avisadoSemMenuEm = 0

  /** `null` quer dizer que o menu não se aplica e a mensagem segue o caminho dela. */
  avaliarMensagemDoCliente(
    { chatId, slot }: Conversa,
    texto: string,
    agora = Date.now(),
    escritaEm = agora,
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
    const { abertoDesde } = this
    const noMenu = { chatId: chat, ponto, config, roteiro, nomes, agora, abertoDesde }
    const decisao = decidirNoMenu(noMenu, { texto, escritaEm })
    // Antes da transferência, que ainda marca o ponto.
    this.guardarPonto(chave, decisao, agora)
    if (decisao.veredito.acao === 'transferir') {
      this.transferirDoMenu(conversa, decisao, atendente.id, agora)
    }
    return decisao.veredito
  }

  /** Só depois de o envio dar certo: vale a lista que saiu, mesmo que o gestor já tenha salvado outra. */
  registrarMenuEnviado(conversa: Conversa, lembrete = false, agora = Date.now()): boolean {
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
    // O lembrete não dá outro prazo: quem nunca escolhe nunca chegaria a uma pessoa.
    if (!lembrete) ponto.menuEm = new Date(agora).toISOString()
    delete ponto.opcaoId
    this.save()
    return true
  }

  /** Diz se esta mensagem é o recado que foi pedido ao cliente; ele só o deixa uma vez. */
  recolherRecado(conversa: Conversa, mensagem: string, agora = Date.now()): boolean {
    const { ponto } = this.pontoDoMenu(conversa, agora)
    if (!ponto?.esperaRecado || soSeDespede(mensagem, true)) return false
    const roteiro = roteiroDoNumero(this.configEmVigor(), conversa.slot)
    const opcoes = roteiro.ativo && this.atendentePorMenu(roteiro) ? opcoesDoMenu(roteiro) : []
    const dita = normalizarParaComparar(mensagem)
    if (opcoes.length > 0 && (pedeOMenu(opcoes, dita) || casarOpcao(opcoes, dita, 'exata'))) return false
    delete ponto.esperaRecado
    this.porPonto(chaveDoPonto(conversa), ponto)
    this.save()
    return true
  }

  /** A conversa fica reservada aqui mesmo: um veredito de transferência nunca sai sem o passe. */
  private transferirDoMenu(
    { chatId, slot }: Conversa,
    { veredito, avisoForaDoHorario }: DecisaoDoMenu,
    obrelaId: string,
    agora: number,
  ): void {
    if (veredito.motivo === null && agora - this.avisadoSemMenuEm >= PRAZO_AVISO_SEM_MENU) {
      this.avisadoSemMenuEm = agora
      this.relatar(obrelaId, 'erro', 'ninguem', AVISO_SEM_MENU, { agora })
    }
    const motivo = motivoDoPasse(veredito.motivo)
    this.passarParaHumano(chatId, { por: 'obrela', obrelaId, motivo, slot, prometido: true }, agora)
    if (avisoForaDoHorario)
      this.relatar(obrelaId, 'passe-para-humano', 'ninguem', avisoForaDoHorario, { agora })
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
