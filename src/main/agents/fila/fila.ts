import { type Conversa, chaveDaConversa } from '#main/base/conversa'
import { mensagemDoErro } from '#main/base/erros'
import { semEsperar } from '#main/base/sem-esperar'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { escolhaNaFila } from './escolha-na-fila'
import { MINUTOS_DE_PACIENCIA, TEXTOS_DA_FILA } from './textos'

const TETO_DE_RAJADA = 20
const AVISO_DE_POSICAO_MS = 5 * 60_000
/** O tique é de minuto em minuto: um que atrasa tanto diz que o computador dormiu. */
const DORMIU_MS = 10 * 60_000
/** Quem foi chamado há tão pouco ainda respondia ao menu da fila. */
const ACABOU_DE_SER_CHAMADO_MS = 5_000

export type OpcoesDaFila = { simultaneos: number; tetoDeEspera: number; minutosParaResponder: number }

export type MensagemDaFila = {
  /** Quem a escreveu: escreva em quantas conversas escrever, tem um lugar só. */
  pessoa: string
  /** Só as mensagens seguidas que pedem o mesmo trabalho andam no mesmo lote. */
  trabalho: unknown
  /** Chamada uma vez, quando a mensagem sai da fila; com o motivo, se ninguém a atendeu. */
  concluir(parou?: PorQueParou): void
  /** Ela continua na fila, e quem a atenderia parou de trabalhar. */
  ficouSemNinguem?(): void
}

/** Da mais antiga à mais nova, e nunca vazio. */
export type Lote<M> = [M, ...M[]]

export type MotivoDaSaida = 'desistiu' | 'silencio' | 'parada'

export type EventoDaFila =
  | { tipo: 'promovido'; chatId: string }
  | { tipo: 'saiu'; chatId: string; motivo: MotivoDaSaida }
  | { tipo: 'erro'; chatId: string; detalhe: string }

export type PromessaQuebrada = 'parada' | 'sem-resposta'

/** Ele já está com alguém, conta com alguém ou pode ter sido respondido. */
export const NINGUEM_REPETE: PorQueParou[] = [
  'passou-para-humano',
  'uma-pessoa-continua',
  'menu-perguntou',
  'despedida',
  'sem-confirmacao',
]

type GanchosDaFila<M> = {
  agora(): number
  /** Sem quem atenda esta mensagem agora, a pessoa não é chamada: a execução seria recusada. */
  temQuemAtenda(mensagem: M): boolean
  executar(conversa: Conversa, lote: Lote<M>): Promise<PorQueParou | undefined>
  avisar(conversa: Conversa, texto: string): Promise<unknown>
  /** Para quem ouviu que seria chamado, e não vai ser ou não teve resposta. */
  deixarEsperando(conversa: Conversa, porque: PromessaQuebrada): Promise<unknown>
  registrar(evento: EventoDaFila): void
}

type DecisaoDaFila =
  | { tipo: 'atender-agora' }
  | { tipo: 'juntou'; pendentes: number }
  /** Ele já está na fila por outra conversa: esta não ouve nada, e vem depois. */
  | { tipo: 'vem-depois' }
  | { tipo: 'entrou-na-fila' | 'fila-cheia'; naFrente: number }

export type LeituraDoMenu = 'nao-se-aplica' | 'aguardar' | 'sair' | 'ja-chamado' | 'outra-coisa'

/** Pelas chaves das conversas. */
type EstadoDaFila = { servindo: string[]; espera: string[]; pendentes: Record<string, number> }

type Contato<M> = {
  conversa: Conversa
  pendentes: M[]
  /** De quem é o lugar; vazio enquanto todos os que escreveram aqui já têm um, por outra conversa. */
  de: string
  /** Quando saiu o menu da fila, enquanto ele não responde. */
  perguntadoEm: number | null
  /** `null` em quem nunca soube que está em uma fila, ou já teve a resposta que esperava. */
  ultimoAviso: { posicao: number; em: number } | null
  /** Enquanto ninguém pode chamá-lo: desde quando, se ele já sabe, e as mensagens que já contaram isso. */
  semNinguem: { desde: number; sabe: boolean; contaram: Set<M> } | null
}

