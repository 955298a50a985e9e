import { setTimeout as esperar } from 'node:timers/promises'
import { ignorar, mensagemDoErro } from '#main/base/erros'
import { dentroDoPrazo } from '#main/base/prazo'
import { MUNDO_A_PARTE } from '#main/plataforma/navegadores/mundo-a-parte'
import { marcarParaOFreio } from '#main/plataforma/navegadores/ocultos/freio'
import type { Emprestimo } from '#main/plataforma/navegadores/ocultos/processo-oculto'
import { Buscas, type Negada } from './buscas'
import type { Sessao } from './fio'
import { type Avaliacao, esperarOGesto } from './gesto'
import type { Leitor } from './leitor'
import { ficarNaWeb } from './perfil'
import { contarRelogios } from './relogios'

/** O que se respondeu a uma pergunta da página; sem texto, ela não pedia um. */
export type RespostaDada = { aceita: boolean; texto?: string }
/** Nada, quando não se sabe: a janela fecha sem responder. */
export type Responder = (pergunta: string) => RespostaDada | undefined

const MEDIDAS = { width: 1280, height: 900 }
const PRAZO_PARA_ABRIR = 30_000
/** Quanto uma página pode demorar a atender antes de ter os scripts parados. */
const PACIENCIA = 3_000
const PRAZO_DA_COLHEITA = 10_000
const PAUSA_ENTRE_TENTATIVAS = 100
const PRAZO_DO_DOWNLOAD = 2_000

/** Responder a cada caixa não basta: um laço delas gira tão devagar que não se deixa interromper. */
const SEM_CAIXAS = 'alert = print = () => {}; confirm = () => false; prompt = () => null'
/** Um laço delas não acaba sozinho. */
const TETO_DE_AVISOS = 20

export const FECHADA = 'a janela foi fechada'
const SEM_RESPOSTA = 'a página não respondeu no prazo'
const PAGINA_DE_ERRO = 'a página não carregou'

/** Uma aba oculta com a página de um estranho. Nenhum método rejeita, e todos terminam no seu prazo. */
export class JanelaDeLeitura {
  private url = ''
  private comErro = false
  private navegou = false
  /** Os quadros que ainda carregam; um deles é a própria página. */
  private readonly vindo = new Set<string>()
  private aoFimDaCarga: (carregou: boolean) => void = ignorar
  private readonly fim = new AbortController()
  private readonly acabou = new Promise<null>((avisar) => {
    this.fim.signal.addEventListener('abort', () => avisar(null))
  })
  private readonly desmarcar = marcarParaOFreio(this)
  private readonly download: Promise<string>
  /** O site já mandou baixar algum arquivo, que foi recusado. */
  mandouBaixar = false
  /** O que o site disse em caixas que só se fecham. */
  readonly avisos: string[] = []

  private constructor(
    private readonly emprestimo: Emprestimo<Leitor>,
    /** O da aba é também o do quadro principal dela. */
    private readonly id: string,
    private readonly aba: Sessao,
    readonly buscas: Buscas,
    private readonly sessao: string | undefined,
    private readonly responder: Responder | undefined,
  ) {
    this.download = new Promise((avisar) => {
      aba.on('Page.downloadWillBegin', ({ suggestedFilename }) => {
        this.mandouBaixar = true
        avisar(suggestedFilename)
      })
    })
  }

  /** O empréstimo passa a ser da janela, que o devolve ao fechar ou se não abrir. */
  static async abrir(emprestimo: Emprestimo<Leitor>, responder?: Responder): Promise<JanelaDeLeitura> {
    const criada = await dentroDoPrazo(
      criarAba(emprestimo.contexto, responder !== undefined),
      PRAZO_PARA_ABRIR,
    ).catch(() => null)
    if (!criada) {
      emprestimo.devolver()
      throw new Error('O navegador não abriu a janela.')
    }
    const { id, aba, buscas, sessao } = criada
    const janela = new JanelaDeLeitura(emprestimo, id, aba, buscas, sessao, responder)
    janela.escutar()
    return janela
  }

  /** Também pelo freio, ou porque a página derrubou a aba. */
  get fechada(): boolean {
    return this.fim.signal.aborted
  }

  get carregando(): boolean {
    return this.vindo.has(this.id)
  }

  /** Uma das páginas que estão dentro desta ainda não veio. */
  get carregandoQuadros(): boolean {
    return this.vindo.size > 0
  }

  /** Nada está carregando, nem os scripts da página esperam resposta do site. */
  get sossegada(): boolean {
    return !this.carregando && this.buscas.paradas
  }

  /** A última página pedida não veio, ou ainda não acabou de vir. */
  get naoCarregou(): boolean {
    return this.comErro || this.carregando
  }

