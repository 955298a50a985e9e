import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { afterAll, beforeAll, vi } from 'vitest'
import { acharNavegador } from '#main/plataforma/navegadores/navegador-instalado'
import type { IdDoProvedor } from '#shared/agenda'
import { type Calendario, CalendarioDoGoogle, CalendarioDoGraph } from './agenda/calendarios'
import { A_LINHA_CAIU, type Pedido, type Resposta, responder, siteDe } from './agenda/http'
import { CLIENTES, Oauth } from './agenda/oauth'
import { abrirChaveiro, type Chaveiro } from './chaveiro'
import { abrirInternet, type Internet } from './internet'

type Escolha = 'aceitar' | 'sem-a-agenda' | 'cancelar'

/** O Google e a Microsoft, com os nomes de verdade, e o navegador em que o gestor dá o consentimento. */
type ProvedoresDeAgenda = Record<IdDoProvedor, ProvedorDeTeste> & {
  internet: Internet
  /** Para `abrirApp`, `appComObrela` e `lojaDeTeste`; já traz o da internet. */
  ambiente: Record<string, string>
  /** Espera o próximo endereço que o aplicativo mandar o sistema abrir. */
  enderecoAberto(): Promise<URL>
  /** Abre esse endereço no navegador, faz a escolha e responde o título da página em que a aba parou. */
  consentir(escolha?: Escolha): Promise<string>
  /** Faz o gesto que pede a conexão, aceita no navegador e responde o que o gesto responder. */
  conectar<Resultado>(gesto: () => Promise<Resultado>): Promise<Resultado>
  fechar(): Promise<void>
}

type Ponto = 'token' | 'revogar' | 'agenda'
type Desvio = (atender: () => Promise<Resposta>) => Resposta | Promise<Resposta>

const PRAZO = 30_000

class ProvedorDeTeste {
  /** O que chegou à API da agenda. */
  readonly chamadas: Pedido[] = []
  private readonly desvios: Record<Ponto, Desvio[]> = { token: [], revogar: [], agenda: [] }

  constructor(
    readonly oauth: Oauth,
    readonly calendario: Calendario,
  ) {}

  /** O próximo pedido a esse ponto passa por aqui, que pode trocar, mudar ou segurar a resposta. */
  desviar(ponto: Ponto, desvio: Desvio): void {
    this.desvios[ponto].push(desvio)
  }

  recusarAProxima(status: number, mensagem = 'Rate Limit Exceeded'): void {
    this.desviar('agenda', () => this.calendario.erro(status, mensagem))
  }

  /** O próximo pedido é atendido, ou nem isso, e a resposta não chega. */
  perderAProxima(atendida: boolean): void {
    this.desviar('agenda', async (atender) => {
      if (atendida) await atender()
      return { status: A_LINHA_CAIU }
    })
  }

  /** Responde quando o próximo pedido já foi atendido; a resposta dele só sai com a função devolvida. */
  segurar(ponto: Ponto): Promise<() => void> {
    return new Promise((chegou) =>
      this.desviar(ponto, async (atender) => {
        const resposta = await atender()
        await new Promise<void>((soltar) => chegou(soltar))
        return resposta
      }),
    )
  }

  /** Como se a hora tivesse passado, aqui e no `agenda.json` do aplicativo. */
  vencerOToken(arquivo: string): void {
    this.oauth.vencerAcessos()
    const { versao, conta } = JSON.parse(readFileSync(arquivo, 'utf8'))
    writeFileSync(arquivo, JSON.stringify({ versao, conta: { ...conta, venceEm: new Date(0) } }))
  }

  atender(ponto: Ponto, pedido: Pedido): Resposta | Promise<Resposta> {
    if (ponto === 'agenda') this.chamadas.push(pedido)
    const atender = () =>
      responder(() => (ponto === 'agenda' ? this.naAgenda(pedido) : this.oauth[ponto](pedido)))
    return this.desvios[ponto].shift()?.(atender) ?? atender()
  }

  private naAgenda(pedido: Pedido): Resposta {
    const status = this.oauth.statusDoAcesso(pedido.cabecalhos.authorization)
    if (status === 200) return this.calendario.atender(pedido)
    return this.calendario.erro(status, status === 401 ? 'Invalid Credentials' : 'Insufficient Permission')
  }
}

