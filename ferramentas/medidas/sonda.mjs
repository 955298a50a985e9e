// Carregada antes do aplicativo (`--import`): conta, em linhas do terminal, o que só se vê de dentro dele.
import processos from 'node:child_process'
import { readFileSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { WebSocket } from 'ws'

const PASSO_DO_VIGIA = 5

// Os processos que o aplicativo abre não levam a sonda.
delete process.env.NODE_OPTIONS

const contar = (oQue, valor) => console.log(`[sonda] ${oQue} ${valor}`)

/** Anda com o relógio, mas para enquanto este processo espera por um núcleo que outro ocupa. */
function agora() {
  const [, naFila] = readFileSync('/proc/thread-self/schedstat', 'utf8').split(' ')
  return performance.now() - Number(naFila) / 1e6
}

let ultimoQuadro = 0
const { emit } = WebSocket.prototype
WebSocket.prototype.emit = function (evento, ...dados) {
  if (evento === 'message') ultimoQuadro = agora()
  return emit.call(this, evento, ...dados)
}

const { spawn } = processos
processos.spawn = (programa, argumentos, opcoes) => {
  const processo = spawn(programa, argumentos, opcoes)
  if (argumentos?.[0]?.endsWith('programa-lancador.js')) ouvirOLancador(processo)
  return processo
}
syncBuiltinESMExports()

function ouvirOLancador(lancador) {
  const { send } = lancador
  lancador.send = (pedido, ...resto) => {
    if (pedido.tipo === 'abrir') contar('ate-o-agente', agora() - ultimoQuadro)
    return send.call(lancador, pedido, ...resto)
  }
  lancador.on('message', ({ tipo }) => tipo === 'saiu' && contar('agente-saiu', 1))
}

let maiorPausa = 0
let ultimaVolta = agora()
setInterval(() => {
  const volta = agora()
  maiorPausa = Math.max(maiorPausa, volta - ultimaVolta - PASSO_DO_VIGIA)
  ultimaVolta = volta
}, PASSO_DO_VIGIA).unref()

setFlagsFromString('--expose-gc')
const recolherLixo = runInNewContext('gc')

process.on('SIGUSR2', () => {
  contar('maior-pausa', maiorPausa)
  recolherLixo()
  recolherLixo()
  const { heapUsed, external } = process.memoryUsage()
  contar('memoria', heapUsed + external)
  maiorPausa = 0
  ultimaVolta = agora()
})
