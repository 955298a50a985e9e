import { setImmediate as fimDaVolta } from 'node:timers/promises'

const VOLTA_FOLGADA_MS = 10
/** Em um computador que nunca folga, o cliente não pode ficar sem resposta. */
const TETO_DE_VOLTAS = 5

let ultimaAbertura = Promise.resolve()
/** As execuções que ainda não ouviram o seu agente. */
const abrindo = new Set<object>()

/** Responde o que chamar quando o agente der sinal de vida, ou a execução acabar. */
export function contarAbertura(): () => void {
  const execucao = {}
  abrindo.add(execucao)
  return () => void abrindo.delete(execucao)
}

/** O que pode esperar espera: abrir um agente ocupa o computador de quem está sendo atendido. */
export const alguemAbreAgente = (): boolean => abrindo.size > 0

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
