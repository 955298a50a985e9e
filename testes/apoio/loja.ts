import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, onTestFailed, vi } from 'vitest'
import type { Linha } from '#main/conexoes/registro/campos'
import { idDaChave } from '#main/conta/conta'
import type { State } from '#main/store/estado/estado'
import { type ConfigAtendimento, type OpcaoDoMenu, type Roteiro, roteiroVazio } from '#shared/atendimento'
import type { AcessoCliente } from '#shared/obrelas'
import type { Espera } from '../../servico-local/espera'
import type { PedidoAoModelo, Turno } from '../../servico-local/roteiros'
import { iniciarServicoLocal, type ServicoLocal } from '../../servico-local/servico'
import type { Contato } from '../../servico-local/whatsapp/contato'
import type { Aparelho } from '../../servico-local/whatsapp/numeros'
import type { ApiTalvim } from '../../src/preload/api'
import { type App, abrirApp } from './app'
import { type Autenticador, ligarAutenticador } from './autenticador'
import { lerQr } from './qr'
import { lugaresCom, ondeAindaEsta } from './rastros'

/** Só pega o que travou: em uma máquina ocupada, um agente leva segundos para abrir. */
const PRAZO = 60_000
const SEMPRE = { days: [0, 1, 2, 3, 4, 5, 6], start: '00:00', end: '00:00', timezone: 'UTC' }
const FALHA_NO_TERMINAL =
  /^.*(?:\[falha|falha inesperada|falha ao (?:entregar|acionar|executar|enviar|tratar)|falha n[ao] |não consegui tratar).*$/gm

export const esperar = <Valor>(olhar: () => Valor) => expect.poll(olhar, { timeout: PRAZO })
/** Para antes e depois dos testes, onde `expect.poll` não vale. */
export const ate = (conferir: () => unknown) => vi.waitFor(conferir, PRAZO)
export const usar = (nome: string, entrada: Record<string, unknown> = {}): Turno => ({
  ferramentas: [{ nome, entrada }],
})
/** O que o modelo sem roteiro responde a um cliente e, embaixo, ao gestor. */
export const eco = (...linhas: string[]): string => `Olá! Recebi a sua mensagem: “${linhas.join('\n')}”.`
export const ecoAoGestor = (dito: string): string =>
  `Você me pediu: “${dito}”. Não fiz nada: o modelo do serviço local só repete.`

export const menuDoNumero = (slot: number, saudacao: string, opcoes: OpcaoDoMenu[]): Roteiro => ({
  ...roteiroVazio(slot),
  ativo: true,
  obrelaId: 'lia',
  saudacao,
  opcoes,
})

/** Uma empresa com o aplicativo aberto: a janela, o agente e o relay são os de verdade. */
export class Loja {
  servico!: ServicoLocal
  app!: App
  pagina!: Page
  /** Da conta que está aberta. */
  chave!: string
  readonly pasta = mkdtempSync(join(tmpdir(), 'talvim-loja-'))
  /** A ponte da página, chamada de fora dela. */
  readonly talvim = ponteDe(() => this.pagina, 'talvim') as ApiTalvim
  private clientes = 0
  private saltosAoAbrir = 0
  private desvio = 0

  get whatsapp(): ServicoLocal['whatsapp'] {
    return this.servico.whatsappDe(this.chave)
  }

  /** Em serviço a qualquer hora de qualquer dia, com ordens de responder a todos. */
  async contratar(id: string, acesso: AcessoCliente = {}): Promise<void> {
    const { ants, numeros } = this.talvim
    const todos = (await numeros.listar()).map(({ slot }) => ({ slot, ler: true, responder: true }))
    await ants.hire(id)
    await ants.setSchedule(id, SEMPRE)
    await ants.setInstrucoes(id, 'Responda a todos os clientes.')
    await ants.setAcesso(id, { numeros: todos, ...acesso })
    await ants.start(id)
  }

  /** Responde o celular dele. */
  async cadastrarGestor(numero = '5541977770000'): Promise<Contato> {
    const { obter, salvar } = this.talvim.gestor
    await salvar({ ...(await obter()).config, ativo: true, nome: 'Paulo Reis', numero })
    return this.whatsapp.contato(numero, 'Paulo')
  }

  /** Como quem edita o arquivo à mão; uma gravação pela tela faz o aplicativo relê-lo e selar as senhas. */
  async cadastrarConexoes(registro: Linha): Promise<void> {
    writeFileSync(this.arquivoDaConta('integracoes.json'), JSON.stringify(registro))
    expect(await this.talvim.conexoes.criadoras([])).toMatchObject({ ok: true, problemas: [] })
  }

  /** Há sempre gente para assumir uma conversa. */
  async configurar(mudanca: Partial<ConfigAtendimento>): Promise<void> {
    const { obter, salvar } = this.talvim.atendimento
    await salvar({ ...(await obter()), horarioHumano: SEMPRE, ...mudanca })
  }

  /** Responde o slot do número novo, já vinculado. */
  async adicionarNumero(rotulo: string): Promise<number> {
    const adicionado = await this.talvim.numeros.adicionar(rotulo)
    if (!adicionado.ok) throw new Error(adicionado.erro)
    this.whatsapp.vincular(adicionado.numero.slot)
    return adicionado.numero.slot
  }

  /** Sempre um telefone novo: nada do que um teste fez vale para o cliente de outro. */
  cliente(nome: string, slot = 0): Contato {
    return this.whatsapp.contato(`5541${988_000_000 + ++this.clientes}`, nome, slot)
  }

  /** Responde quando o agente já está aberto, à espera do modelo. */
  async deixarNoMeio(contato: Contato, texto: string): Promise<Espera> {
    const modelo = this.servico.segurarModelo(`| ${texto}`)
    contato.escrever(texto)
    await modelo.chegou
    return modelo
  }

  /** O modelo segue os turnos e termina com `texto`. A função responde o que cada ferramenta lhe disse. */
  roteiro(pedido: string, turnos: Turno[], texto = 'Feito.'): () => string[] {
    this.servico.roteirizar(pedido, [...turnos, { texto }])
    const respostas = ({ corpo }: PedidoAoModelo) =>
      corpo.messages
        .flatMap(({ content }) => (typeof content === 'string' ? [] : content))
        .filter(({ type }) => type === 'tool_result')
        .map(({ content }) => JSON.stringify(content))
    // Quem não respondeu a um cliente é perguntado mais uma vez, e ali já não usa nada.
    return () =>
      this.servico
        .pedidos(pedido)
        .map(respostas)
        .findLast(({ length }) => length > 0) ?? []
  }

  async abrirCanal(rotulo: string): Promise<void> {
    await this.pagina.getByTitle('Obreleiro (Chat)', { exact: true }).click()
    await this.pagina
      .getByRole('navigation', { name: 'Canais' })
      .getByRole('button', { name: rotulo })
      .click()
  }

  /** No canal que está aberto. */
  async escrever(texto: string): Promise<void> {
    await this.pagina.getByRole('textbox', { name: 'Mensagem' }).fill(texto)
    await this.pagina.getByRole('button', { name: 'Enviar' }).click()
  }

  async abrirFeed(rotulo = 'WhatsApp'): Promise<Locator> {
    await this.abrirCanal(rotulo)
    return this.pagina.getByRole('region', { name: 'WhatsApp ao vivo' })
  }

  /** As conversas que estão com o gestor, com a lista aberta. */
  async abrirComVoce(rotulo?: string): Promise<Locator> {
    const feed = await this.abrirFeed(rotulo)
    const comVoce = feed.getByRole('region', { name: 'Conversas que estão com você' })
    await comVoce.waitFor()
    if (await comVoce.getByRole('list').isHidden()) await comVoce.getByText(/com você$/).click()
    return comVoce
  }

  /** Aponta um celular para o código que está na tela. */
  async escanear(aparelho: Aparelho): Promise<void> {
    const qr = this.pagina.getByRole('img', { name: 'QR Code do WhatsApp' })
    await esperar(async () => this.whatsapp.escanear(await lerQr(qr), aparelho)).toBe(true)
    await this.pagina.getByText(`(${aparelho.nome})`).waitFor()
  }

  arquivoDaConta(nome: string): string {
    return join(this.app.pastaDeDados, 'clientes', idDaChave(this.chave), nome)
  }

  /** Como está no disco, que anda um pouco atrás do aplicativo. */
  estado(): State {
    return JSON.parse(readFileSync(this.arquivoDaConta('talvim-state.json'), 'utf8'))
  }

  registrou(trecho: string): Promise<void> {
    return esperar(() => this.estado().logs.map(({ summary }) => summary)).toContainEqual(
      expect.stringContaining(trecho),
    )
  }

  /** Em tudo o que o aplicativo grava (as contas, os temporários, os perfis) e em tudo o que sai dele. */
  ondeAparece(...segredos: string[]): string[] {
    const foraDeCasa = {
      terminal: this.app.saida(),
      processos: this.app.processos(),
      modelo: this.servico.pedidos(),
      whatsapp: this.whatsapp.enviadas(),
    }
    return [...ondeAindaEsta(this.app.casa, ...segredos), ...lugaresCom(segredos, foraDeCasa)]
  }

  passarCincoMinutos(): Promise<void> {
    return this.mexerNoRelogio('SIGALRM')
  }

  /** Como o computador que acorda, ou tem a hora acertada: os tiques de minuto rodam uma vez. */
  async acertarRelogio(data: Date): Promise<void> {
    this.deixarRelogioEm(data)
    await this.mexerNoRelogio('SIGURG')
    this.saltosAoAbrir = this.saltosDoRelogio()
  }

  /** Para a próxima abertura. */
  deixarRelogioEm(data: Date): void {
    this.desvio = data.getTime() - Date.now()
    writeFileSync(join(this.app.casa, 'desvio-do-relogio'), String(this.desvio))
  }

  /** Depois de cadastrar o gestor: ligado, trocar o número dele pede um código. Acompanha `passarCincoMinutos`. */
  ligarAutenticador(): Promise<Autenticador> {
    return ligarAutenticador(this.talvim.gestor.token, () => this.agora())
  }

  /** O relógio do aplicativo que está aberto. */
  agora(): number {
    return Date.now() + this.desvio + (this.saltosDoRelogio() - this.saltosAoAbrir) * 5 * 60_000
  }

  /** Depois disto, o que não foi enviado não será mais. */
  async sossegar(): Promise<void> {
    await ate(async () => {
      const trabalhando = ['lia', 'dora'].map((id) => this.talvim.chat.trabalhando(id))
      expect(await Promise.all(trabalhando)).toEqual([null, null])
      expect(this.app.agentes()).toEqual([])
    })
  }

  async usarPagina(pagina: Page): Promise<void> {
    this.pagina = pagina
    this.saltosAoAbrir = this.saltosDoRelogio()
    pagina.setDefaultTimeout(PRAZO)
    await pagina.getByTitle('Obreleiro (Chat)', { exact: true }).waitFor()
    await this.whatsapp.relay.ligado()
  }

  private async mexerNoRelogio(sinal: NodeJS.Signals): Promise<void> {
    const antes = this.saltosDoRelogio()
    this.app.sinalizar(sinal)
    await ate(() => expect(this.saltosDoRelogio()).toBe(antes + 1))
  }

  private saltosDoRelogio(): number {
    return this.app.saida().split('[relógio]').length - 1
  }
}

/** Um aplicativo para o arquivo todo. Nenhum teste deixa falha interna nem agente; o arquivo, processo algum. */
export function lojaDeTeste(ambiente: Record<string, string> = {}): Loja {
  const loja = new Loja()
  vi.setConfig({ testTimeout: 3 * PRAZO, hookTimeout: 3 * PRAZO })

  beforeAll(async () => {
    loja.servico = await iniciarServicoLocal({ porta: 0, pasta: join(loja.pasta, 'servico') })
    loja.chave = loja.servico.criarConta()
    loja.app = await abrirApp({
      TALVIM_API_URL: loja.servico.endereco,
      TALVIM_SITE_URL: loja.servico.endereco,
      ...ambiente,
      NODE_OPTIONS: `--import=${new URL('relogio.mjs', import.meta.url)} ${ambiente.NODE_OPTIONS ?? ''}`,
    })
    loja.whatsapp.agora = () => loja.agora()
    await loja.usarPagina(await loja.app.entrar(loja.chave))
    // Só o catálogo do serviço tem a Teresa.
    await loja.pagina.getByText('Teresa').waitFor()
  })

  afterEach(async () => {
    onTestFailed(() => console.log(`O aplicativo escreveu:\n${loja.app.saida().slice(-4_000)}`))
    if (!loja.pagina.isClosed()) await loja.sossegar()
    conferirFalhas(loja)
  })

  afterAll(async () => {
    try {
      await loja.app.mandarSair()
      await ate(() => expect(loja.app.processos()).toEqual([]))
      conferirFalhas(loja)
    } finally {
      await loja.app?.fechar()
      await loja.servico?.fechar()
      rmSync(loja.pasta, { recursive: true, force: true })
    }
  })
  return loja
}

function conferirFalhas(loja: Loja): void {
  expect(loja.estado().logs.filter(({ antId, kind }) => antId === 'sistema' && kind === 'erro')).toEqual([])
  expect(loja.app.saida().match(FALHA_NO_TERMINAL)).toBeNull()
}

function ponteDe(pagina: () => Page, caminho: string): unknown {
  return new Proxy(() => {}, {
    get: (_alvo, membro) => ponteDe(pagina, `${caminho}.${String(membro)}`),
    apply: (_alvo, _dono, argumentos) => pagina().evaluate(`${caminho}(...${JSON.stringify(argumentos)})`),
  })
}
