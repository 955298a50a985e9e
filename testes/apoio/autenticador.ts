import { setTimeout as esperar } from 'node:timers/promises'
import { TOTP, URI } from 'otpauth'
import type { ChaveDoToken } from '#shared/token'

/** A ponte da página (`talvim.gestor.token`) ou, no mesmo processo, as funções de mesmo efeito. */
type Cadastro = {
  novaChave(): ChaveDoToken | Promise<ChaveDoToken>
  confirmar(segredo: string, codigo: string): string[] | null | Promise<string[] | null>
}

const PASSO_MS = 30_000

/** O aplicativo autenticador no celular do gestor; as contas são as do `otpauth`, e não as nossas. */
export class Autenticador {
  recuperacao: string[] = []
  private readonly totp: TOTP
  private ultimoPasso = -1

  /** `agora` é o relógio do Talvim, para o teste que o adianta. */
  constructor(
    uri: string,
    private readonly agora = () => Date.now(),
  ) {
    const lido = URI.parse(uri)
    if (!(lido instanceof TOTP)) throw new Error('O link não é de um código por tempo.')
    this.totp = lido
  }

  /** Como está no QR. */
  get segredo(): string {
    return this.totp.secret.base32
  }

  /** Sempre um que ainda não foi usado. São dois a cada 30 segundos: adiante o relógio para não esperar pelo terceiro. */
  async codigo(): Promise<string> {
    while (this.ultimoPasso > this.passoAtual()) await esperar(100)
    this.ultimoPasso = Math.max(this.ultimoPasso + 1, this.passoAtual())
    return this.doPasso(this.ultimoPasso)
  }

  /** Seis dígitos que não valem agora nem nos próximos minutos. */
  errado(): string {
    const certos = Array.from({ length: 10 }, (_, i) => this.doPasso(this.passoAtual() - 1 + i))
    let tentativa = 111_111
    while (certos.includes(String(tentativa))) tentativa++
    return String(tentativa)
  }

  private passoAtual(): number {
    return Math.floor(this.agora() / PASSO_MS)
  }

  private doPasso(passo: number): string {
    return this.totp.generate({ timestamp: passo * PASSO_MS })
  }
}

/** Liga a aprovação pelo autenticador na conta aberta; gasta um código. */
export async function ligarAutenticador(cadastro: Cadastro, agora?: () => number): Promise<Autenticador> {
  const { segredo, uri } = await cadastro.novaChave()
  const celular = new Autenticador(uri, agora)
  const recuperacao = await cadastro.confirmar(segredo, await celular.codigo())
  if (!recuperacao) throw new Error('O autenticador não ligou.')
  celular.recuperacao = recuperacao
  return celular
}
