import { gravacaoDoClienteTravada } from '#main/base/trava'
import type { State } from './estado'
import { Gravacao, type OndeFica, type Recuperacao, type ResultadoDaGravacao } from './gravacao'

/** O chão de todo assunto do store: o estado com a gravação dele. */
export class StoreBase {
  readonly state: State
  private readonly gravacao: Gravacao

  constructor(ondeFica: OndeFica) {
    this.gravacao = new Gravacao(ondeFica)
    this.state = this.gravacao.estado
  }

  get file(): string {
    return this.gravacao.arquivo
  }

  get resgate(): string {
    return this.gravacao.resgate
  }

  save(): void {
    this.gravacao.pedir()
  }

  /** Para o que o gestor mudou, ou um cliente já ouviu: perdido em uma queda, ninguém o repetiria. */
  protected salvarLogo(): void {
    this.gravacao.pedirLogo()
  }

  gravarAgora(): ResultadoDaGravacao {
    return this.gravacao.gravar()
  }

  noDisco(): Promise<true> {
    return this.gravacao.noDisco()
  }

  /** Quem avisa o gestor de que algo saiu do disco lê daqui, e não da contagem da remoção. */
  estadoDaGravacao(): ResultadoDaGravacao {
    return this.gravacao.ultimaGravacao
  }

  gravacaoFalhando(): boolean {
    return this.gravacao.falhando
  }

  /** Quando a gravação passa a falhar seguidamente, e quando volta. */
  aoMudarFalhaDeGravacao(ouvinte: (falhando: boolean) => void): void {
    this.gravacao.aoMudarFalha = ouvinte
  }

  recuperacao(): Recuperacao | null {
    return this.gravacao.recuperacao
  }

  recuperacaoContada(): void {
    this.state.recuperacaoPorContar = null
    this.gravacao.pedir()
  }

  limparCopiasDoEstado(refrescarBak: boolean): void {
    this.gravacao.limparCopias(refrescarBak, false)
  }

  temCopiasSoltas(): boolean {
    return this.gravacao.temCopiasSoltas()
  }

  /** Para o que mandaram apagar: nem o arquivo nem a cópia podem guardar o que saiu. */
  gravarRemocao(aPedidoDoGestor = false): void {
    this.gravacao.gravarRemocao(aPedidoDoGestor)
  }

  /** Para o que ninguém mandou apagar: o que venceu, ou deu lugar ao que um cliente escreveu. */
  protected pedirRemocao(): void {
    this.gravacao.pedirRemocao()
  }

  /** O que venceu já saiu da memória, e ainda não do disco. */
  protected temRemocaoPedida(): boolean {
    return this.gravacao.temRemocaoPedida
  }

  travarGravacao(): void {
    this.gravacao.travar()
  }

  gravacaoTravada(): boolean {
    return gravacaoDoClienteTravada()
  }
}
