import { existsSync, rmSync } from 'node:fs'
import { apagarSobra } from '#main/base/arquivos-do-cliente'
import { mensagemDoErro } from '#main/base/erros'
import { renomear } from '#main/base/insistir'
import { gravacaoDoClienteTravada, travarGravacaoDoCliente } from '#main/base/trava'
import { abrirEstado } from './abertura'
import {
  type ArquivosDoEstado,
  arquivosDoEstado,
  copiarParaACopia,
  descartarCopia,
  gravarTemporario,
  guardarAnterior,
  type Passos,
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

const ATRASO_DO_LOTE = 400
const ESPERAS_DE_RETENTATIVA = [2_000, 10_000, 30_000]

/** O arquivo de estado: leitura, gravação em lote, novas tentativas e cópia de segurança. */
export class Gravacao {
  readonly estado: State
  ultimaGravacao: ResultadoDaGravacao = { gravado: true, copiaDeSeguranca: true, erro: null, em: null }
  aoMudarFalha?: (falhando: boolean) => void

  private timerGravacao?: NodeJS.Timeout
  private emCurso?: { passos: Passos; proximo: NodeJS.Immediate }
  private timerRetentativa?: NodeJS.Timeout
  private tentativaDeGravacao = 0
  /** Só o que este processo leu inteiro, ou gravou, vira cópia de segurança; na troca de conta o arquivo é outro. */
  private confiavel: string | null = null
  private ilegivel: string | null
  /** Contadas, porque uma remoção pode vir no meio de uma gravação que ainda leva o que saiu. */
  private remocoes = 0
  private remocoesGravadas = 0
  private ultimaGravacaoDeRotina = Number.NEGATIVE_INFINITY
  private corrompidoJulgado: string | null = null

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

  pedir(): void {
    if (gravacaoDoClienteTravada() || this.timerGravacao) return
    this.timerGravacao = setTimeout(() => this.gravarAosPoucos(), ATRASO_DO_LOTE)
  }

  gravar(): ResultadoDaGravacao {
    // "Gravado", para que ninguém insista em uma gravação que não pode acontecer.
    if (gravacaoDoClienteTravada()) return comHora({ gravado: true, copiaDeSeguranca: false, erro: null })
    this.cancelarLote()
    const passos = this.passosDaGravacao()
    while (!passos.next().done);
    return this.ultimaGravacao
  }

  /** Nenhum dos arquivos pode guardar o que saiu, mesmo que só uma nova tentativa consiga gravar. */
  gravarRemocao(corrompidoAPedido: boolean): void {
    this.remocoes++
    this.cancelarLote()
    if (!gravacaoDoClienteTravada()) apagarSobra(this.arquivos.temporario)
    this.gravar()
    this.limparCopias(false, corrompidoAPedido)
  }

  /** Para a remoção que um estranho provoca quantas vezes quiser: logo depois de uma gravação, ela espera o lote. */
  gravarRemocaoFrequente(): void {
    this.remocoes++
    if (performance.now() - this.ultimaGravacaoDeRotina < ATRASO_DO_LOTE) this.pedir()
    else this.gravarAosPoucos()
  }

  travar(): void {
    travarGravacaoDoCliente()
    this.cancelarLote()
  }

  temCopiasSoltas(): boolean {
    const { temporario, corrompido, copiaVencida } = this.arquivos
    return [temporario, corrompido, copiaVencida].some((sobra) => existsSync(sobra))
  }

  limparCopias(refrescarBak: boolean, corrompidoAPedido: boolean): void {
    const { arquivos } = this
    // O temporário é da gravação em curso; a varredura seguinte limpa o que sobrar.
    if (this.emCurso) return
    try {
      // Fora disso, o temporário e a cópia podem valer mais que o arquivo.
      if (this.confiavel === arquivos.arquivo && this.ultimaGravacao.gravado) {
        const trocar = refrescarBak || existsSync(arquivos.copiaVencida)
        if (trocar && existsSync(arquivos.arquivo)) copiarParaACopia(arquivos, arquivos.arquivo)
        rmSync(arquivos.temporario, { force: true })
      }
      for (const destino of [arquivos.temporario, arquivos.copia])
        rmSync(rascunhoDe(destino), { force: true })
      this.corrompidoJulgado = tratarCorrompido({
        corrompido: arquivos.corrompido,
        resgate: this.resgate,
        aPedidoDoGestor: corrompidoAPedido,
        jaJulgado: this.corrompidoJulgado,
      })
    } catch (erro) {
      console.error('[store] não consegui limpar as cópias do estado:', erro)
    }
  }

  /** Um histórico longo leva várias voltas do laço de eventos, e as conversas seguem entre uma e outra. */
  private gravarAosPoucos(): void {
    clearTimeout(this.timerGravacao)
    this.timerGravacao = undefined
    // Se cada lote recomeçasse a gravação em curso, em um pico nenhuma terminaria.
    if (this.emCurso) this.pedir()
    else this.darUmPasso(this.passosDaGravacao())
  }

  private darUmPasso(passos: Passos): void {
    this.emCurso = undefined
    const { done: acabou } = gravacaoDoClienteTravada() ? passos.return() : passos.next()
    if (acabou) this.ultimaGravacaoDeRotina = performance.now()
    else this.emCurso = { passos, proximo: setImmediate(() => this.darUmPasso(passos)) }
  }

  private *passosDaGravacao(): Passos {
    const { arquivos, falhando: falhava, remocoes } = this
    let copiaDeSeguranca = false
    try {
      this.porDeLadoOIlegivel()
      yield* gravarTemporario(arquivos, emPedacos(this.estado))
      copiaDeSeguranca = remocoes > this.remocoesGravadas ? this.copiarONovo() : this.copiarOAnterior()
      // Se falhar, o temporário fica: a próxima abertura começa por ele.
      renomear(arquivos.temporario, arquivos.arquivo)
      this.confiavel = arquivos.arquivo
      this.remocoesGravadas = remocoes
      this.cancelarRetentativa()
      this.ultimaGravacao = comHora({ gravado: true, copiaDeSeguranca, erro: null })
    } catch (falha) {
      const erro = mensagemDoErro(falha)
      console.error(
        `[store] FALHA AO GRAVAR o estado (${erro}). O que está na memória, remoções de dados de terceiros incluídas, ainda não está no disco. Vou tentar de novo; até estadoDaGravacao().gravado voltar a ser true, não diga ao gestor que algo foi apagado.`,
      )
      this.agendarRetentativa()
      this.ultimaGravacao = comHora({ gravado: false, copiaDeSeguranca, erro })
    }
    if (this.falhando !== falhava) this.aoMudarFalha?.(this.falhando)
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
  private copiarONovo(): boolean {
    const { arquivos } = this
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

  private copiarOAnterior(): boolean {
    if (!existsSync(this.arquivo)) return true
    if (this.confiavel !== this.arquivo) return false
    try {
      guardarAnterior(this.arquivos)
      return true
    } catch (erro) {
      console.error(
        '[store] gravei o estado, mas não consegui atualizar a cópia de segurança (.bak ficou com o estado anterior):',
        erro,
      )
      return false
    }
  }

  private agendarRetentativa(): void {
    const espera = ESPERAS_DE_RETENTATIVA[this.tentativaDeGravacao]
    if (this.timerRetentativa || espera === undefined) return
    this.tentativaDeGravacao++
    this.timerRetentativa = setTimeout(() => {
      this.timerRetentativa = undefined
      console.log(`[store] retentando gravar o estado (tentativa ${this.tentativaDeGravacao})`)
      this.gravar()
    }, espera)
  }

  /** O que espera a hora e o que já começou. */
  private cancelarLote(): void {
    clearTimeout(this.timerGravacao)
    this.timerGravacao = undefined
    clearImmediate(this.emCurso?.proximo)
    this.emCurso?.passos.return()
    this.emCurso = undefined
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
