import { chaveDeChat, ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { nomesDoMenu, opcoesDoMenu, pedeOMenu } from '#main/store/atendimento/ofertas'
import { StoreDoPiloto } from '#main/store/piloto/store-piloto'
import { chaveDoPonto, clonarPonto } from '#main/store/pontos/pontos'
import { roteiroDoNumero, type VereditoDoMenu } from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'
import { nomesDaObrela } from '#shared/obrelas'
import { soSeDespede } from './despedida'
import { AVISO_SEM_MENU, decidirNoMenu, motivoDoPasse, passeNoRelatorio } from './menu'

const PRAZO_AVISO_SEM_MENU = 30 * 60_000

/** O menu em andamento com cada cliente. */
export class StoreDoMenu extends StoreDoPiloto {
  private avisadoSemMenuEm = 0

  /** `null` quer dizer que o menu não se aplica e a mensagem segue o caminho dela. */
  avaliarMensagemDoCliente(
    { chatId, slot, chegouEm }: Conversa & { chegouEm?: string },
    texto: string,
    agora = Date.now(),
    acabou = true,
  ): VereditoDoMenu | null {
    const roteiro = roteiroDoNumero(this.configEmVigor(), slot)
    const atendente = this.atendentePorMenu(roteiro)
    const chat = chaveDeChat(chatId)
    if (!roteiro.ativo || !atendente || !chat || ehGrupo(chat)) return null
    const conversa = { chatId: chat, slot: roteiro.slot }
    if (this.ehONumeroDoGestor(chat) || this.donoDaConversa(conversa, agora) === 'humano') return null

    const chave = chaveDoPonto(conversa)
    const noMenu = {
      chatId: chat,
      ponto: this.state.pontosDoMenu[chave],
      roteiro,
      nomes: nomesDoMenu(atendente, this.state.empresa),
      passagem: this.avisoDaPassagem(agora),
      silencio: this.prazoDeSilencioMs(),
      agora,
    }
    const veredito = decidirNoMenu(noMenu, {
      texto,
      chegouEm: chegouEm ?? new Date(agora).toISOString(),
      acabou,
      seDespede: this.soSeDespede(conversa, texto),
    })
    // Antes da transferência, que ainda marca o ponto.
    this.porPonto(chave, clonarPonto(veredito.ponto))
    this.save()
    if (veredito.acao === 'transferir') this.transferirDoMenu(conversa, veredito, atendente.id, agora)
    return veredito
  }

  /** Só depois de o envio dar certo. Se a conversa andou enquanto isso, a pessoa recebe o menu de novo. */
  registrarMenuEnviado(conversa: Conversa, { lista, ponto: { ultimaEm } }: VereditoDoMenu): boolean {
    const ponto = this.state.pontosDoMenu[chaveDoPonto(conversa)]
    if (ponto?.ultimaEm !== ultimaEm) return false
    if (ponto.menuVisto !== lista) ponto.menuVistoEm = new Date().toISOString()
    ponto.menuVisto = lista
    delete ponto.ultimaFala
    delete ponto.falaEm
    this.save()
    return true
  }

  /** Agradeceu, ou entendeu o que leu, e não espera por ninguém. */
  soSeDespede(conversa: Conversa, texto: string): boolean {
    const { ultimaFala } = this.state.pontosDoMenu[chaveDoPonto(conversa)] ?? {}
    const nadaLhePerguntaram = ultimaFala === 'resposta' || ultimaFala === 'aviso'
    return soSeDespede(texto, this.state.ants.flatMap(nomesDaObrela), nadaLhePerguntaram)
  }

  /** Diz se esta mensagem é o recado que foi pedido ao cliente; ele só o deixa uma vez. */
  recolherRecado(conversa: Conversa, mensagem: string, agora = Date.now()): boolean {
    const ponto = this.state.pontosDoMenu[chaveDoPonto(conversa)]
    if (ponto?.ultimaFala !== 'pedido-de-recado' || this.soSeDespede(conversa, mensagem)) return false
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
    veredito: VereditoDoMenu,
    obrelaId: string,
    agora: number,
  ): void {
    if (veredito.motivo === null && agora - this.avisadoSemMenuEm >= PRAZO_AVISO_SEM_MENU) {
      this.avisadoSemMenuEm = agora
      this.relatar(obrelaId, 'erro', 'ninguem', AVISO_SEM_MENU, { agora })
    }
    const [motivo, noRelatorio] = [motivoDoPasse(veredito.motivo), passeNoRelatorio(veredito)]
    const pedido = { por: 'obrela', obrelaId, motivo, noRelatorio, slot }
    this.passarParaHumano(chatId, pedido, agora)
  }
}