  /** O que o site não fez do que o último gesto lhe pediu. */
  get negadas(): Negada[] {
    return this.buscas.negadas
  }

  /** Onde ela está agora, dito pelo navegador e não pela página; vazio antes da primeira carga. */
  endereco(): string {
    return this.url
  }

  /** Só uma falha do quadro principal conta. Vencido o prazo, a carga para e o que já chegou fica. */
  async carregar(url: string, prazo: number): Promise<boolean> {
    this.navegou = false
    const carga = new Promise<boolean>((terminar) => {
      this.aoFimDaCarga = terminar
      this.aba.send('Page.navigate', { url }).then(
        // Sem `loaderId`, só mudou o trecho depois do "#".
        ({ errorText, loaderId }) => (errorText || !loaderId) && terminar(!errorText),
        () => terminar(false),
      )
    })
    const carregou = await this.aTempo(carga, prazo)
    if (carregou === null) this.aba.send('Page.stopLoading').catch(ignorar)
    return carregou === true
  }

  /** O nome do arquivo que o site mandou baixar, se mandou algum. O aviso vem logo depois da carga que não houve. */
  arquivoOferecido(): Promise<string | null> {
    return this.aTempo(this.download, PRAZO_DO_DOWNLOAD)
  }

  comecarGesto(): void {
    this.buscas.comecarGesto()
  }

  /** Até a página acabar o que o gesto começou. */
  assentar(prazo: number, paciencia?: number): Promise<boolean> {
    return esperarOGesto(this, prazo, paciencia)
  }

  /**
   * Roda no máximo uma vez, como um gesto de quem usa, em um mundo à parte: os scripts da página não veem nem
   * trocam o que roda ali. Ela pode ter mudado de site depois de `endereco()`; `location`, ali dentro, não mente.
   */
  async avaliar(script: string, prazo: number): Promise<Avaliacao> {
    const limite = performance.now() + prazo
    const avaliacao = await this.aTempo(this.insistirNoMundoAParte(script, limite), prazo)
    return avaliacao ?? { ok: false, erro: this.fechada ? FECHADA : SEM_RESPOSTA }
  }

  /** Para um script que só lê: se a página não atende ou não para quieta, ela é congelada e lida como ficou. */
  async colher(script: string): Promise<Avaliacao> {
    const porBem = await this.avaliar(script, PACIENCIA)
    if (porBem.ok || this.fechada || this.comErro) return porBem
    return (await this.congelar()) ? this.avaliar(script, PRAZO_DA_COLHEITA) : porBem
  }