const TEXTO_DA_SAIDA: Record<Exclude<MotivoDaSaida, 'parada'>, string> = {
  desistiu: TEXTOS_DA_FILA.saiuDaFila,
  silencio: TEXTOS_DA_FILA.saiuPorSilencio,
}

/** Algumas conversas de cada vez, um lote por vez em cada uma; as outras esperam na ordem de chegada. */
export class FilaDeAtendimento<M extends MensagemDaFila> {
  /** Quem está aqui e não está na espera está sendo atendido. */
  private readonly contatos = new Map<string, Contato<M>>()
  /** No fim, as que ainda não têm lugar: ninguém as conta na sua frente. */
  private readonly espera: Contato<M>[] = []
  private ultimoTique = Number.POSITIVE_INFINITY
  private readonly chamados = new Map<string, number>()

  constructor(
    private opcoes: OpcoesDaFila,
    private readonly ganchos: GanchosDaFila<M>,
  ) {}

  get emAtendimento(): number {
    return this.contatos.size - this.espera.length
  }

  get ocupada(): boolean {
    return this.contatos.size > 0
  }

  /** Atendido ou à espera. */
  temLugarPara(conversa: Conversa): boolean {
    return this.contatos.has(chaveDaConversa(conversa))
  }

  /** -1 para quem não está esperando. */
  naFrenteDe(conversa: Conversa): number {
    const contato = this.contatos.get(chaveDaConversa(conversa))
    return contato ? this.espera.indexOf(contato) : -1
  }

  /** Uma cópia, para olhar a fila de fora, como os testes: nada no aplicativo decide por ela. */
  estado(): EstadoDaFila {
    const espera = this.espera.map(({ conversa }) => chaveDaConversa(conversa))
    const pendentes = [...this.contatos].map(([chave, contato]) => [chave, contato.pendentes.length] as const)
    return {
      servindo: [...this.contatos.keys()].filter((chave) => !espera.includes(chave)),
      espera,
      pendentes: Object.fromEntries(pendentes),
    }
  }

  /** Com a fila cheia nada fica guardado: quem chamou responde ao contato e conclui a mensagem. */
  entrar({ chatId, slot }: Conversa, mensagem: M, semFila = false): DecisaoDaFila {
    const conversa = { chatId, slot }
    const presente = this.contatos.get(chaveDaConversa(conversa))
    if (presente) {
      const juntou = juntar(presente, mensagem)
      // Em um grupo, quem escreveu agora pode não ter lugar em outra conversa.
      this.bombear()
      return juntou
    }

    const contato: Contato<M> = {
      conversa,
      pendentes: [mensagem],
      de: '',
      perguntadoEm: null,
      ultimoAviso: null,
      semNinguem: null,
    }
    contato.de = this.quemFaltaAtender(contato)
    const comecaAgora = semFila || (contato.de !== '' && this.temVaga())
    const naFrente = this.espera.filter(({ de }) => de).length
    if (contato.de && !comecaAgora && naFrente >= this.opcoes.tetoDeEspera)
      return { tipo: 'fila-cheia', naFrente }

    this.contatos.set(chaveDaConversa(conversa), contato)
    if (comecaAgora) {
      this.atender(contato)
      return { tipo: 'atender-agora' }
    }
    this.espera.push(contato)
    this.darLugares()
    return contato.de ? { tipo: 'entrou-na-fila', naFrente } : { tipo: 'vem-depois' }
  }

  /** Só depois de o menu sair de fato: ninguém perde o lugar por não responder ao que não recebeu. */
  marcarPerguntado(conversa: Conversa): void {
    const posicao = this.naFrenteDe(conversa)
    const contato = this.espera[posicao]
    if (!contato) return
    const em = this.ganchos.agora()
    contato.perguntadoEm = em
    contato.ultimoAviso = { posicao, em }
    // Ela pode ter parado enquanto o menu saía.
    this.conferirQuemChama(contato)
  }

