import { createHash, randomUUID } from 'node:crypto'
import type { IdDoProvedor } from '#shared/agenda'
import { type Pedido, Recusado, type Resposta } from './http'

type Concessao = { escopos: string[]; refresh: string; revogada: boolean }

export const CLIENTES = {
  TALVIM_GOOGLE_CLIENT_ID: 'talvim-de-teste.apps.googleusercontent.com',
  TALVIM_GOOGLE_CLIENT_SECRET: 'segredo-do-cliente-de-teste',
  TALVIM_MICROSOFT_CLIENT_ID: '7a1b0000-0000-4000-8000-000000000001',
}

const DE_CADA_UM = {
  google: {
    cliente: CLIENTES.TALVIM_GOOGLE_CLIENT_ID,
    segredo: CLIENTES.TALVIM_GOOGLE_CLIENT_SECRET,
    escopo: 'https://www.googleapis.com/auth/calendar.events',
  },
  microsoft: { cliente: CLIENTES.TALVIM_MICROSOFT_CLIENT_ID, segredo: null, escopo: 'Calendars.ReadWrite' },
}

/** O servidor de autorização de um provedor, para uma pessoa só. */
export class Oauth {
  /** Em segundos. Com 60 ou menos, o aplicativo renova antes de cada chamada. */
  validadeDoAcesso = 3_600
  renovacoes = 0
  /** Todo código e todo token que já saiu daqui, para procurar onde não devia estar. */
  readonly segredos: string[] = []

  private readonly concessoes: Concessao[] = []
  private readonly codigos = new Map<string, { pedido: URLSearchParams; escopos: string[] }>()
  private readonly acessos = new Map<string, { concessao: Concessao; vence: number }>()

  constructor(
    private readonly id: IdDoProvedor,
    public email: string,
  ) {}

  get concessoesVivas(): number {
    return this.concessoes.filter(({ revogada }) => !revogada).length
  }

  /** Como o dono da conta faria na página do provedor. */
  revogarTudo(): void {
    for (const concessao of this.concessoes) concessao.revogada = true
  }

  vencerAcessos(): void {
    for (const acesso of this.acessos.values()) acesso.vence = 0
  }

  statusDoAcesso(cabecalho = ''): 200 | 401 | 403 {
    const acesso = this.acessos.get(/^Bearer (.+)$/.exec(cabecalho)?.[1] ?? '')
    if (!acesso || acesso.vence <= Date.now() || acesso.concessao.revogada) return 401
    return acesso.concessao.escopos.includes(DE_CADA_UM[this.id].escopo) ? 200 : 403
  }

  /** A página do consentimento, e a resposta ao formulário dela. */
  consentimento({ metodo, url, texto }: Pedido): Resposta {
    const pedido = url.searchParams
    const tem = (chave: string, forma: RegExp) =>
      exigir(forma.test(pedido.get(chave) ?? ''), 'invalid_request', chave)
    exigir(pedido.get('client_id') === DE_CADA_UM[this.id].cliente, 'invalid_client')
    tem('redirect_uri', /^http:\/\/127\.0\.0\.1:\d+$/)
    tem('response_type', /^code$/)
    tem('code_challenge', /^[\w-]{43}$/)
    tem('code_challenge_method', /^S256$/)
    tem('state', /^.{16,}$/)
    tem('scope', /\S/)
    if (metodo === 'GET') return { status: 200, corpo: this.pagina() }

    const escolha = new URLSearchParams(texto)
    const volta = new URLSearchParams({ state: pedido.get('state') ?? '' })
    if (escolha.has('cancelar')) volta.set('error', 'access_denied')
    else {
      const pedidos = pedido.get('scope')?.split(' ') ?? []
      const escopos = pedidos.filter(
        (escopo) => escolha.has('agenda') || escopo !== DE_CADA_UM[this.id].escopo,
      )
      const codigo = this.emitir('codigo')
      this.codigos.set(codigo, { pedido, escopos })
      volta.set('code', codigo)
    }
    return { status: 302, destino: `${pedido.get('redirect_uri')}/?${volta}` }
  }

