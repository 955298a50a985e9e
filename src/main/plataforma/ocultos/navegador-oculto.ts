import { basename, join } from 'node:path'
import type { BrowserContext } from 'playwright-core'
import { mensagemDoErro } from '#main/base/erros'
import { dentroDoPrazo } from '#main/base/prazo'
import { estaSaindo } from '#main/plataforma/ciclo'
import { lancarNavegador, type OpcoesDoLancamento } from '#main/plataforma/lancamento'
import { navegadoresInstalados } from '#main/plataforma/navegador-instalado'
import { marcarParaOFreio } from './freio'
import { apagarRastro, argumentoDoRastro, deixarRastro, encerrarPeloRastro } from './sobras'

export type FichaDoOculto = {
  /** Cada programa tem o seu perfil aqui dentro: um navegador recusa ou estraga o de outro. */
  pasta: string
  /** Perguntadas a cada abertura. */
  opcoes(): OpcoesDoLancamento | Promise<OpcoesDoLancamento>
  /** Antes do primeiro empréstimo; se falhar, este programa não serve. */
  preparar?(contexto: BrowserContext): Promise<void>
  antesDeFechar?(contexto: BrowserContext): Promise<void>
}

/** `contexto` é o do perfil; `contexto.browser()` abre outros, que não guardam nada. */
export type Emprestimo = { contexto: BrowserContext; devolver(): void }

type Processo = { contexto: BrowserContext; rastro: string }
type Vida = { processo: Promise<Processo>; usos: number; ocio?: NodeJS.Timeout; desmarcar(): void }

const OCIO_ATE_FECHAR = 45_000
const PRAZO_DO_PREPARO = 30_000
const PRAZO_DA_DESPEDIDA = 2_000
const PRAZO_PARA_FECHAR = 10_000

/** Com este teto, uma página que come memória derruba só a aba dela. */
const ARGUMENTOS = ['--js-flags=--max-old-space-size=512', '--lang=pt-BR']

/** Um que não serve pode levar o prazo inteiro para dizer isso: não a cada abertura. */
let oQueServiu: string | undefined

/** Um navegador sem janela: abre no primeiro empréstimo e fecha no ócio, no freio ou com o aplicativo. */
export class NavegadorOculto {
  private vida: Vida | undefined
  private fechamento: Promise<void> = Promise.resolve()

  constructor(private readonly ficha: FichaDoOculto) {}

  get estado(): 'fechado' | 'ocioso' | 'em-uso' {
    if (!this.vida) return 'fechado'
    return this.vida.usos > 0 ? 'em-uso' : 'ocioso'
  }

  /** Rejeita quando nenhum navegador abre, ou quando o freio chega antes dele. */
  async emprestar(): Promise<Emprestimo> {
    if (estaSaindo()) throw new Error('O aplicativo está fechando.')
    this.vida ??= this.nascer()
    const { vida } = this
    vida.usos++
    clearTimeout(vida.ocio)
    const { contexto } = await vida.processo
    if (vida !== this.vida) throw new Error('O navegador foi fechado.')

    let devolvido = false
    const devolver = () => {
      if (devolvido || vida !== this.vida) return
      devolvido = true
      if (--vida.usos === 0) vida.ocio = setTimeout(() => void this.fechar(), OCIO_ATE_FECHAR).unref()
    }
    return { contexto, devolver }
  }

  /** Nunca rejeita. O próximo empréstimo abre outro, depois de este soltar o perfil. */
  fechar(): Promise<void> {
    const { vida } = this
    if (!vida) return this.fechamento
    this.vida = undefined
    clearTimeout(vida.ocio)
    this.fechamento = vida.processo
      .then((processo) => encerrar(processo, this.ficha), ignorar)
      .catch((erro: unknown) => console.error('[navegador] um navegador oculto não fechou:', erro))
      .finally(vida.desmarcar)
    return this.fechamento
  }

  private nascer(): Vida {
    const vida: Vida = {
      processo: this.fechamento.then(() => abrirOPrimeiroQueServe(this.ficha)),
      usos: 0,
      desmarcar: marcarParaOFreio({ fechar: () => this.fechar() }),
    }
    const morreu = () => void (vida === this.vida && this.fechar())
    vida.processo.then(({ contexto }) => contexto.once('close', morreu), morreu)
    return vida
  }
}

async function abrirOPrimeiroQueServe(ficha: FichaDoOculto): Promise<Processo> {
  const programas = navegadoresInstalados().sort(
    (a, b) => Number(b === oQueServiu) - Number(a === oQueServiu),
  )
  for (const programa of programas) {
    const rastro = await deixarRastro()
    try {
      const contexto = await abrir(programa, rastro, ficha)
      oQueServiu = programa
      return { contexto, rastro }
    } catch (erro) {
      console.error(`[navegador] ${programa} não abriu oculto:`, mensagemDoErro(erro))
      await encerrarPeloRastro([rastro]).catch(ignorar)
    }
  }
  throw new Error('Nenhum navegador deste computador abriu.')
}

async function abrir(programa: string, rastro: string, ficha: FichaDoOculto): Promise<BrowserContext> {
  const { args = [], ...opcoes } = await ficha.opcoes()
  const contexto = await lancarNavegador(programa, join(ficha.pasta, basename(programa, '.exe')), {
    headless: true,
    // O bloqueio de janelas novas, que o playwright tira, fica.
    ignoreDefaultArgs: ['--enable-automation', '--disable-popup-blocking'],
    ...opcoes,
    args: [...ARGUMENTOS, ...args, argumentoDoRastro(rastro)],
  })
  if (ficha.preparar && (await dentroDoPrazo(ficha.preparar(contexto), PRAZO_DO_PREPARO)) === null)
    throw new Error('Ele abriu, mas não aceita comandos.')
  return contexto
}

async function encerrar({ contexto, rastro }: Processo, ficha: FichaDoOculto): Promise<void> {
  if (ficha.antesDeFechar)
    await dentroDoPrazo(ficha.antesDeFechar(contexto), PRAZO_DA_DESPEDIDA).catch(ignorar)
  const fechou = (await dentroDoPrazo(contexto.close(), PRAZO_PARA_FECHAR).catch(() => null)) !== null
  await (fechou ? apagarRastro(rastro) : encerrarPeloRastro([rastro]))
}

function ignorar(): void {}
