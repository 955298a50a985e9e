import { copyFileSync, existsSync, linkSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { apagarSobra, lerArquivo } from '#main/base/arquivos-do-cliente'
import { mensagemDoErro } from '#main/base/erros'
import { gravacaoDoClienteTravada, travarGravacaoDoCliente } from '#main/base/trava'
import type { State } from './estado'
import { estadoDe, estadoInicial } from './estado-do-disco'
import { tratarCorrompido } from './resgate'

export type ResultadoDaGravacao = {
  gravado: boolean
  /** `false`: a cópia de segurança ainda guarda um estado mais antigo que o anterior. */
  copiaDeSeguranca: boolean
  erro: string | null
  em: string | null
}

export type OndeFica = (nome: string) => string

const ATRASO_DO_LOTE = 400
const ESPERAS_DE_RETENTATIVA = [2_000, 10_000, 30_000]

/** O arquivo de estado: leitura, gravação em lote, novas tentativas e cópia de segurança. */
export class Gravacao {
  readonly estado: State
  ultimaGravacao: ResultadoDaGravacao = { gravado: true, copiaDeSeguranca: true, erro: null, em: null }

  private timerGravacao?: NodeJS.Timeout
  private timerRetentativa?: NodeJS.Timeout
  private tentativaDeGravacao = 0
  /** Só o que este processo leu inteiro, ou gravou, vira cópia de segurança; na troca de conta o arquivo é outro. */
  private confiavel: string | null = null
  private copiaGuardaRemovidos = false
  private corrompidoJulgado: string | null = null

  constructor(private readonly ondeFica: OndeFica) {
    const lido = this.ler(this.arquivo)
    if (lido !== 'ilegivel') {
      if (lido !== 'ausente') this.confiavel = this.arquivo
      this.estado = lido === 'ausente' ? estadoInicial() : lido
      return
    }
    console.error('[store] estado corrompido movido para .corrompido — tentando o backup')
    const copia = this.ler(this.copia)
    this.estado = typeof copia === 'string' ? estadoInicial() : copia
    // Já: se o processo acabasse antes, a próxima abertura leria de novo o arquivo estragado.
    this.gravar()
  }

  // Refeitos a cada uso: a conta ativa pode mudar com o processo de pé.
  get arquivo(): string {
    return this.ondeFica('talvim-state.json')
  }

  get resgate(): string {
    return this.ondeFica('talvim-resgate.json')
  }

  private get copia(): string {
    return `${this.arquivo}.bak`
  }

  private get corrompido(): string {
    return `${this.arquivo}.corrompido`
  }

  pedir(): void {
    if (gravacaoDoClienteTravada() || this.timerGravacao) return
    this.timerGravacao = setTimeout(() => this.gravar(), ATRASO_DO_LOTE)
  }

  gravar(): ResultadoDaGravacao {
    // "Gravado", para que ninguém insista em uma gravação que não pode acontecer.
    if (gravacaoDoClienteTravada()) return comHora({ gravado: true, copiaDeSeguranca: false, erro: null })
    this.cancelarLote()
    const temporario = `${this.arquivo}.tmp`
    let copiaDeSeguranca = false
    try {
      mkdirSync(dirname(temporario), { recursive: true })
      // Sem o flush, uma queda de energia pode deixar vazios o arquivo e a cópia.
      writeFileSync(temporario, JSON.stringify(this.estado, null, 2), { flush: true })
      this.separarIlegivel()
      copiaDeSeguranca = this.copiarAnterior()
      renameSync(temporario, this.arquivo)
      this.confiavel = this.arquivo
      this.cancelarRetentativa()
      this.ultimaGravacao = comHora({ gravado: true, copiaDeSeguranca, erro: null })
      if (this.copiaGuardaRemovidos) {
        this.copiaGuardaRemovidos = false
        this.limparCopias(true, false)
      }
    } catch (falha) {
      apagarSobra(temporario)
      const erro = mensagemDoErro(falha)
      console.error(
        `[store] FALHA AO GRAVAR o estado (${erro}). O que está na memória, remoções de dados de terceiros incluídas, ainda não está no disco. Vou tentar de novo; até estadoDaGravacao().gravado voltar a ser true, não diga ao gestor que algo foi apagado.`,
      )
      this.agendarRetentativa()
      this.ultimaGravacao = comHora({ gravado: false, copiaDeSeguranca, erro })
    }
    return this.ultimaGravacao
  }

  /** Nem o arquivo nem a cópia podem guardar o que saiu, mesmo que só uma nova tentativa consiga gravar. */
  gravarRemocao(corrompidoAPedido: boolean): void {
    this.copiaGuardaRemovidos = !this.gravar().gravado
    this.limparCopias(true, corrompidoAPedido)
  }

  travar(): void {
    travarGravacaoDoCliente()
    this.cancelarLote()
  }

  temCopiasSoltas(): boolean {
    return existsSync(`${this.arquivo}.tmp`) || existsSync(this.corrompido)
  }

  limparCopias(refrescarBak: boolean, corrompidoAPedido: boolean): void {
    try {
      if (refrescarBak && this.confiavel === this.arquivo && existsSync(this.arquivo))
        copiarInteiro(this.arquivo, this.copia)
      for (const alvo of [this.arquivo, this.copia]) rmSync(`${alvo}.tmp`, { force: true })
      this.corrompidoJulgado = tratarCorrompido({
        corrompido: this.corrompido,
        resgate: this.resgate,
        aPedidoDoGestor: corrompidoAPedido,
        jaJulgado: this.corrompidoJulgado,
      })
    } catch (erro) {
      console.error('[store] não consegui limpar as cópias do estado:', erro)
    }
  }

  private ler(caminho: string): State | 'ausente' | 'ilegivel' {
    const leitura = lerArquivo(caminho)
    if (leitura.estado === 'ausente') return 'ausente'
    const estado = leitura.estado === 'lido' ? estadoDe(leitura.valor) : null
    if (estado) return estado
    console.error(
      `[store] ${caminho} ilegível:`,
      leitura.estado === 'ilegivel' ? leitura.erro : 'não é um estado',
    )
    return 'ilegivel'
  }

  /** Antes de a gravação cobrir o que ninguém conseguiu ler; se nem isso der, ela falha e nada se perde. */
  private separarIlegivel(): void {
    if (this.confiavel === this.arquivo || !existsSync(this.arquivo)) return
    try {
      copiarOuMover(this.arquivo, this.corrompido)
    } catch (erro) {
      console.error('[store] não consegui isolar o estado corrompido:', erro)
      throw erro
    }
  }

  private copiarAnterior(): boolean {
    if (!existsSync(this.arquivo)) return true
    if (this.confiavel !== this.arquivo) return false
    try {
      guardarAnterior(this.arquivo, this.copia)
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

  private cancelarLote(): void {
    clearTimeout(this.timerGravacao)
    this.timerGravacao = undefined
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

/** Movido, um fim no meio pareceria "nunca houve estado"; só se move o que não se deixa copiar. */
function copiarOuMover(de: string, para: string): void {
  try {
    copyFileSync(de, para)
  } catch {
    renameSync(de, para)
  }
}

/** A gravação troca o arquivo, nunca o conteúdo dele: um segundo nome guarda o anterior sem copiar nada. */
function guardarAnterior(arquivo: string, copia: string): void {
  try {
    rmSync(`${copia}.tmp`, { force: true })
    linkSync(arquivo, `${copia}.tmp`)
    renameSync(`${copia}.tmp`, copia)
  } catch {
    // Há discos que não têm segundo nome.
    copiarInteiro(arquivo, copia)
  }
}

/** Um disco que enche no meio não pode deixar pela metade a única cópia. */
function copiarInteiro(de: string, para: string): void {
  copyFileSync(de, `${para}.tmp`)
  renameSync(`${para}.tmp`, para)
}
