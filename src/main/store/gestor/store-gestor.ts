import { randomInt } from 'node:crypto'
import { chatDoNumero } from '#main/base/chats'
import { apara } from '#main/base/texto'
import { quemEscreveu } from '#main/store/conversas/quem-escreveu'
import { ehNumeroDaEmpresa } from '#main/store/empresa/vinculados'
import type { PorApagar } from '#main/store/estado/estado'
import { tirarNumerosDoResgate } from '#main/store/estado/resgate'
import { StoreDosPontos } from '#main/store/pontos/store-pontos'
import { obrelasChamadas } from '#shared/chamada'
import type { QuemEscreveu } from '#shared/contatos'
import type { ContatoDoGestor } from '#shared/gestor'
import { CANAL_WHATSAPP } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import {
  type CelularDoGestor,
  celularVazio,
  type MensagemGuardada,
  numerosEm,
  type PorDizer,
  sortearNumero,
} from './celular'
import * as gestor from './gestor'

const UMA_SEMANA_MS = 7 * 86_400_000

/** Como o gestor é reconhecido no WhatsApp. */
export class StoreDoGestor extends StoreDosPontos {
  getContatoDoGestor(): ContatoDoGestor {
    const guardado = this.state.gestor
    return gestor.normalizarGestor(guardado ?? {}, apara(guardado?.atualizadoEm)).contato
  }

  /** Aonde se escreve a ele; vazio quando as Obrelas não o reconhecem no WhatsApp. */
  chatDoGestor(): string {
    const { chatId, numero } = this.getContatoDoGestor()
    return this.ehONumeroDoGestor(chatId || chatDoNumero(numero)) ? chatId || numero : ''
  }

  setContatoDoGestor(dados: unknown): {
    config: ContatoDoGestor
    numeroRecusado: boolean
    recusadoDaEmpresa: boolean
    identidadeSaiu: boolean
  } {
    const { contato, numeroRecusado, recusadoDaEmpresa } = this.comoFicaria(dados)
    if (numeroRecusado) {
      console.warn('[gestor] o número não foi gravado: sem DDD ou em formato que não dá para comparar')
    }
    const identidadeSaiu = this.trocarGestor(contato)
    if (identidadeSaiu) {
      console.log('[gestor] o número mudou ou saiu — gravado no disco na hora e cópias limpas')
    }
    console.log(
      `[gestor] cadastro ${contato.ativo ? 'LIGADO' : 'desligado'}, ${contato.numero ? 'com' : 'sem'} número`,
    )
    return { config: this.getContatoDoGestor(), numeroRecusado, recusadoDaEmpresa, identidadeSaiu }
  }

  trocaOGestor(dados: unknown): boolean {
    return gestor.trocaAIdentidade(this.comoFicaria(dados).contato, this.getContatoDoGestor())
  }

  /** Um número da empresa nunca é o gestor: quem escreve por ele pode ser uma Obrela, a mando de um cliente. */
  ehONumeroDoGestor(chatId: string, config = this.getContatoDoGestor()): boolean {
    return gestor.ehDoGestor(config, chatId) && !ehNumeroDaEmpresa(chatId)
  }

  /** O que ficou no cadastro continua lá: tirá-lo apagaria o que o gestor mandou por ele. */
  gestorEhNumeroDaEmpresa({ numero, chatId } = this.getContatoDoGestor()): boolean {
    return [chatDoNumero(numero), chatId].some(ehNumeroDaEmpresa)
  }

  formasComparadasDoGestor(config = this.getContatoDoGestor()): string[] {
    return gestor.formasComparadas(config.numero)
  }

  chatsDoFeed(teto = 20): QuemEscreveu[] {
    return quemEscreveu(this.state.messages, teto, (canal) => canal === CANAL_WHATSAPP)
  }

  obrelasChamadasNoTexto(texto: string): Ant[] {
    return obrelasChamadas(texto, this.state.ants)
  }

  quemOGestorChamou(texto: string): gestor.QuemOGestorChamou {
    const { ants, conversaDoGestor, celularDoGestor } = this.state
    return gestor.quemOGestorChamou(texto, ants, conversaDoGestor, celularDoGestor.falaram, Date.now())
  }

  celularDoGestor(): Readonly<CelularDoGestor> {
    return this.state.celularDoGestor
  }

  /** No momento em que sai: a resposta dele pode chegar antes de o serviço confirmar. */
  contarQueFalaram(obrelas: readonly string[]): void {
    if (obrelas.length === 0) return
    const { falaram, ultimaFala } = this.state.celularDoGestor
    const antes = gestor.conversaSegue(ultimaFala, Date.now()) ? falaram : []
    this.mudarCelular({ falaram: [...new Set([...antes, ...obrelas])], ultimaFala: new Date().toISOString() })
  }

  /** Sem um celular cadastrado, não há a quem dizer. */
  anotarPorDizer(novas: readonly PorDizer[]): void {
    if (!this.chatDoGestor()) return
    const outras = this.state.celularDoGestor.porDizer.filter(
      (uma) => !novas.some(({ mensagem }) => mensagem === uma.mensagem),
    )
    this.mudarCelular({ porDizer: [...outras, ...novas] })
  }