  token(pedido: Pedido): Resposta {
    const campos = formularioDe(pedido)
    const { cliente, segredo } = DE_CADA_UM[this.id]
    exigir(campos.get('client_id') === cliente && campos.get('client_secret') === segredo, 'invalid_client')
    if (campos.get('grant_type') === 'refresh_token') return this.renovar(campos)
    exigir(campos.get('grant_type') === 'authorization_code', 'unsupported_grant_type')
    return this.trocar(campos)
  }

  revogar(pedido: Pedido): Resposta {
    const concessao = this.concessaoDe(formularioDe(pedido).get('token'))
    exigir(concessao, 'invalid_token')
    concessao.revogada = true
    return { status: 200, corpo: {} }
  }

  private trocar(campos: URLSearchParams): Resposta {
    const codigo = this.codigos.get(campos.get('code') ?? '')
    this.codigos.delete(campos.get('code') ?? '')
    exigir(codigo, 'invalid_grant', 'código desconhecido ou já usado')
    const { pedido, escopos } = codigo
    const verificador = campos.get('code_verifier') ?? ''
    const desafio = createHash('sha256').update(verificador).digest('base64url')
    exigir(
      /^[\w.~-]{43,128}$/.test(verificador) && desafio === pedido.get('code_challenge'),
      'invalid_grant',
      'verificador errado',
    )
    exigir(campos.get('redirect_uri') === pedido.get('redirect_uri'), 'redirect_uri_mismatch')

    const deLongoPrazo =
      this.id === 'google'
        ? pedido.get('access_type') === 'offline' &&
          (pedido.get('prompt') === 'consent' || this.concessoesVivas === 0)
        : escopos.includes('offline_access')
    const concessao = { escopos, refresh: this.emitir('refresh'), revogada: false }
    this.concessoes.push(concessao)
    const identidade = { [this.id === 'google' ? 'email' : 'preferred_username']: this.email }
    return this.acessoNovo(concessao, {
      ...(deLongoPrazo && { refresh_token: concessao.refresh }),
      ...(escopos.includes('openid') && {
        id_token: `e30.${Buffer.from(JSON.stringify(identidade)).toString('base64url')}.assinatura`,
      }),
    })
  }

  // O Google mantém o token de longo prazo; a Microsoft manda outro, e aqui o anterior morre na hora.
  private renovar(campos: URLSearchParams): Resposta {
    const concessao = this.concessaoDe(campos.get('refresh_token'))
    exigir(concessao, 'invalid_grant', 'token vencido ou revogado')
    this.renovacoes++
    if (this.id === 'google') return this.acessoNovo(concessao, {})
    concessao.refresh = this.emitir('refresh')
    return this.acessoNovo(concessao, { refresh_token: concessao.refresh })
  }

  private acessoNovo(concessao: Concessao, resto: object): Resposta {
    const [access_token, expires_in] = [this.emitir('acesso'), this.validadeDoAcesso]
    this.acessos.set(access_token, { concessao, vence: Date.now() + expires_in * 1000 })
    const scope = concessao.escopos.join(' ').replace('Calendars.', 'https://graph.microsoft.com/Calendars.')
    return { status: 200, corpo: { token_type: 'Bearer', access_token, expires_in, scope, ...resto } }
  }

  private concessaoDe(token: string | null): Concessao | undefined {
    return this.concessoes.find(({ refresh, revogada }) => refresh === token && !revogada)
  }

  private emitir(tipo: string): string {
    const segredo = `${tipo}-${randomUUID()}`
    this.segredos.push(segredo)
    return segredo
  }

  private pagina(): string {
    return `<!doctype html><html lang="pt-BR"><title>Autorizar</title><form method="post">
      <p>O Talvim pede acesso a ${this.email}</p>
      <label><input type="checkbox" name="agenda" ${this.id === 'google' ? '' : 'checked'}> Agenda</label>
      <button name="cancelar">Cancelar</button> <button>Continuar</button></form>`
  }
}

function formularioDe({ metodo, cabecalhos, texto }: Pedido): URLSearchParams {
  const ehFormulario = cabecalhos['content-type']?.startsWith('application/x-www-form-urlencoded')
  exigir(metodo === 'POST' && ehFormulario, 'invalid_request')
  return new URLSearchParams(texto)
}

function exigir(condicao: unknown, error: string, error_description?: string): asserts condicao {
  if (!condicao) throw new Recusado({ status: 400, corpo: { error, error_description } })
}
