import { existsSync, renameSync } from 'node:fs'
import { apagarArquivo } from '#main/base/apagar'
import { apagarSobra } from '#main/base/arquivos-do-cliente'
import { mensagemDoErro } from '#main/base/erros'
import { ateSoltar, ateSoltarSemSegurar } from '#main/base/insistir'
import { gravacaoDoClienteTravada, travarGravacaoDoCliente } from '#main/base/trava'
import { abrirEstado } from './abertura'
import {
  type ArquivosDoEstado,
  arquivosDoEstado,
  copiarParaACopia,
  descartarCopia,
  escreverLote,
  gravarTemporario,
  guardarAnterior,
  rascunhoDe,
  separarIlegivel,
} from './copias'
import type { State } from './estado'
import { emPedacos } from './pedacos'
import { assinaturaDoArquivo, tratarCorrompido } from './resgate'

export type ResultadoDaGravacao = {
  gravado: boolean
  /** `false`: a cópia de segurança ainda guarda um estado mais antigo que o anterior. */
  copiaDeSeguranca: boolean
  erro: string | null
  em: string | null
}

/** O que a abertura fez com um arquivo de estado estragado ou sumido. */
export type Recuperacao = {
  daCopia: boolean
  /** O arquivo em que o gestor relê o que tinha configurado, quando sobrou algo. */
  configuracaoEm: string | null
}

export type OndeFica = (nome: string) => string

type EmCurso = {
  arquivos: ArquivosDoEstado
  remocoes: number
  /** Ela não deixa na cópia o que foi apagado. */
  limpaACopia: boolean
  copiaDeSeguranca: boolean
  /** Quantos já esperavam por ela quando começou. */
  esperam: number
}

/** Quem grava já insiste parado em um arquivo preso; o lote, sem segurar ninguém. */
type Passo = { fazer: () => void; seFalhar: (erro: unknown) => void }

const ATRASO_DO_LOTE = 400
/** Um histórico longo não é regravado a cada mudança de um pico: 0,4 segundo de descanso a cada milhão de letras. */
const LETRAS_POR_MS_DE_DESCANSO = 2_500
const TETO_DO_DESCANSO = 10_000
const DESCANSO_DEPOIS_DA_FALHA = 2_000
/** O que sai por prazo pega carona na gravação de outra mudança, se ela não demorar. */
const ESPERA_PELA_CARONA = 2 * 60_000
const ESPERAS_DE_RETENTATIVA = [2_000, 10_000, 30_000]

/** O arquivo de estado: leitura, gravação em lote, novas tentativas e cópia de segurança. */
export class Gravacao {
  readonly estado: State
  ultimaGravacao: ResultadoDaGravacao = { gravado: true, copiaDeSeguranca: true, erro: null, em: null }
  aoMudarFalha?: (falhando: boolean) => void

  private marcado?: { em: number; relogio: NodeJS.Timeout }
  private descansarAte = 0
  private semDescanso = false
  private lote?: EmCurso
  /** O lote largado ainda leva um instante para soltar o arquivo dele. */
  private escrevendo = false
  private timerRetentativa?: NodeJS.Timeout
  private tentativaDeGravacao = 0
  /** Só o que este processo leu inteiro, ou gravou, vira cópia de segurança; na troca de conta o arquivo é outro. */
  private confiavel: string | null = null
  private ilegivel: string | null
  /** Contadas, porque uma remoção pode vir no meio de uma gravação que ainda leva o que saiu. */
  private remocoes = 0
  private remocoesNoArquivo = 0
  private remocoesNaCopia = 0
  /** O que o gestor apagou e o disco ainda recusa. */
  private porApagar = false
  private corrompidoJulgado: string | null = null
  private esperam: (() => void)[] = []

  constructor(private readonly ondeFica: OndeFica) {
    const { estado, de, ilegivel } = abrirEstado(this.arquivos)
    this.estado = estado
    this.ilegivel = ilegivel
    if (de === 'arquivo') this.confiavel = this.arquivo
    // Não se sabe se a gravação que ficou pelo caminho era a de uma remoção.
    if (de === 'temporario') this.remocoes++
    if (de === 'copia' || de === 'nada') {
      // O que ele ainda não leu de outra vez continua por contar.
      const antes = estado.recuperacaoPorContar
      estado.recuperacaoPorContar = {
        daCopia: de === 'copia' && antes?.daCopia !== false,
        resgateDeAntes: antes?.resgateDeAntes ?? assinaturaDoArquivo(this.resgate),
        legivel: true,
      }
    }
    // Já: se o processo acabasse antes, a próxima abertura leria de novo o arquivo estragado.
    if (de !== 'arquivo' && de !== 'instalacao-nova') this.gravar()
  }