  lerMenuDaFila(conversa: Conversa, texto: string): LeituraDoMenu {
    const contato = this.espera[this.naFrenteDe(conversa)]
    const escolha = escolhaNaFila(texto)
    if (!contato || contato.perguntadoEm === null)
      return this.acabouDeSerChamado(conversa) && (escolha === 1 || escolha === 2)
        ? 'ja-chamado'
        : 'nao-se-aplica'
    // Quem respondeu qualquer coisa está ali.
    contato.perguntadoEm = null
    if (escolha === 1) return 'aguardar'
    if (escolha !== 2) return 'outra-coisa'
    this.tirarDaEspera(contato, 'desistiu')
    return 'sair'
  }

  /** Primeiro quem sai: senão os de trás ouviriam uma posição que muda no mesmo instante. */
  tique(): void {
    const agora = this.ganchos.agora()
    // O que ele respondeu enquanto isso ainda não chegou.
    if (agora - this.ultimoTique >= DORMIU_MS)
      for (const contato of this.espera) if (contato.perguntadoEm !== null) contato.perguntadoEm = agora
    this.ultimoTique = agora
    for (const contato of this.espera) this.conferirQuemChama(contato)
    const prazo = Math.max(1, this.opcoes.minutosParaResponder) * 60_000
    // Quem continuou a escrever enquanto a pergunta saía também está ali.
    const calados = this.espera.filter(
      ({ perguntadoEm, pendentes }) =>
        perguntadoEm !== null && agora - perguntadoEm >= prazo && pendentes.length === 1,
    )
    for (const contato of calados) this.tirarDaEspera(contato, 'silencio')

    for (const contato of [...this.espera]) {
      const { semNinguem } = contato
      if (semNinguem && agora - semNinguem.desde >= MINUTOS_DE_PACIENCIA * 60_000)
        this.tirarDaEspera(contato, 'parada')
    }

    for (const [posicao, contato] of this.espera.entries()) {
      const aviso = contato.ultimoAviso
      if (!aviso || contato.semNinguem) continue
      if (aviso.posicao === posicao || agora - aviso.em < AVISO_DE_POSICAO_MS) continue
      contato.ultimoAviso = { posicao, em: agora }
      this.mandar(contato, TEXTOS_DA_FILA.posicaoMudou(posicao))
    }
  }

  /** Com menos vagas ninguém é interrompido: a espera só volta a andar quando sobrar uma. */
  ajustar(opcoes: OpcoesDaFila): void {
    this.opcoes = opcoes
    this.bombear()
  }

  /**
   * Ela não vai chamar mais ninguém. Quem outra pode atender vai para a fila dela, sem ouvir nada; os outros que
   * esperavam ouvem isso, e ficam com uma pessoa.
   */
  dispensarAEspera(outraFila: (mensagem: M) => FilaDeAtendimento<M> | undefined = () => undefined): void {
    for (const contato of [...this.contatos.values()]) {
      const [mensagem] = contato.pendentes
      const outra = mensagem && outraFila(mensagem)
      if (outra) this.ceder(contato, outra)
      else if (this.espera.includes(contato)) this.tirarDaEspera(contato, 'parada')
    }
  }

  /** Solta, sem aviso, o que não começou, de todos os números ou de um; o lote em andamento sai quando terminar. */
  esvaziar(slot?: number, porque: 'fila-esvaziada' | 'parada' = 'fila-esvaziada'): void {
    for (const [chave, contato] of this.contatos) {
      if (slot !== undefined && contato.conversa.slot !== slot) continue
      soltar(contato.pendentes.splice(0), porque)
      // A quem foi apagado nada mais se diz; a quem ela só deixou de atender, o prometido ainda vale.
      if (porque === 'fila-esvaziada') contato.ultimoAviso = null
      if (!this.espera.includes(contato)) continue
      this.espera.splice(this.espera.indexOf(contato), 1)
      this.contatos.delete(chave)
    }
  }

