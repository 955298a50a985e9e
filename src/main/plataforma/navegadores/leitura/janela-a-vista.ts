import { ignorar } from '#main/base/erros'
import { dentroDoPrazo } from '#main/base/prazo'
import { argumentosDeJanela } from '#main/plataforma/navegadores/lancamento'
import { MUNDO_A_PARTE } from '#main/plataforma/navegadores/mundo-a-parte'
import { type Lancamento, ProcessoOculto } from '#main/plataforma/navegadores/ocultos/processo-oculto'
import { criarPerfilTemporario } from '#main/plataforma/navegadores/ocultos/sobras'
import { chamada } from '#main/plataforma/navegadores/scripts-das-paginas'
import { Buscas } from './buscas'
import { Filtro, type RegraDaRede } from './filtro'
import type { Sessao } from './fio'
import { type Avaliacao, esperarOGesto } from './gesto'
import type { RespostaDada } from './janela-de-leitura'
import { abrirComFio, type NavegadorComFio } from './navegador-com-fio'
import { ficarNaWeb } from './perfil'
import { contarRelogios } from './relogios'

type AspectoDaJanela = { titulo: string; largura: number; altura: number }

type NavegadorComAba = NavegadorComFio & { aba: Sessao; id: string; buscas: Buscas }

const SAIDA = 'falarComOTalvim'
/** Um recado descreve um elemento, ou resume uma página, e os nomes são dela. */
const TETO_DO_RECADO = 32_000

/**
 * O navegador em que o próprio gestor anda por um site: uma janela só, e a mesma saída filtrada dos ocultos. Cada
 * janela começa sem nada do que os sites guardaram, e o que eles guardarem some com ela.
 */
export class NavegadorAVista {
  private readonly filtro: Filtro
  private readonly processo: ProcessoOculto<NavegadorComAba>

  constructor(
    regra: RegraDaRede,
    private readonly aspecto: AspectoDaJanela,
  ) {
    this.filtro = new Filtro(regra)
    this.processo = new ProcessoOculto({ abrir: (lancamento) => this.lancar(lancamento) })
  }

  /** Ainda vazia. Rejeita quando nenhum navegador abre. */
  async abrirJanela(): Promise<JanelaAVista> {
    this.filtro.esquecerRespostas()
    const { contexto } = await this.processo.emprestar()
    return new JanelaAVista(contexto, () => this.processo.fechar())
  }

  private async lancar(lancamento: Lancamento): Promise<NavegadorComAba> {
    const argumentos = argumentosDaJanela(this.aspecto)
    const scripts = [await ficarNaWeb(), await chamada('sites', 'manterTitulo', this.aspecto.titulo)]
    const particao = { pasta: await criarPerfilTemporario(lancamento.rastro), filtro: this.filtro }
    const navegador = await abrirComFio(lancamento, particao, { argumentos, aVista: true })
    const { fio } = navegador
    const targetId = await ficarComAPrimeiraAba(fio.navegador)
    const { sessionId } = await fio.navegador.send('Target.attachToTarget', { targetId, flatten: true })
    const aba = fio.sessao(sessionId)
    await caberNaTela(aba).catch(ignorar)
    const buscas = new Buscas(aba, targetId)
    await Promise.all([
      aba.send('Page.enable'),
      buscas.ligar(),
      aba.send('Page.addScriptToEvaluateOnNewDocument', { source: await contarRelogios() }),
      aba.send('Page.addScriptToEvaluateOnNewDocument', {
        source: scripts.join(';\n'),
        worldName: MUNDO_A_PARTE,
      }),
    ])
    return { ...navegador, aba, id: targetId, buscas }
  }
}

/** As caixas de uma página aparecem para o gestor, e é ele quem as responde: por isso nada aqui espera por ela. */
export class JanelaAVista {
  private acabou = false
  private documento: number | undefined
  private readonly aba: Sessao
  private carrega = false
  private perguntando = false
  readonly buscas: Buscas
  /** O que o site disse em caixas que só se fecham. */
  readonly avisos: string[] = []

  constructor(
    private readonly navegador: NavegadorComAba,
    private readonly fecharNavegador: () => Promise<void>,
  ) {
    this.aba = navegador.aba
    this.buscas = navegador.buscas
    this.aba.on('close', () => void this.fechar())
    for (const [evento, carregando] of [
      ['Page.frameStartedLoading', true],
      ['Page.frameStoppedLoading', false],
    ] as const)
      this.aba.on(evento, ({ frameId }) => {
        if (frameId === navegador.id) this.carrega = carregando
      })
    this.aba.on('Page.javascriptDialogOpening', ({ type, message }) => {
      this.perguntando = true
      if (type === 'alert') this.avisos.push(message)
    })
    this.aba.on('Page.javascriptDialogClosed', () => {
      this.perguntando = false
    })
  }

  /** Também pelo gestor, ou pelo freio. */
  get fechada(): boolean {
    return this.acabou
  }

  /** Também à espera de que ele responda a uma caixa. */
  get carregando(): boolean {
    return this.carrega || this.perguntando
  }

  aoFechar(avisar: () => void): void {
    this.aba.on('close', avisar)
  }

