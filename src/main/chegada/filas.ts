import * as fila from '#main/agents/entradas/whatsapp/fila'
import { type Conversa, chaveDaConversa } from '#main/base/conversa'
import { semFalhar } from '#main/base/erros'
import { andarAsFilas, runtimes } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { ajustarFreio } from './freio'

/** Diz se a mensagem era a resposta ao menu da fila, seja de quem for a fila em que ele espera. */
export function responderMenuDaFila(conversa: Conversa, texto: string): boolean {
  const chave = chaveDaConversa(conversa)
  // A Obrela já falou com ele: um "sim" ou um "2" responde a ela.
  if (store.emAberto().some((uma) => uma.respondeu && chaveDaConversa(uma) === chave)) return false
  let respondeu = false
  for (const runtime of runtimes.values()) {
    semFalhar(() => {
      const leitura = fila.responderMenuDaFila(runtime, conversa, texto)
      if (leitura === 'aguardar' || leitura === 'sair' || leitura === 'ja-chamado') respondeu = true
    }, '[fila] não consegui ler a resposta ao menu da fila:')
  }
  return respondeu
}

/** A cada minuto: é por aqui que o freio e as filas sabem do que o gestor mudou. */
export function tiqueDasFilas(): void {
  ajustarFreio()
  andarAsFilas()
}
