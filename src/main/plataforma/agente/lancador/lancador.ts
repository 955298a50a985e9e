import { type ChildProcess, spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import type { Socket } from 'node:net'
import { PassThrough, Writable } from 'node:stream'
import { fileURLToPath } from 'node:url'
import { ignorar } from '#main/base/erros'
import { encerrar } from '#main/plataforma/processos'

// Abrir um processo para quem o abre, e tanto mais quanto maior ele é. Em um pico são dezenas por segundo,
// e por isso quem os abre é um processo pequeno, que nasce com o primeiro e termina com o aplicativo.

type Comando = { programa: string; argumentos: string[]; cwd?: string; env: NodeJS.ProcessEnv }

type Pedido =
  | ({ tipo: 'abrir' } & Comando)
  | { tipo: 'escrever'; dados: Buffer }
  | { tipo: 'fecharEntrada' }
  | { tipo: 'matar'; sinal: NodeJS.Signals }

type Noticia =
  | { tipo: 'abriu'; pid: number }
  | { tipo: 'stdout' | 'stderr'; dados: Buffer }
  | { tipo: 'saiu'; codigo: number | null; sinal: NodeJS.Signals | null }
  | { tipo: 'falhou'; erro: { message: string } }
  | { tipo: 'fechou' }

/** Folgado para o antivírus que examina o programa antes de deixá-lo abrir. */
const PRAZO_PARA_ABRIR = 120_000

const PROGRAMA = fileURLToPath(new URL('programa-lancador.js', import.meta.url))

let lancador: Lancador | undefined

/** Como o `spawn`, mas o que impede de abrir vem sempre como "error". */
export function lancar(comando: Comando): ProcessoLancado {
  if (!lancador?.atende) lancador = new Lancador()
  return lancador.abrir(comando)
}

/** O que se usa de um `ChildProcess`, com os mesmos nomes e os eventos "spawn", "exit" e "error". */
class ProcessoLancado extends EventEmitter {
  readonly stdout = new PassThrough()
  readonly stderr = new PassThrough()
  readonly stdin = new Writable({
    write: (dados: Buffer, _codificacao, seguir) => {
      this.pedir({ tipo: 'escrever', dados })
      seguir()
    },
    final: (seguir) => {
      // Chegando junto com o sinal, o fim da entrada ainda daria a um agente o tempo de mais uma fala.
      if (!this.killed) this.pedir({ tipo: 'fecharEntrada' })
      seguir()
    },
  })
  /** Só enquanto ele vive: depois, o número pode ser de outro. */
  pid: number | undefined
  killed = false
  exitCode: number | null = null
  signalCode: NodeJS.Signals | null = null
  private acabou = false

  constructor(private readonly pedir: (pedido: Pedido) => void) {
    super()
  }

  kill(sinal: NodeJS.Signals = 'SIGTERM'): boolean {
    if (this.acabou) return false
    this.pedir({ tipo: 'matar', sinal })
    this.killed = true
    return true
  }

  receber(noticia: Noticia): void {
    if ('dados' in noticia) this[noticia.tipo].write(noticia.dados)
    else if (noticia.tipo === 'fechou') for (const saida of [this.stdout, this.stderr]) saida.end()
    else if (noticia.tipo === 'abriu') {
      this.pid = noticia.pid
      this.emit('spawn')
    } else if (!this.acabou) this.acabar(noticia)
  }

  private acabar(fim: Extract<Noticia, { tipo: 'saiu' | 'falhou' }>): void {
    this.acabou = true
    this.pid = undefined
    if (fim.tipo === 'falhou') {
      this.emit('error', Object.assign(new Error(fim.erro.message), fim.erro))
      return
    }
    this.exitCode = fim.codigo
    this.signalCode = fim.sinal
    this.emit('exit', fim.codigo, fim.sinal)
  }
}

class Lancador {
  private readonly abertos = new Map<number, ProcessoLancado>()
  private proximoId = 0
  private readonly processo: ChildProcess = spawn(process.execPath, [PROGRAMA], {
    env: { ...process.env, NODE_OPTIONS: undefined },
    // Nem a última palavra dele espera o console: preso ali, ele não terminaria.
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    serialization: 'advanced',
    windowsHide: true,
  })

  constructor() {
    this.processo
      .on('message', ({ id, ...noticia }: Noticia & { id: number }) => this.repassar(id, noticia))
      .on('error', ({ message }) => this.largarTodos({ tipo: 'falhou', erro: { message } }))
      .on('disconnect', () => this.largarTodos({ tipo: 'saiu', codigo: null, sinal: 'SIGKILL' }))
      .on('exit', (codigo, sinal) =>
        console.error('[runtime] o lançador dos agentes terminou:', sinal ?? codigo),
      )
      .unref()
    const stderr = this.processo.stderr as Socket
    stderr.setEncoding('utf8').on('data', (dados) => console.error(dados))
    stderr.unref()
  }

  get atende(): boolean {
    return this.processo.connected
  }

  abrir(comando: Comando): ProcessoLancado {
    const id = this.proximoId++
    const pedir = (pedido: Pedido) => this.atende && this.processo.send({ id, ...pedido }, ignorar)
    const aberto = new ProcessoLancado(pedir)
    this.abertos.set(id, aberto)
    this.processo.channel?.ref()
    pedir({ tipo: 'abrir', ...comando })
    this.desistirSeEmperrar(aberto)
    return aberto
  }

  /** Emperrado, ele calaria todas as Obrelas até o aplicativo reabrir; morto, o próximo pedido abre outro. */
  private desistirSeEmperrar(aberto: ProcessoLancado): void {
    const prazo = setTimeout(() => this.processo.kill('SIGKILL'), PRAZO_PARA_ABRIR).unref()
    for (const sinal of ['spawn', 'error', 'exit']) aberto.once(sinal, () => clearTimeout(prazo))
  }

  private repassar(id: number, noticia: Noticia): void {
    const aberto = this.abertos.get(id)
    if (noticia.tipo === 'fechou') this.abertos.delete(id)
    if (this.abertos.size === 0) this.processo.channel?.unref()
    aberto?.receber(noticia)
  }

  private largarTodos(fim: Noticia): void {
    for (const [id, { pid }] of [...this.abertos]) {
      // Sem a entrada e a saída ele ainda esperaria pelo modelo, e ninguém mais o encerraria.
      if (pid) encerrar(pid)
      this.repassar(id, fim)
      this.repassar(id, { tipo: 'fechou' })
    }
  }
}