/** Para o arquivo todo, com a sua internet e o seu chaveiro, que o código deste processo também alcança. */
export function provedoresDeTeste(): ProvedoresDeAgenda {
  // O dono destas agendas mora em São Paulo.
  const provedores = { ambiente: { TZ: 'America/Sao_Paulo' } as Record<string, string> } as ProvedoresDeAgenda
  let chaveiro: Chaveiro
  beforeAll(async () => {
    chaveiro = await abrirChaveiro()
    const { ambiente, ...abertos } = abrirProvedoresDeAgenda(await abrirInternet())
    // O mesmo registro: quem abre o aplicativo já o recebeu, ainda vazio.
    Object.assign(provedores.ambiente, ambiente, chaveiro.ambiente)
    Object.assign(provedores, abertos)
    Object.assign(process.env, CLIENTES, chaveiro.ambiente, { PATH: ambiente.PATH })
  })
  afterAll(async () => {
    await provedores.fechar()
    await Promise.all([provedores.internet.fechar(), chaveiro.fechar()])
  })
  return provedores
}

function abrirProvedoresDeAgenda(internet: Internet): ProvedoresDeAgenda {
  const google = new ProvedorDeTeste(new Oauth('google', 'rosa@padaria.example'), new CalendarioDoGoogle())
  const microsoft = new ProvedorDeTeste(
    new Oauth('microsoft', 'rosa@escritorio.example'),
    new CalendarioDoGraph(),
  )
  porNoAr(internet, google, microsoft)

  const pasta = mkdtempSync(join(tmpdir(), 'talvim-consentimento-'))
  const abertos = join(pasta, 'abertos')
  writeFileSync(abertos, '')
  writeFileSync(join(pasta, 'xdg-open'), `#!/bin/sh\necho "$1" >> '${abertos}'\n`, { mode: 0o755 })
  let lidos = 0
  let navegador: Promise<Browser> | undefined

  const enderecoAberto = async () => {
    const linha = () => readFileSync(abertos, 'utf8').split('\n').slice(0, -1)[lidos]
    const endereco = await vi.waitUntil(linha, { timeout: PRAZO, interval: 20 })
    lidos++
    return new URL(endereco)
  }

  const consentir = async (escolha: Escolha = 'aceitar') => {
    const endereco = await enderecoAberto()
    navegador ??= chromium.launch({
      executablePath: acharNavegador(),
      args: [`--host-resolver-rules=MAP * 127.0.0.1:${internet.portaDosSites}, EXCLUDE 127.0.0.1`],
    })
    const aba = await (await navegador).newPage()
    const consentimento = await aba.goto(endereco.href)
    if (!consentimento?.ok()) throw new Error(`O provedor recusou o pedido: ${await consentimento?.text()}`)
    await aba.getByLabel('Agenda').setChecked(escolha === 'aceitar')
    await aba.getByRole('button', { name: escolha === 'cancelar' ? 'Cancelar' : 'Continuar' }).click()
    const titulo = await aba.getByRole('heading').innerText()
    await aba.close()
    return titulo
  }

  return {
    google,
    microsoft,
    internet,
    ambiente: { ...internet.ambiente, ...CLIENTES, PATH: pasta + delimiter + internet.ambiente.PATH },
    enderecoAberto,
    consentir,
    async conectar(gesto) {
      const [resultado, titulo] = await Promise.all([gesto(), consentir()])
      if (titulo !== 'Agenda conectada')
        throw new Error(`A aba disse "${titulo}": ${JSON.stringify(resultado)}`)
      return resultado
    },
    async fechar() {
      await (await navegador)?.close()
      rmSync(pasta, { recursive: true, force: true })
    },
  }
}

function porNoAr(internet: Internet, google: ProvedorDeTeste, microsoft: ProvedorDeTeste): void {
  const site = (nome: string, rotas: Record<string, Parameters<typeof siteDe>[0]>) =>
    internet.site(
      nome,
      siteDe((pedido) => (rotas[pedido.url.pathname] ?? rotas['*'])?.(pedido) ?? { status: 404 }),
    )

  site('accounts.google.com', { '/o/oauth2/v2/auth': (pedido) => google.oauth.consentimento(pedido) })
  site('oauth2.googleapis.com', {
    '/token': (pedido) => google.atender('token', pedido),
    '/revoke': (pedido) => google.atender('revogar', pedido),
  })
  // O navegador também procura este nome, por conta própria.
  site('www.googleapis.com', {
    '*': (pedido) =>
      pedido.url.pathname.startsWith('/calendar/') ? google.atender('agenda', pedido) : { status: 404 },
  })
  site('login.microsoftonline.com', {
    '/common/oauth2/v2.0/authorize': (pedido) => microsoft.oauth.consentimento(pedido),
    '/common/oauth2/v2.0/token': (pedido) => microsoft.atender('token', pedido),
  })
  site('graph.microsoft.com', { '*': (pedido) => microsoft.atender('agenda', pedido) })
}
