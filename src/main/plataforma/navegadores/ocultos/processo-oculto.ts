import { ignorar } from '#main/base/erros'
import { dentroDoPrazo } from '#main/base/prazo'
import { estaSaindo } from '#main/plataforma/ciclo/ciclo'
import { noPrimeiroQueServe, PRAZO_DO_NAVEGADOR } from '#main/plataforma/navegadores/lancamento'
import { marcarParaOFreio } from './freio'
import { apagarRastro, argumentoDoRastro, deixarRastro, encerrarPeloRastro } from './sobras'
import { type Vigiado, vigiar } from './vigia'

/** O que se precisa de um navegador aberto, seja quem for que fale com ele. */
export type Aberto = Vigiado & { saiu: Promise<unknown>; fechar(): Promise<void> }

export type Lancamento = { programa: string; argumentos: string[]; rastro: string }

type FichaDoProcesso<Contexto> = {
  /** Se falhar ou demorar, este programa não serve. */
  abrir(lancamento: Lancamento): Promise<Contexto>
  antesDeFechar?(contexto: Contexto): Promise<void>
}

export type Emprestimo<Contexto> = { contexto: Contexto; devolver(): void }

type Processo<Contexto> = { contexto: Contexto; rastro: string }
type Vida<Contexto> = {
  processo: Promise<Processo<Contexto>>
  usos: number
  ocio?: NodeJS.Timeout
  desmarcar(): void
}

const OCIO_ATE_FECHAR = 45_000
const PRAZO_DA_DESPEDIDA = 2_000
const PRAZO_PARA_FECHAR = 10_000

/** Com este teto, uma página que come memória derruba só a aba dela. */
const ARGUMENTOS = ['--js-flags=--max-old-space-size=512', '--lang=pt-BR']

/** Um navegador além do principal: abre no primeiro empréstimo e fecha no ócio, no freio, no teto ou na saída. */
export class ProcessoOculto<Contexto extends Aberto> {
  private vida: Vida<Contexto> | undefined
  private fechamento: Promise<void> = Promise.resolve()

  constructor(private readonly ficha: FichaDoProcesso<Contexto>) {}

  get estado(): 'fechado' | 'ocioso' | 'em-uso' {
    if (!this.vida) return 'fechado'
    return this.vida.usos > 0 ? 'em-uso' : 'ocioso'
  }

  /** Rejeita quando nenhum navegador abre, ou quando o freio chega antes dele. */
  async emprestar(): Promise<Emprestimo<Contexto>> {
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

  /** Para mexer no perfil: o próximo empréstimo espera também por isto. */
  comEleFechado(mexer: () => Promise<unknown>): Promise<unknown> {
    const mexida = this.fechar().then(mexer)
    this.fechamento = mexida.then(ignorar, ignorar)
    return mexida
  }

  private nascer(): Vida<Contexto> {
    const vida: Vida<Contexto> = {
      processo: this.fechamento.then(() => abrirOPrimeiroQueServe(this.ficha)),
      usos: 0,
      desmarcar: marcarParaOFreio({ fechar: () => this.fechar() }),
    }
    const acabar = () => void (vida === this.vida && this.fechar())
    vida.processo.then(async ({ contexto }) => {
      const pararDeVigiar = vigiar(contexto, acabar)
      await contexto.saiu
      pararDeVigiar()
      acabar()
    }, acabar)
    return vida
  }
}

async function abrirOPrimeiroQueServe<Contexto>(
  ficha: FichaDoProcesso<Contexto>,
): Promise<Processo<Contexto>> {
  const processo = await noPrimeiroQueServe(async (programa) => {
    const rastro = await deixarRastro()
    try {
      const argumentos = [...ARGUMENTOS, argumentoDoRastro(rastro)]
      const contexto = await dentroDoPrazo(ficha.abrir({ programa, argumentos, rastro }), PRAZO_DO_NAVEGADOR)
      if (!contexto) throw new Error('Ele não atendeu no prazo.')
      return { contexto, rastro }
    } catch (erro) {
      await encerrarPeloRastro([rastro]).catch(ignorar)
      throw erro
    }
  })
  if (!processo) throw new Error('Nenhum navegador deste computador abriu.')
  return processo
}

async function encerrar<Contexto extends Aberto>(
  { contexto, rastro }: Processo<Contexto>,
  ficha: FichaDoProcesso<Contexto>,
): Promise<void> {
  if (ficha.antesDeFechar)
    await dentroDoPrazo(ficha.antesDeFechar(contexto), PRAZO_DA_DESPEDIDA).catch(ignorar)
  const fechou = (await dentroDoPrazo(contexto.fechar(), PRAZO_PARA_FECHAR).catch(() => null)) !== null
  await (fechou ? apagarRastro(rastro) : encerrarPeloRastro([rastro]))
}