  // Refeitos a cada uso: a conta ativa pode mudar com o processo de pé.
  get arquivo(): string {
    return this.ondeFica('talvim-state.json')
  }

  get resgate(): string {
    return this.ondeFica('talvim-resgate.json')
  }

  private get arquivos(): ArquivosDoEstado {
    return arquivosDoEstado(this.arquivo)
  }

  /** Só depois de a primeira nova tentativa falhar: um antivírus que segura o arquivo um instante não conta. */
  get falhando(): boolean {
    return this.tentativaDeGravacao > 1
  }

  get recuperacao(): Recuperacao | null {
    const porContar = this.estado.recuperacaoPorContar
    if (!porContar) return null
    const { daCopia, resgateDeAntes, legivel } = porContar
    const { corrompido } = this.arquivos
    if (legivel && existsSync(corrompido)) return { daCopia, configuracaoEm: corrompido }
    return {
      daCopia,
      configuracaoEm: assinaturaDoArquivo(this.resgate) === resgateDeAntes ? null : this.resgate,
    }
  }

  /** A mudança espera por outras, e todas vão juntas. */
  pedir(atraso = ATRASO_DO_LOTE): void {
    if (gravacaoDoClienteTravada()) return
    const espera = Math.max(atraso, this.semDescanso ? 0 : this.descansarAte - performance.now())
    const em = performance.now() + espera
    if (this.marcado && this.marcado.em <= em) return
    this.desmarcar()
    this.marcado = { em, relogio: setTimeout(() => this.gravarLote(), espera) }
  }

  /** Como `pedir`, mesmo durante o descanso de um histórico longo. */
  pedirLogo(): void {
    this.semDescanso = true
    this.pedir()
  }

  /** Só responde quando tudo o que já mudou está no arquivo; enquanto o disco recusa, não responde. */
  async noDisco(): Promise<true> {
    const falta = this.marcado || this.lote || !this.ultimaGravacao.gravado || gravacaoDoClienteTravada()
    if (falta) {
      this.pedirLogo()
      await new Promise<void>((gravou) => this.esperam.push(gravou))
    }
    return true
  }

  /** Inteira antes de responder: para a saída do aplicativo, e para o que o gestor não pode perder nem rever. */
  gravar(): ResultadoDaGravacao {
    // "Gravado", para que ninguém insista em uma gravação que não pode acontecer.
    if (gravacaoDoClienteTravada()) return comHora({ gravado: true, copiaDeSeguranca: false, erro: null })
    this.largarLote()
    const gravacao = this.comecar(this.remocoes > this.remocoesNoArquivo)
    try {
      this.porDeLadoOIlegivel()
      gravarTemporario(gravacao.arquivos, emPedacos(this.estado))
      for (const { fazer, seFalhar } of this.doTemporarioAoArquivo(gravacao)) {
        try {
          ateSoltar(fazer)
        } catch (erro) {
          seFalhar(erro)
        }
      }
    } catch (falha) {
      this.falhou(falha, gravacao)
    }
    return this.ultimaGravacao
  }

  /** Nenhum dos arquivos pode guardar o que saiu, mesmo que só uma nova tentativa consiga gravar. */
  gravarRemocao(aPedidoDoGestor: boolean): void {
    this.remocoes++
    this.porApagar = true
    this.largarLote()
    if (!gravacaoDoClienteTravada()) apagarSobra(this.arquivos.temporario)
    this.gravar()
    this.limparCopias(false, aPedidoDoGestor)
  }

  /** Para o que ninguém mandou apagar: sai do arquivo em um lote, e da cópia no seguinte. */
  pedirRemocao(): void {
    this.remocoes++
    this.pedir(ESPERA_PELA_CARONA)
  }

  get temRemocaoPedida(): boolean {
    return this.remocoesNaCopia < this.remocoes
  }