  /** De quem está sendo atendido, só vai o que ainda não começou. */
  private ceder(contato: Contato<M>, outra: FilaDeAtendimento<M>): void {
    const chave = chaveDaConversa(contato.conversa)
    const levado = { ...contato, pendentes: contato.pendentes.splice(0), de: '' }
    if (this.espera.includes(contato)) {
      this.espera.splice(this.espera.indexOf(contato), 1)
      this.contatos.delete(chave)
    }
    const presente = outra.contatos.get(chave)
    if (presente) {
      for (const mensagem of levado.pendentes) juntar(presente, mensagem)
      return
    }
    outra.contatos.set(chave, levado)
    outra.espera.push(levado)
    outra.bombear()
  }

  private conferirQuemChama(contato: Contato<M>): void {
    if (this.podeChamar(contato)) {
      contato.semNinguem = null
      return
    }
    const agora = this.ganchos.agora()
    contato.semNinguem ??= { desde: agora, sabe: false, contaram: new Set() }
    const { semNinguem, pendentes } = contato
    // Respondesse ele ou não, ninguém o chamaria: o silêncio não conta.
    if (contato.perguntadoEm !== null) contato.perguntadoEm = agora
    if (contato.ultimoAviso && !semNinguem.sabe) {
      semNinguem.sabe = true
      this.mandar(contato, TEXTOS_DA_FILA.pausa)
    }
    for (const mensagem of pendentes) {
      if (!semNinguem.contaram.has(mensagem)) mensagem.ficouSemNinguem?.()
      semNinguem.contaram.add(mensagem)
    }
  }

  private podeChamar({ pendentes: [mensagem] }: Contato<M>): boolean {
    return mensagem === undefined || this.ganchos.temQuemAtenda(mensagem)
  }

  /** Também enquanto ela ainda não respondeu ao que ele esperava. */
  private acabouDeSerChamado(conversa: Conversa): boolean {
    const chave = chaveDaConversa(conversa)
    const agora = this.ganchos.agora()
    for (const [outra, em] of this.chamados)
      if (agora - em > ACABOU_DE_SER_CHAMADO_MS) this.chamados.delete(outra)
    const esperaResposta = this.naFrenteDe(conversa) < 0 && !!this.contatos.get(chave)?.ultimoAviso
    return esperaResposta || this.chamados.has(chave)
  }

  private temVaga(): boolean {
    return this.emAtendimento < this.opcoes.simultaneos
  }

  /** Vazio quando todos os que escreveram nesta conversa já têm um lugar, por outra. */
  private quemFaltaAtender(contato: Contato<M>): string {
    const outras = [...this.contatos.values()].filter((outra) => outra !== contato)
    const falta = contato.pendentes.find(({ pessoa }) => !outras.some(({ de }) => de === pessoa))
    return falta?.pessoa ?? ''
  }

  /** Quem se livrou de uma conversa volta ao fim da fila com a seguinte. */
  private darLugares(): void {
    for (const contato of this.espera) contato.de ||= this.quemFaltaAtender(contato)
    this.espera.sort((a, b) => Number(!a.de) - Number(!b.de))
  }

  private tirarDaEspera(contato: Contato<M>, motivo: MotivoDaSaida): void {
    this.espera.splice(this.espera.indexOf(contato), 1)
    this.contatos.delete(chaveDaConversa(contato.conversa))
    soltar(contato.pendentes, motivo)
    this.ganchos.registrar({ tipo: 'saiu', chatId: contato.conversa.chatId, motivo })
    if (motivo !== 'parada') this.mandar(contato, TEXTO_DA_SAIDA[motivo])
    else this.quebrarPromessa(contato, 'parada')
  }

