import { setImmediate as fimDaVolta } from 'node:timers/promises'

const VOLTA_FOLGADA_MS = 10
/** Em um computador que nunca folga, o cliente não pode ficar sem resposta. */
const TETO_DE_VOLTAS = 5

let ultimaAbertura = Promise.resolve()

/**
 * Montar um agente prende o aplicativo por um instante. Um de cada vez, e depois de uma volta folgada do laço
 * de eventos: esse instante não se soma ao de outra abertura, de uma gravação ou de uma leva de mensagens.
 */
export function vezDeAbrir(): Promise<void> {
  ultimaAbertura = ultimaAbertura.then(esperarFolga)
  return ultimaAbertura
}

async function esperarFolga(): Promise<void> {
  // Da volta em curso não se sabe quanto já levou.
  await fimDaVolta()
  for (let volta = 0; volta < TETO_DE_VOLTAS; volta++) {
    const inicio = performance.now()
    await fimDaVolta()
    if (performance.now() - inicio < VOLTA_FOLGADA_MS) return
  }
}
