import { existsSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { setTimeout as esperar } from 'node:timers/promises'
import { ProcessoOculto } from '#main/plataforma/navegadores/ocultos/processo-oculto'
import { apagarDoNavegador } from '#main/plataforma/navegadores/ocultos/sobras'
import { CookiesDaSessao } from './cookies-da-sessao'
import { Filtro, type RegraDaRede } from './filtro'
import { JanelaDeLeitura, type Responder } from './janela-de-leitura'
import { abrirLeitor, type Leitor } from './leitor'

type DoDono = { processo: ProcessoOculto<Leitor>; cookies: CookiesDaSessao }

/** Cada partição aberta é um navegador de uns 200 MB. */
const TETO_DE_ABERTAS = 4
const ESPERAS_PARA_MOVER = [200, 400, 800, 1_600]

/** Os cookies e o armazenamento de cada dono, cada um na sua pasta e no seu navegador. */
export class Particoes {
  /** Da usada há mais tempo à usada por último. */
  private readonly porPasta = new Map<string, DoDono>()
  private readonly filtro: Filtro

  constructor(regra: RegraDaRede) {
    this.filtro = new Filtro(regra)
  }

  /** Rejeita quando nenhum navegador abre, ou quando todos os que cabem estão em uso. */
  async abrirJanela(pasta: string, responder?: Responder): Promise<JanelaDeLeitura> {
    const { processo } = this.usar(pasta)
    if (processo.estado === 'fechado') this.abrirVaga()
    this.filtro.esquecerRespostas()
    return JanelaDeLeitura.abrir(await processo.emprestar(), responder)
  }

  async apagar(pasta: string): Promise<void> {
    const { processo, cookies } = this.usar(pasta)
    await processo.comEleFechado(() => {
      cookies.trocarPor([])
      return apagarDoNavegador(pasta)
    })
  }

  /** A janela que for pedida para o dono novo espera os logins chegarem. */
  async mover(de: string, para: string): Promise<void> {
    if (de === para) return
    const [antigo, novo] = [this.usar(de), this.usar(para)]
    const soltou = antigo.processo.fechar()
    await novo.processo.comEleFechado(async () => {
      await Promise.all([soltou, apagarDoNavegador(para)])
      novo.cookies.trocarPor(antigo.cookies.trocarPor([]))
      if (existsSync(de)) await moverPasta(de, para, ESPERAS_PARA_MOVER)
    })
  }

  private usar(pasta: string): DoDono {
    const doDono = this.porPasta.get(pasta) ?? criarParticao(pasta, this.filtro)
    this.porPasta.delete(pasta)
    this.porPasta.set(pasta, doDono)
    return doDono
  }

  private abrirVaga(): void {
    const processos = [...this.porPasta.values()].map(({ processo }) => processo)
    const abertas = processos.filter(({ estado }) => estado !== 'fechado')
    if (abertas.length < TETO_DE_ABERTAS) return
    const ociosa = abertas.find(({ estado }) => estado === 'ocioso')
    if (!ociosa) throw new Error('Há navegadores ocultos demais em uso.')
    void ociosa.fechar()
  }
}

function criarParticao(pasta: string, filtro: Filtro): DoDono {
  const cookies = new CookiesDaSessao()
  const processo = new ProcessoOculto<Leitor>({
    async abrir(lancamento) {
      const leitor = await abrirLeitor(lancamento, { pasta, filtro })
      await cookies.devolver(leitor.fio)
      return leitor
    },
    antesDeFechar: ({ fio }) => cookies.guardar(fio),
  })
  return { processo, cookies }
}

/** No Windows, os processos de um navegador que fechou ainda seguram a pasta por um instante. */
const moverPasta = (de: string, para: string, [espera, ...outras]: number[]): Promise<void> =>
  rename(de, para).catch(async (erro: unknown) => {
    if (espera === undefined) throw erro
    await esperar(espera)
    return moverPasta(de, para, outras)
  })