  /** No campo que está com o foco, como se alguém a apertasse. */
  async apertarEnter(): Promise<void> {
    const tecla = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13 }
    this.aba.send('Input.dispatchKeyEvent', { ...tecla, type: 'keyDown', text: '\r' }).catch(ignorar)
    await this.aTempo(
      this.aba.send('Input.dispatchKeyEvent', { ...tecla, type: 'keyUp' }).catch(ignorar),
      PACIENCIA,
    )
  }

  async fechar(): Promise<void> {
    if (this.fechada) return
    this.fim.abort()
    this.desmarcar()
    const { navegador } = this.emprestimo.contexto.fio
    const { sessao, id: targetId } = this
    if (sessao) navegador.send('Target.disposeBrowserContext', { browserContextId: sessao }).catch(ignorar)
    else navegador.send('Target.closeTarget', { targetId }).catch(ignorar)
    this.emprestimo.devolver()
  }

  private escutar(): void {
    const { aba } = this
    aba.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      // Os da página de antes se foram sem aviso.
      for (const quadro of this.vindo) if (quadro !== this.id) this.vindo.delete(quadro)
      this.url = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '')
      this.comErro = frame.unreachableUrl !== undefined
      this.navegou = true
    })
    aba.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === this.id) this.url = url
    })
    aba.on('Page.frameStartedLoading', ({ frameId }) => {
      this.vindo.add(frameId)
    })
    aba.on('Page.frameDetached', ({ frameId }) => this.vindo.delete(frameId))
    // E não o "load": ele falta quando uma navegação recusada interrompe a carga, e vem cedo se ela redireciona.
    aba.on('Page.frameStoppedLoading', ({ frameId }) => {
      this.vindo.delete(frameId)
      if (frameId === this.id && this.navegou) this.aoFimDaCarga(!this.comErro)
    })
    aba.on('Page.javascriptDialogOpening', ({ type, message }) => {
      if (type === 'alert' && this.avisos.push(message) > TETO_DE_AVISOS) return void this.fechar()
      const ehPergunta = type === 'confirm' || type === 'prompt'
      const resposta =
        ehPergunta && this.responder ? this.responder(message) : { aceita: type === 'beforeunload' }
      // Nem sim nem não: qualquer resposta faria a página seguir.
      if (!resposta) return void this.fechar()
      const { aceita: accept, texto: promptText } = resposta
      aba.send('Page.handleJavaScriptDialog', { accept, promptText }).catch(ignorar)
    })
    aba.on('Inspector.targetCrashed', () => void this.fechar())
    aba.on('close', () => void this.fechar())
  }

  private async insistirNoMundoAParte(script: string, limite: number): Promise<Avaliacao | null> {
    const vale = () => !this.fechada && performance.now() < limite
    while (vale()) {
      const mundo = await this.aba
        .send('Page.createIsolatedWorld', { frameId: this.id, worldName: MUNDO_A_PARTE })
        .catch(ignorar)
      if (this.comErro) return { ok: false, erro: PAGINA_DE_ERRO }
      const avaliacao = mundo && vale() && (await this.rodar(script, mundo.executionContextId))
      if (avaliacao) return avaliacao
      await esperar(PAUSA_ENTRE_TENTATIVAS)
    }
    return null
  }

  /** Nada, quando a página trocou de documento antes de o script começar. */
  private async rodar(expression: string, contextId: number): Promise<Avaliacao | undefined> {
    try {
      const pedido = { expression, contextId, returnByValue: true, awaitPromise: true, userGesture: true }
      const { result, exceptionDetails: falha } = await this.aba.send('Runtime.evaluate', pedido)
      if (!falha) return { ok: true, valor: result.value }
      return { ok: false, erro: falha.exception?.description?.split('\n')[0] ?? falha.text }
    } catch (erro) {
      const mensagem = mensagemDoErro(erro)
      return mensagem.startsWith('Cannot find context') ? undefined : { ok: false, erro: mensagem }
    }
  }

  private async congelar(): Promise<boolean> {
    const { aba } = this
    aba.send('Emulation.setScriptExecutionDisabled', { value: true }).catch(ignorar)
    // Só é respondida entre um script e outro, e depois de um laço pode vir mais um.
    const atendeu = aba.send('Page.getFrameTree').catch(ignorar)
    for (let esperou = 0; esperou < PRAZO_DA_COLHEITA && !this.fechada; esperou += PAUSA_ENTRE_TENTATIVAS) {
      aba.send('Page.stopLoading').catch(ignorar)
      if ((await this.aTempo(atendeu, PAUSA_ENTRE_TENTATIVAS)) !== null) return true
      aba.send('Runtime.terminateExecution').catch(ignorar)
    }
    return false
  }

  private aTempo<T>(promessa: Promise<T>, prazo: number): Promise<T | null> {
    return dentroDoPrazo(Promise.race([this.acabou, promessa]), prazo)
  }
}

type AbaCriada = { id: string; aba: Sessao; buscas: Buscas; sessao: string | undefined }

/** Para agir, em uma sessão só dela, sem nada do que os sites guardaram, e que some com ela. */
async function criarAba({ fio, comoSeApresenta }: Leitor, paraAgir: boolean): Promise<AbaCriada> {
  const { navegador } = fio
  const source = await ficarNaWeb()
  const nova = paraAgir ? await navegador.send('Target.createBrowserContext') : undefined
  // A recusa de baixar, dada ao navegador quando ele abre, só vale para a sessão de costume.
  if (nova) await navegador.send('Browser.setDownloadBehavior', { behavior: 'deny', ...nova })
  const { targetId } = await navegador.send('Target.createTarget', { url: 'about:blank', ...nova })
  const { sessionId } = await navegador.send('Target.attachToTarget', { targetId, flatten: true })
  const aba = fio.sessao(sessionId)
  const buscas = new Buscas(aba, targetId)
  await Promise.all([
    aba.send('Page.enable'),
    buscas.ligar(),
    aba.send('Page.addScriptToEvaluateOnNewDocument', { source, worldName: MUNDO_A_PARTE }),
    aba.send('Page.addScriptToEvaluateOnNewDocument', {
      source: paraAgir ? `print = () => {}\n${await contarRelogios()}` : SEM_CAIXAS,
    }),
    // Uma aba que ficou atrás de outra pararia de se desenhar, e há página que espera por isso.
    aba.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
    aba.send('Emulation.setUserAgentOverride', { userAgent: comoSeApresenta }),
    aba.send('Emulation.setDeviceMetricsOverride', { ...MEDIDAS, deviceScaleFactor: 1, mobile: false }),
  ])
  return { id: targetId, aba, buscas, sessao: nova?.browserContextId }
}
