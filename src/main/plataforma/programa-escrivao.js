// Roda em uma linha de execução só dele, como está: o outro lado fica em `console-solto.js`.
import { writeSync } from 'node:fs'
import { isatty, WriteStream } from 'node:tty'
import { parentPort, workerData } from 'node:worker_threads'

const { naFila } = workerData
// Gravado como em um arquivo, o texto chegaria sem os acentos ao console do Windows.
const terminais = new Map([1, 2].filter(isatty).map((saida) => [saida, new WriteStream(saida)]))
for (const terminal of terminais.values()) terminal.on('error', () => {})

parentPort.on('message', ({ saida, texto }) => {
  const terminal = terminais.get(saida)
  if (terminal) terminal.write(texto)
  else escreverTudo(saida, Buffer.from(texto))
  Atomics.sub(naFila, 0, texto.length)
  Atomics.notify(naFila, 0)
})

function escreverTudo(saida, bytes) {
  for (let feito = 0; feito < bytes.length; ) {
    try {
      feito += writeSync(saida, bytes, feito)
    } catch (erro) {
      // Um disco cheio ou um leitor que se foi: a linha se perde.
      if (erro.code !== 'EAGAIN') return
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 50)
    }
  }
}