  /** Nesta, que espera por ele. */
  mexeuNaTela(mensagem: string): void {
    const naTela = new Date().toISOString()
    const { porDizer } = this.state.celularDoGestor
    if (porDizer.some((uma) => uma.mensagem === mensagem && uma.naTela))
      this.anotarPorDizer([{ mensagem, como: 'pergunta', naTela }])
  }

  /** A que foi anotada de novo enquanto saía ainda precisa ser dita. */
  largarPorDizer(ditas: readonly PorDizer[]): void {
    this.mudarCelular({ porDizer: this.state.celularDoGestor.porDizer.filter((uma) => !ditas.includes(uma)) })
  }

  /** `esperam` são os que ele ainda pode responder. Nenhum, quando há mensagens demais à espera. */
  darNumero(mensagem: string, esperam: readonly number[]): number | undefined {
    const daSemana = this.state.celularDoGestor.numeros.filter(
      ({ em }) => Date.now() - Date.parse(em) < UMA_SEMANA_MS,
    )
    const usados = daSemana.map(({ numero }) => numero)
    const numero = sortearNumero(usados, esperam, randomInt)
    if (numero !== undefined)
      this.mudarCelular({ numeros: [...daSemana, { numero, mensagem, em: new Date().toISOString() }] })
    return numero
  }

  /** Ele escreveu isto onde uma Obrela lê. */
  queimarNumeros(escrito: string): void {
    const { numeros } = this.state.celularDoGestor
    const lidos = numerosEm(escrito)
    if (numeros.some(({ numero }) => lidos.includes(numero)))
      this.mudarCelular({
        numeros: numeros.map((um) => (lidos.includes(um.numero) ? { ...um, mensagem: '' } : um)),
      })
  }

  guardarDoGestor(guardadas: MensagemGuardada[]): void {
    this.mudarCelular({ guardadas })
  }

  guardadasDoGestor(agora = Date.now()): MensagemGuardada[] {
    return this.state.celularDoGestor.guardadas.filter(({ chegouEm }) =>
      gestor.conversaSegue(chegouEm, agora),
    )
  }

  /** Só depois da entrega: uma mensagem barrada não muda com quem ele está falando. */
  lembrarConversaDoGestor(obrelaId: string): void {
    const id = apara(obrelaId)
    if (!id) return
    const em = new Date().toISOString()
    this.state.conversaDoGestor = { obrelaId: id, em }
    this.mudarCelular({ falaram: [], ultimaFala: em })
  }

  porApagar(): readonly PorApagar[] {
    return this.state.porApagar
  }

  /** Na hora: o aplicativo pode fechar antes de o disco deixar. */
  prometerApagar(promessa: PorApagar): void {
    this.state.porApagar = [...this.state.porApagar, promessa]
    this.gravarAgora()
  }

  cumpriPromessa(promessa: PorApagar): void {
    this.state.porApagar = this.state.porApagar.filter((outra) => outra !== promessa)
    this.save()
  }

  private mudarCelular(mudanca: Partial<CelularDoGestor>): void {
    this.state.celularDoGestor = { ...this.state.celularDoGestor, ...mudanca }
    this.save()
  }

  private comoFicaria(dados: unknown) {
    const agora = new Date().toISOString()
    return gestor.contatoDoGestorSalvo(dados, this.getContatoDoGestor(), agora, ehNumeroDaEmpresa)
  }

  private trocarGestor(contato: ContatoDoGestor): boolean {
    const sairam = gestor.numeroDoGestorQueSaiu(this.state.gestor, contato)
    this.state.gestor = contato
    if (sairam.length > 0) {
      // O que se perguntou no outro celular, ninguém leu neste; e o que veio dele não é de quem entra.
      this.state.celularDoGestor = celularVazio()
      this.state.porApagar = [{ ate: Date.now() }]
    }
    this.gravarCadastro(sairam.length > 0, sairam)
    return sairam.length > 0
  }

  /** Quem sai de um cadastro sai também do resgate, que a gravação pode ter acabado de criar. */
  protected gravarCadastro(saiuAlguem: boolean, identidades: string[]): void {
    if (saiuAlguem) this.gravarRemocao()
    else this.salvarLogo()
    tirarNumerosDoResgate(this.resgate, identidades)
  }

  protected sanearGestor(): void {
    const guardado = this.state.gestor
    if (guardado === null) return
    const { contato, numeroRecusado, ilegivel } = gestor.normalizarGestor(
      guardado,
      apara(guardado.atualizadoEm),
    )
    if (JSON.stringify(contato) !== JSON.stringify(guardado)) {
      this.trocarGestor(contato)
      console.log('[gestor] cadastro normalizado na abertura')
    }
    this.avisarDaAbertura(gestor.avisosDaAbertura(numeroRecusado, ilegivel))
  }
}