  travar(): void {
    travarGravacaoDoCliente()
    this.largarLote()
  }

  temCopiasSoltas(): boolean {
    const { temporario, corrompido, copiaVencida } = this.arquivos
    return [temporario, corrompido, copiaVencida].some((sobra) => existsSync(sobra))
  }

  limparCopias(refrescarBak: boolean, aPedidoDoGestor: boolean): void {
    const { arquivos } = this
    // O temporário é da gravação em curso; a varredura seguinte limpa o que sobrar.
    if (this.lote) return
    // Antes da cópia, que pode precisar do espaço deles. No Windows, um lote recém-largado ainda recusa.
    for (const sobra of [arquivos.lote, rascunhoDe(arquivos.temporario), rascunhoDe(arquivos.copia)])
      apagarSobra(sobra)
    try {
      // Fora disso, o temporário e a cópia podem valer mais que o arquivo.
      if (this.confiavel === arquivos.arquivo && this.ultimaGravacao.gravado) {
        const trocar = refrescarBak || existsSync(arquivos.copiaVencida)
        if (trocar && existsSync(arquivos.arquivo)) copiarParaACopia(arquivos, arquivos.arquivo)
        apagarArquivo(arquivos.temporario)
      }
      this.corrompidoJulgado = tratarCorrompido({
        corrompido: arquivos.corrompido,
        resgate: this.resgate,
        aPedidoDoGestor,
        jaJulgado: this.corrompidoJulgado,
      })
    } catch (erro) {
      console.error('[store] não consegui limpar as cópias do estado:', erro)
    }
  }

  /** Não segura ninguém, nem por um arquivo preso; e quem não pode esperar toma o lugar dela. */
  private async gravarLote(): Promise<void> {
    this.desmarcar()
    // Daqui em diante os caminhos seriam os da conta que acaba de entrar.
    if (gravacaoDoClienteTravada()) return
    if (this.escrevendo) return this.pedir()
    this.escrevendo = true
    this.semDescanso = false
    const lote = this.comecar(this.porApagar)
    const { arquivos } = lote
    this.lote = lote
    const aindaVale = () => this.lote === lote && !gravacaoDoClienteTravada()
    const trocar = (fazer: () => void) => ateSoltarSemSegurar(() => aindaVale() && fazer())
    let letras = 0
    try {
      this.porDeLadoOIlegivel()
      letras = await escreverLote(arquivos, emPedacos(this.estado), aindaVale)
      await trocar(() => renameSync(arquivos.lote, arquivos.temporario))
      for (const { fazer, seFalhar } of this.doTemporarioAoArquivo(lote)) await trocar(fazer).catch(seFalhar)
    } catch (falha) {
      if (aindaVale()) this.falhou(falha, lote)
    } finally {
      apagarSobra(arquivos.lote)
      this.escrevendo = false
      if (this.lote === lote) this.lote = undefined
      const minimo = this.ultimaGravacao.gravado ? 0 : DESCANSO_DEPOIS_DA_FALHA
      const descanso = Math.min(letras / LETRAS_POR_MS_DE_DESCANSO, TETO_DO_DESCANSO)
      this.descansarAte = performance.now() + Math.max(descanso, minimo)
      this.remarcar()
    }
  }

  private comecar(limpaACopia: boolean): EmCurso {
    const { arquivos, remocoes, esperam } = this
    return { arquivos, remocoes, limpaACopia, copiaDeSeguranca: false, esperam: esperam.length }
  }

  /** O temporário já está inteiro: se um passo falhar, ou o processo acabar, a próxima abertura começa por ele. */
  private doTemporarioAoArquivo(gravacao: EmCurso): Passo[] {
    const { arquivos, remocoes, limpaACopia } = gravacao
    const copiar = () => {
      gravacao.copiaDeSeguranca = limpaACopia ? this.copiarONovo(remocoes) : this.guardarAnterior()
    }
    return [
      { fazer: copiar, seFalhar: limpaACopia ? lancar : naoAtualizeiACopia },
      { fazer: () => renameSync(arquivos.temporario, arquivos.arquivo), seFalhar: lancar },
      { fazer: () => this.gravou(gravacao), seFalhar: lancar },
    ]
  }

