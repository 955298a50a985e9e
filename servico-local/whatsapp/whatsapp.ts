import { randomUUID } from 'node:crypto'
import type { Espera } from '../espera'
import { type Contato, criarContato } from './contato'
import { type Chamada, type Falha, Imprevistos, type Operacao } from './imprevistos'
import {
  chatDe,
  type Enviada,
  eventoDaMensagem,
  eventoDeStatus,
  type Midia,
  type Recebida,
} from './mensagens'
import { type Aparelho, Numeros } from './numeros'
import { Relay } from './relay'

export type Fala = (Recebida | Enviada) & { ordem: number; em: string }

const TETO_DO_QUE_SE_GUARDA = 5_000

/** O WhatsApp de uma conta. Só os números sobrevivem ao serviço: conversas e mídias ficam na memória. */
export class WhatsApp {
  readonly relay = new Relay()
  readonly imprevistos = new Imprevistos()
  readonly numeros: Numeros
  readonly falas: Fala[] = []
  /** Pelo nome no serviço; a que sai daqui "sumiu". */
  readonly midias = new Map<string, Midia & { slot: number }>()
  /** O chat que a consulta de um telefone responde, quando não é o óbvio; `null` é não ter WhatsApp. */
  readonly cadastros = new Map<string, string | null>()
  /** O relógio de quem escreve. */
  agora: () => number = () => Date.now()
  private readonly atendidas: Chamada[] = []

  constructor(arquivo: string) {
    this.numeros = new Numeros(arquivo, ({ slot, status }) =>
      this.relay.publicar(eventoDeStatus(slot, status), slot),
    )
  }

  /** Sem passar pelo QR; sobre um número vinculado, é uma troca de aparelho. */
  vincular(slot = 0, aparelho: Partial<Aparelho> = {}): void {
    this.numeros.vincular(slot, { numero: `55119400000${slot}0`, nome: `Empresa ${slot + 1}`, ...aparelho })
  }

  /** Vincula o número cujo QR diz `codigo`; `false` quando nenhum diz. */
  escanear(codigo: string, aparelho?: Partial<Aparelho>): boolean {
    const numero = this.numeros.todos.find((um) => um.codigo === codigo)
    if (numero) this.vincular(numero.slot, aparelho)
    return Boolean(numero)
  }

  status(slot = 0): string {
    return this.numeros.de(slot).status
  }

  /** Responde o id do grupo. */
  criarGrupo(nome: string, slot = 0): string {
    return this.numeros.criarGrupo(slot, nome).id
  }

  contato(numero: string, nome = '', slot = 0): Contato {
    return criarContato(this, { de: chatDe(numero), nome, slot })
  }

  /** O que a empresa mandou, em ordem: tudo, ou só a um telefone, chat ou grupo. */
  enviadas(para?: string): Enviada[] {
    const enviadas = this.falas.flatMap(({ ordem, em, ...fala }) => ('para' in fala ? [fala] : []))
    return para ? enviadas.filter((enviada) => enviada.para === chatDe(para)) : enviadas
  }

  /** O que o aplicativo pediu ao serviço, tenha ou não dado certo. */
  chamadas(operacao?: Operacao): Chamada[] {
    return this.atendidas.filter((chamada) => chamada.operacao === (operacao ?? chamada.operacao))
  }

  /** A próxima chamada desta operação é recusada, sem efeito. */
  falhar(operacao: Operacao, falha: Falha = {}): void {
    this.imprevistos.falhar(operacao, falha)
  }

  /** A próxima chamada desta operação só tem efeito e resposta depois de `soltar`. */
  segurar(operacao: Operacao, alvo?: string): Espera {
    return this.imprevistos.segurar(operacao, alvo)
  }

  receber(mensagem: Omit<Recebida, 'id' | 'midia'>): Recebida {
    if (this.status(mensagem.slot) !== 'WORKING')
      throw new Error(`Ninguém escreve a um número que não está vinculado (slot ${mensagem.slot}).`)
    const recebida = this.guardar({
      ...mensagem,
      id: randomUUID(),
      escritaEm: mensagem.escritaEm ?? this.agora(),
    })
    this.relay.publicar(eventoDaMensagem(recebida), mensagem.slot)
    return recebida
  }

  /** O que uma pessoa escreve no próprio celular da empresa: o aplicativo fica sabendo pelo relay. */
  escreverPelaEmpresa(enviada: Enviada): void {
    const { para: de, ...resto } = this.enviar(enviada)
    const mensagem = { ...resto, id: randomUUID(), de, nome: '' }
    this.relay.publicar(eventoDaMensagem(mensagem, true), enviada.slot)
  }

  /** O outro número da empresa é um celular como os outros: a ele, e aos grupos em que está, a mensagem chega. */
  enviar(enviada: Enviada): Enviada {
    const guardada = this.guardar(enviada)
    const { slot, para, texto, arquivo } = enviada
    const { id: de = '', nome = '' } = this.numeros.de(slot).conta ?? {}
    for (const outro of this.numeros.todos) {
      const grupo = outro.grupos.find(({ id }) => id === para)?.id
      if (outro.slot !== slot && (grupo || outro.conta?.id === para))
        this.receber({ slot: outro.slot, de, nome, grupo, texto, arquivo })
    }
    return guardada
  }

  guardar<Mensagem extends Recebida | Enviada>(mensagem: Mensagem): Mensagem {
    const { slot, arquivo } = mensagem
    const guardada = { ...mensagem, ...(arquivo && { midia: this.guardarMidia(arquivo, slot) }) }
    const ordem = (this.falas.at(-1)?.ordem ?? 0) + 1
    this.falas.push({ ...guardada, ordem, em: new Date().toISOString() })
    if (this.falas.length > TETO_DO_QUE_SE_GUARDA) this.midias.delete(this.falas.shift()?.midia ?? '')
    return guardada
  }

  anotar(chamada: Chamada): void {
    this.atendidas.push(chamada)
    if (this.atendidas.length > TETO_DO_QUE_SE_GUARDA) this.atendidas.shift()
  }

  private guardarMidia(midia: Midia, slot: number): string {
    const nome = randomUUID() + (/\.[a-z0-9]{1,8}$/i.exec(midia.nome)?.[0] ?? '')
    this.midias.set(nome, { ...midia, slot })
    return nome
  }
}
