import { Console } from 'node:console'
import { Writable } from 'node:stream'
import { fileURLToPath } from 'node:url'
import { Worker } from 'node:worker_threads'

// O Node escreve no console com o processo parado. Um clique na janela preta do Windows, um Ctrl+S ou um disco que
// se calou o seguraria, e com ele todas as conversas: quem escreve aqui é uma linha de execução à parte.
// Em JavaScript, porque o primeiro `npm start` precisa dele antes de haver o que construa o resto.

/** Em letras, o que espera para ser escrito; daí em diante, as linhas se perdem. */
const TETO = 256 * 1024
const PRAZO_DAS_ULTIMAS = 500

const PROGRAMA = fileURLToPath(new URL('programa-escrivao.js', import.meta.url))

export function soltarOConsole() {
  const naFila = new Int32Array(new SharedArrayBuffer(4))
  const escrivao = new Worker(PROGRAMA, {
    workerData: { naFila },
    env: {},
    execArgv: [],
    // Sem isto ele repassaria as saídas dele às deste processo.
    stdout: true,
    stderr: true,
    resourceLimits: { maxOldGenerationSizeMb: 16, maxYoungGenerationSizeMb: 1 },
  })
  escrivao.on('error', () => {}).unref()

  const mandar = (saida, texto) => {
    Atomics.add(naFila, 0, texto.length)
    escrivao.postMessage({ saida, texto })
  }
  let perdidas = 0
  const escrever = (saida, texto) => {
    if (Atomics.load(naFila, 0) + texto.length > TETO) {
      perdidas++
      return
    }
    if (perdidas > 0) mandar(saida, `[console] parado, ele perdeu ${perdidas} linha(s).\n`)
    perdidas = 0
    mandar(saida, texto)
  }
  const soltar = (nome, saida) => {
    const solta = new Writable({
      write(pedaco, _codificacao, seguir) {
        escrever(saida, String(pedaco))
        seguir()
      },
    })
    Object.defineProperty(process, nome, { value: solta, configurable: true })
    return solta
  }
  // O de fábrica continuaria na saída em que já escreveu.
  globalThis.console = new Console(soltar('stdout', 1), soltar('stderr', 2))
  // Os avisos do próprio Node não passam pelo console.
  process.removeAllListeners('warning').on('warning', ({ stack }) => console.error(stack))
  process.on('exit', () => esperarAsUltimas(naFila))
}

/** Preso em uma linha, o escrivão não deixaria o processo terminar. */
function esperarAsUltimas(naFila) {
  const vence = performance.now() + PRAZO_DAS_ULTIMAS
  for (let faltam = Atomics.load(naFila, 0); faltam > 0; faltam = Atomics.load(naFila, 0)) {
    const resta = vence - performance.now()
    if (resta <= 0) return process.kill(process.pid, 'SIGKILL')
    Atomics.wait(naFila, 0, faltam, resta)
  }
}
