import { rename, rm } from 'node:fs/promises'
import { codigoDoErro } from '#main/base/erros'
import { type FichaDoProcesso, ProcessoOculto } from '#main/plataforma/ocultos/processo-oculto'
import { CookiesDaSessao } from './cookies-da-sessao'
import { Filtro, type RegraDaRede } from './filtro'
import { JanelaDeLeitura } from './janela-de-leitura'
import { abrirLeitor, type Leitor } from './leitor'

/** Cada partição aberta é um navegador de uns 200 MB. */
const TETO_DE_ABERTAS = 4

/** Os cookies e o armazenamento de cada dono, cada um na sua pasta e no seu navegador. */
export class Particoes {
  /** Da usada há mais tempo à usada por último. */
  private readonly porPasta = new Map<string, ProcessoOculto<Leitor>>()
  private readonly filtro: Filtro

  constructor(regra: RegraDaRede) {
    this.filtro = new Filtro(regra)
  }

  /** Rejeita quando nenhum navegador abre, ou quando todos os que cabem estão em uso. */
  async abrirJanela(pasta: string): Promise<JanelaDeLeitura> {
    const particao = this.porPasta.get(pasta) ?? new ProcessoOculto(fichaDaParticao(pasta, this.filtro))
    if (particao.estado === 'fechado') this.abrirVaga()
    this.porPasta.delete(pasta)
    this.porPasta.set(pasta, particao)
    this.filtro.esquecerRespostas()
    return JanelaDeLeitura.abrir(await particao.emprestar())
  }

  async apagar(pasta: string): Promise<void> {
    await this.largar(pasta)
    // O Windows demora um instante a soltar os arquivos de um programa que fechou.
    await rm(pasta, { recursive: true, force: true, maxRetries: 5, retryDelay: 500 })
  }

  async mover(de: string, para: string): Promise<void> {
    await Promise.all([this.largar(de), this.apagar(para)])
    await rename(de, para).catch((erro: unknown) => {
      if (codigoDoErro(erro) !== 'ENOENT') throw erro
    })
  }

  private abrirVaga(): void {
    const abertas = [...this.porPasta.values()].filter(({ estado }) => estado !== 'fechado')
    if (abertas.length < TETO_DE_ABERTAS) return
    const ociosa = abertas.find(({ estado }) => estado === 'ocioso')
    if (!ociosa) throw new Error('Há navegadores ocultos demais em uso.')
    void ociosa.fechar()
  }

  private async largar(pasta: string): Promise<void> {
    await this.porPasta.get(pasta)?.fechar()
    this.porPasta.delete(pasta)
  }
}

function fichaDaParticao(pasta: string, filtro: Filtro): FichaDoProcesso<Leitor> {
  const cookies = new CookiesDaSessao()
  return {
    pasta,
    async abrir(lancamento) {
      const leitor = await abrirLeitor(lancamento, filtro)
      await cookies.devolver(leitor.fio)
      return leitor
    },
    antesDeFechar: ({ fio }) => cookies.guardar(fio),
  }
}