  /** Sem nenhuma espera no meio: ninguém é promovido duas vezes. */
  private bombear(): void {
    this.darLugares()
    while (this.temVaga()) {
      const contato = this.espera.find((um) => um.de && this.podeChamar(um))
      if (!contato) return
      this.espera.splice(this.espera.indexOf(contato), 1)
      this.ganchos.registrar({ tipo: 'promovido', chatId: contato.conversa.chatId })
      if (contato.ultimoAviso) {
        this.chamados.set(chaveDaConversa(contato.conversa), this.ganchos.agora())
        this.mandar(contato, TEXTOS_DA_FILA.suaVez)
      }
      this.atender(contato)
    }
  }

  private atender(contato: Contato<M>): void {
    semEsperar(this.rodar(contato), '[fila] falha inesperada ao atender:')
  }

  /** O que chega durante um lote forma o próximo, sem o contato perder a vaga; só a outra conversa dele passa na frente. */
  private async rodar(contato: Contato<M>): Promise<void> {
    const { conversa, pendentes } = contato
    try {
      do {
        const lote = tirarLote(pendentes)
        if (lote) await this.executar(contato, lote)
        contato.de = ''
        this.darLugares()
        contato.de = this.quemFaltaAtender(contato)
      } while (contato.de)
    } finally {
      if (pendentes.length > 0) this.espera.push(contato)
      else this.contatos.delete(chaveDaConversa(conversa))
      this.bombear()
    }
  }

  private async executar(contato: Contato<M>, lote: Lote<M>): Promise<void> {
    const { conversa } = contato
    let parou: PorQueParou | undefined = 'execucao-falhou'
    try {
      parou = await this.ganchos.executar(conversa, lote)
    } catch (erro) {
      this.ganchos.registrar({ tipo: 'erro', chatId: conversa.chatId, detalhe: mensagemDoErro(erro) })
    } finally {
      soltar(lote, parou)
    }
    if (parou && !NINGUEM_REPETE.includes(parou)) this.quebrarPromessa(contato, 'sem-resposta')
    contato.ultimoAviso = null
  }

  private quebrarPromessa(contato: Contato<M>, porque: PromessaQuebrada): void {
    if (contato.ultimoAviso) this.semParar(contato, this.ganchos.deixarEsperando(contato.conversa, porque))
  }

  private mandar(contato: Contato<M>, texto: string): void {
    this.semParar(contato, this.ganchos.avisar(contato.conversa, texto))
  }

  private semParar({ conversa }: Contato<M>, aviso: Promise<unknown>): void {
    aviso.catch((erro: unknown) => {
      const detalhe = `não consegui avisar sobre a fila: ${mensagemDoErro(erro)}`
      this.ganchos.registrar({ tipo: 'erro', chatId: conversa.chatId, detalhe })
    })
  }
}

/** Cada trabalho tem o seu teto: a conversa de um grupo não empurra para fora quem a chamou pelo nome. */
function juntar<M extends MensagemDaFila>({ pendentes }: Contato<M>, mensagem: M): DecisaoDaFila {
  const doMesmo = ({ trabalho }: M) => trabalho === mensagem.trabalho
  pendentes.push(mensagem)
  if (pendentes.filter(doMesmo).length > TETO_DE_RAJADA)
    soltar(pendentes.splice(pendentes.findIndex(doMesmo), 1), 'rajada')
  return { tipo: 'juntou', pendentes: pendentes.length }
}

function tirarLote<M extends MensagemDaFila>(pendentes: M[]): Lote<M> | null {
  const primeira = pendentes.shift()
  if (!primeira) return null
  const outroTrabalho = pendentes.findIndex(({ trabalho }) => trabalho !== primeira.trabalho)
  return [primeira, ...pendentes.splice(0, outroTrabalho < 0 ? pendentes.length : outroTrabalho)]
}

function soltar(mensagens: MensagemDaFila[], parou?: PorQueParou): void {
  for (const mensagem of mensagens) mensagem.concluir(parou)
}