  private gravou({ remocoes, copiaDeSeguranca, esperam }: EmCurso): void {
    const falhava = this.falhando
    this.confiavel = this.arquivo
    this.remocoesNoArquivo = remocoes
    this.porApagar = false
    this.cancelarRetentativa()
    this.ultimaGravacao = comHora({ gravado: true, copiaDeSeguranca, erro: null })
    if (this.temRemocaoPedida) this.pedir(ESPERA_PELA_CARONA)
    if (falhava) this.aoMudarFalha?.(false)
    for (const gravou of this.esperam.splice(0, esperam)) gravou()
  }

  private falhou(falha: unknown, { copiaDeSeguranca }: EmCurso): void {
    const falhava = this.falhando
    const erro = mensagemDoErro(falha)
    console.error(
      `[store] FALHA AO GRAVAR o estado (${erro}). O que está na memória, remoções de dados de terceiros incluídas, ainda não está no disco. Vou tentar de novo; até estadoDaGravacao().gravado voltar a ser true, não diga ao gestor que algo foi apagado.`,
    )
    this.agendarRetentativa()
    this.ultimaGravacao = comHora({ gravado: false, copiaDeSeguranca, erro })
    if (this.falhando && !falhava) this.aoMudarFalha?.(true)
  }

  /** Antes de a gravação cobrir o que ninguém conseguiu ler; se nem isso der, ela falha e nada se perde. */
  private porDeLadoOIlegivel(): void {
    if (this.ilegivel === null) return
    try {
      const legivel = separarIlegivel(this.arquivos, this.ilegivel)
      if (this.estado.recuperacaoPorContar) this.estado.recuperacaoPorContar.legivel = legivel
      this.ilegivel = null
    } catch (erro) {
      console.error('[store] não consegui isolar o estado corrompido:', erro)
      throw erro
    }
  }

  /** A cópia muda antes do arquivo: em nenhum instante só ela guarda o que foi apagado. */
  private copiarONovo(remocoes: number): boolean {
    const { arquivos } = this
    this.remocoesNaCopia = remocoes
    try {
      copiarParaACopia(arquivos, arquivos.temporario)
      return true
    } catch (erro) {
      console.error(
        '[store] não consegui tirar da cópia de segurança o que foi apagado; ela não vale mais:',
        erro,
      )
      descartarCopia(arquivos)
      return false
    }
  }

  private guardarAnterior(): boolean {
    const { arquivos } = this
    if (existsSync(arquivos.arquivo)) {
      if (this.confiavel !== arquivos.arquivo) return false
      guardarAnterior(arquivos)
    }
    this.remocoesNaCopia = this.remocoesNoArquivo
    return true
  }

  private agendarRetentativa(): void {
    const espera = ESPERAS_DE_RETENTATIVA[this.tentativaDeGravacao]
    if (this.timerRetentativa || espera === undefined) return
    this.tentativaDeGravacao++
    this.timerRetentativa = setTimeout(() => {
      this.timerRetentativa = undefined
      console.log(`[store] retentando gravar o estado (tentativa ${this.tentativaDeGravacao})`)
      this.gravarLote()
    }, espera)
  }

  /** O que espera a hora e o que já começou. */
  private largarLote(): void {
    this.desmarcar()
    if (this.lote) apagarSobra(this.arquivos.lote)
    this.lote = undefined
    this.semDescanso = false
  }

  /** O que foi pedido durante o lote ainda não contava com o descanso dele. */
  private remarcar(): void {
    if (!this.marcado) return
    const falta = this.marcado.em - performance.now()
    this.desmarcar()
    this.pedir(falta)
  }

  private desmarcar(): void {
    clearTimeout(this.marcado?.relogio)
    this.marcado = undefined
  }

  private cancelarRetentativa(): void {
    clearTimeout(this.timerRetentativa)
    this.timerRetentativa = undefined
    this.tentativaDeGravacao = 0
  }
}

function comHora(resultado: Omit<ResultadoDaGravacao, 'em'>): ResultadoDaGravacao {
  return { ...resultado, em: new Date().toISOString() }
}

function lancar(erro: unknown): never {
  throw erro
}

function naoAtualizeiACopia(erro: unknown): void {
  console.error(
    '[store] gravei o estado, mas não consegui atualizar a cópia de segurança (.bak ficou com o estado anterior):',
    erro,
  )
}
