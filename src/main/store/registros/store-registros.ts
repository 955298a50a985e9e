import { existsSync } from 'node:fs'
import { Raia } from '#main/base/raia'
import type { MudancaNosMeses } from '#main/store/estado/estado'
import type { OndeFica } from '#main/store/estado/gravacao'
import { StoreBase } from '#main/store/estado/store-base'
import type { DailyReport } from '#shared/mensagens'
import { chaveDoRegistro, diaEstaNoEstado, proximaLeva, semRepetidos } from './meses'
import { alcanca, rastrosDaMudanca, refazer } from './mudancas'
import {
  acrescentar,
  apagarIlegiveis,
  apagarTemporarios,
  lerDia,
  mesesGuardados,
  mesesPorComprimir,
  mesTem,
  regravarMes,
} from './pasta'
import { montarRelatorio, registrosDoDia } from './relatorio'

/** O registro de atividades: os últimos dias no estado, e o resto em um arquivo por mês. */
export class StoreDosRegistros extends StoreBase {
  /** Quem grava nos meses. */
  private readonly raia = new Raia(Number.POSITIVE_INFINITY)

  constructor(private readonly ondeFicam: OndeFica) {
    super(ondeFicam)
  }

  /** Só o que está no estado: basta para o dia que acaba de acabar. */
  buildDailyReport(id: string, data: string): DailyReport {
    return montarRelatorio(this.state.logs, id, data)
  }

  /** De qualquer dia. */
  async lerRelatorio(id: string, data: string): Promise<DailyReport> {
    const { logs, mudancasNosMeses } = this.state
    const porArquivar = (mes: string) => logs.some(({ at }) => at.startsWith(mes))
    const lidos = await lerDia(this.pastaDosMeses, data, porArquivar).catch((erro: unknown) => {
      if (diaEstaNoEstado(data, Date.now())) return []
      throw erro
    })
    // O que foi para os meses durante a leitura faltaria, e o que foi apagado deles apareceria.
    if (logs !== this.state.logs || mudancasNosMeses !== this.state.mudancasNosMeses)
      return this.lerRelatorio(id, data)
    const antigos = mudancasNosMeses.reduce(
      (registros, mudanca) =>
        registros.flatMap((registro) => refazer(mudanca, registro, this.state.messages)),
      lidos,
    )
    return montarRelatorio(semRepetidos([...antigos, ...registrosDoDia(logs, data)]), id, data)
  }

  /** De tempos em tempos: o que ficou antigo sai do estado, um mês por vez. */
  arquivarRegistros(): Promise<void> {
    return this.raia.entrar(async () => {
      if (!(await this.mudarMeses())) return
      const pasta = this.pastaDosMeses
      const antes = this.state.logs
      try {
        for (let leva = this.proximaLeva(); leva; leva = this.proximaLeva()) {
          const { mes, registros } = leva
          await acrescentar(pasta, mes, registros)
          // Pela chave: o que deu lugar a outro enquanto o mês era gravado também sai, e muda no mês depois.
          const levados = new Set(registros.map(chaveDoRegistro))
          this.state.logs = this.state.logs.filter(
            (registro) => !registro.at.startsWith(mes) || !levados.has(chaveDoRegistro(registro)),
          )
        }
      } finally {
        // No fim, e não a cada mês: na primeira vez o estado ainda é enorme.
        if (this.state.logs !== antes) this.save()
      }
      for (const mes of mesesPorComprimir(pasta)) if (!this.temMudanca()) await regravarMes(pasta, mes)
    })
  }

  /** `false`: o disco ainda guarda o que saiu. Nenhum relatório o mostra, e a próxima vez tenta de novo. */
  async terminarNosMeses(): Promise<boolean> {
    const terminou = !this.temMudanca() || (await this.raia.entrar(() => this.mudarMeses()))
    return terminou && this.estadoDaGravacao().gravado
  }

  /** Quem chama grava o estado em seguida. */
  protected anotarParaOsMeses(...mudancas: MudancaNosMeses[]): void {
    if (!this.raia.ocupada && !existsSync(this.pastaDosMeses)) return
    this.state.mudancasNosMeses = [...this.state.mudancasNosMeses, ...mudancas]
  }

  private get pastaDosMeses(): string {
    return this.ondeFicam('registros')
  }

  private temMudanca(): boolean {
    return this.state.mudancasNosMeses.length > 0
  }

  /** Com uma mudança anotada ninguém entra: ela mudaria também o que veio depois dela, e alguém espera por ela. */
  private proximaLeva(): ReturnType<typeof proximaLeva> {
    return this.temMudanca() ? null : proximaLeva(this.state.logs, Date.now())
  }

  /** Uma de cada vez, até o último mês: duas trocas de id refeitas fora da ordem dariam em outra. */
  private async mudarMeses(): Promise<boolean> {
    try {
      apagarTemporarios(this.pastaDosMeses)
      for (let [mudanca] = this.state.mudancasNosMeses; mudanca; [mudanca] = this.state.mudancasNosMeses) {
        // Sem a anotação no disco, uma queda no meio deixaria alguns meses por mudar, e ninguém saberia.
        if (!this.estadoDaGravacao().gravado) return false
        await this.mudarCadaMes(mudanca)
        this.state.mudancasNosMeses = this.state.mudancasNosMeses.slice(1)
        this.gravarRemocao()
      }
      return true
    } catch (erro) {
      console.error('[registros] não terminei de mudar os meses guardados; vou tentar de novo:', erro)
      return false
    }
  }

  private async mudarCadaMes(mudanca: MudancaNosMeses): Promise<void> {
    const pasta = this.pastaDosMeses
    const rastros = rastrosDaMudanca(mudanca)
    for (const mes of mesesGuardados(pasta)) {
      if (!alcanca(mudanca, mes) || (rastros && !(await mesTem(pasta, mes, rastros)))) continue
      await regravarMes(pasta, mes, {
        refazer: (registro) => refazer(mudanca, registro, this.state.messages),
        semEstragadas: mudanca.tipo !== 'trocar-id',
      })
    }
    if (mudanca.tipo === 'esquecer' && mudanca.aPedidoDoGestor) apagarIlegiveis(pasta)
  }
}