  /** Uma janela que a página pediu, e que já foi fechada. */
  aoBarrarOutra(avisar: () => void): void {
    this.navegador.fio.navegador.on('Target.targetCreated', ({ targetInfo }) => {
      if (targetInfo.openerId) avisar()
    })
  }

  /** Um arquivo que o site mandou baixar, e que foi recusado. */
  aoBaixar(avisar: () => void): void {
    this.aba.on('Page.downloadWillBegin', avisar)
  }

  /** O que o gestor respondeu a uma pergunta da página. */
  aoResponder(avisar: (pergunta: string, resposta: RespostaDada) => void): void {
    let aberta: { message: string; type: string } | undefined
    this.aba.on('Page.javascriptDialogOpening', (caixa) => {
      aberta = caixa
    })
    this.aba.on('Page.javascriptDialogClosed', ({ result: aceita, userInput }) => {
      const { message = '', type = '' } = aberta ?? {}
      if (type === 'confirm') avisar(message, { aceita })
      if (type === 'prompt') avisar(message, { aceita, texto: aceita ? userInput : undefined })
    })
  }

  /** A cada documento novo que chegou a carregar. */
  aoNavegar(avisar: (endereco: string) => void): void {
    this.aba.on('Page.frameNavigated', ({ frame }) => {
      if (!frame.parentId && !frame.unreachableUrl) avisar(frame.url + (frame.urlFragment ?? ''))
    })
  }

  /**
   * O script roda em todo documento, antes dos dele e em um mundo à parte. Recebe o nome da função por onde
   * manda os seus recados, que a página não vê.
   */
  async instalar(script: (saida: string) => string, receber: (recado: string) => void): Promise<void> {
    const { aba } = this
    aba.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== SAIDA || payload.length > TETO_DO_RECADO) return
      this.documento = executionContextId
      receber(payload)
    })
    await aba.send('Runtime.enable')
    await aba.send('Runtime.addBinding', { name: SAIDA, executionContextName: MUNDO_A_PARTE })
    await aba.send('Page.addScriptToEvaluateOnNewDocument', {
      source: script(SAIDA),
      worldName: MUNDO_A_PARTE,
    })
  }

  /** No mundo do script, no último documento em que ele falou. */
  rodar(expression: string): void {
    if (this.documento === undefined) return
    this.aba.send('Runtime.evaluate', { expression, contextId: this.documento }).catch(ignorar)
  }

  /** O mesmo, com a resposta. Uma caixa que a página abriu a segura até o gestor responder. */
  async avaliar(expression: string, prazo: number): Promise<Avaliacao> {
    const { documento: contextId, aba } = this
    const resposta =
      contextId !== undefined &&
      (await dentroDoPrazo(
        aba.send('Runtime.evaluate', { expression, contextId, returnByValue: true }),
        prazo,
      ).catch(ignorar))
    return resposta && !resposta.exceptionDetails
      ? { ok: true, valor: resposta.result.value }
      : { ok: false, erro: 'a página não respondeu' }
  }

  /** Até a página acabar o que o último gesto dele começou. */
  assentar(prazo: number): Promise<boolean> {
    return esperarOGesto(this, prazo)
  }

  trazerParaFrente(): void {
    this.aba.send('Page.bringToFront').catch(ignorar)
  }

  /** Se não carregar, a janela mostra o erro do navegador. */
  carregar(url: string): void {
    this.aba.send('Page.navigate', { url }).catch(ignorar)
  }

  async fechar(): Promise<void> {
    // A segunda vez fecharia o navegador da janela seguinte.
    if (this.acabou) return
    this.acabou = true
    await this.fecharNavegador()
  }
}

export const argumentosDaJanela = ({ titulo, largura, altura }: AspectoDaJanela): string[] => [
  `--app=data:text/html;charset=utf-8,${encodeURIComponent(`<title>${titulo}</title>`)}`,
  `--window-size=${largura},${altura}`,
  ...argumentosDeJanela(),
]

/** Na de um notebook, as medidas pedidas a poriam atrás da barra de tarefas. */
async function caberNaTela(aba: Sessao): Promise<void> {
  const expression = '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]'
  const [{ windowId, bounds }, { result }] = await Promise.all([
    aba.send('Browser.getWindowForTarget'),
    aba.send('Runtime.evaluate', { expression, returnByValue: true }),
  ])
  const [esquerda, alto, largura, altura] = result.value as [number, number, number, number]
  const width = Math.min(bounds.width ?? largura, largura)
  const height = Math.min(bounds.height ?? altura, altura)
  const dentro = (lugar = 0, de: number, ate: number) => Math.max(de, Math.min(lugar, ate))
  const left = dentro(bounds.left, esquerda, esquerda + largura - width)
  const top = dentro(bounds.top, alto, alto + altura - height)
  await aba.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } })
}

/** Qualquer outra, pedida pela página ou por um Ctrl+N, é fechada: o que se fizesse nela ninguém veria. */
export function ficarComAPrimeiraAba(navegador: Sessao): Promise<string> {
  return new Promise((resolver, rejeitar) => {
    let primeira: string | undefined
    navegador.on('Target.targetCreated', ({ targetInfo: { targetId } }) => {
      primeira ??= targetId
      if (targetId === primeira) resolver(targetId)
      else navegador.send('Target.closeTarget', { targetId }).catch(ignorar)
    })
    navegador
      .send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] })
      .catch(rejeitar)
  })
}
