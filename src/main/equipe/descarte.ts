import { esvaziarFila } from '#main/agents/entradas/whatsapp/fila'
import { esquecerNovidades } from '#main/agents/execucao/novidades'
import { registrarColeta } from '#main/agents/execucao/registro-da-coleta'
import { comOQueJaFiz, marcasDoRelato, oQueJaFiz } from '#main/agents/execucao/relato'
import { esquecerConversasDoNumero } from '#main/agents/memoria/conversas'
import { INTERRUPCOES } from '#main/agents/runtime/interrupcoes'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { largarPedidosDeToken } from '#main/gestor/token/aprovacoes'
import { esquecerTelefonesDosLids } from '#main/whatsapp/telefone-do-lid'
import { getRuntime, largarTudo, runtimes } from './runtimes'

/** As execuções, as filas e a memória curta guardam fala de terceiros. Quem estava de serviço continua. */
export function descartarWhatsAppEmAndamento(): void {
  esquecerTelefonesDosLids()
  esquecerNovidades()
  for (const [id, antigo] of [...runtimes]) {
    const trabalhava = antigo.isRunning()
    contarOQueFicouPeloMeio(antigo)
    largarTudo(antigo, 'limpeza')
    antigo.descartado = true
    runtimes.delete(id)
    try {
      if (trabalhava) getRuntime(id).start()
      if (antigo.apresentacaoPendente) getRuntime(id).apresentacaoPendente = true
    } catch (erro) {
      console.error('[whatsapp] não consegui recriar o runtime de', id, erro)
    }
  }
}

export function descartarAtendimentosDoNumero(slot: number): void {
  largarPedidosDeToken((pedido) => pedido.slot === slot)
  esquecerNovidades(slot)
  for (const runtime of runtimes.values()) {
    esvaziarFila(runtime, slot)
    runtime.interrupt('limpeza', (execucao) => execucao.slot === slot)
    esquecerConversasDoNumero(runtime.conversas, slot)
  }
}

/** Agora, e não quando cada execução terminar: o que for escrito aqui ainda passa pela limpeza. */
function contarOQueFicouPeloMeio(runtime: AntRuntime): void {
  const coletas = [...runtime.coletasEmVoo]
  for (const coleta of coletas) registrarColeta(runtime, coleta)
  if (runtime.raiaDoGestor.ocupada)
    runtime.say(
      comOQueJaFiz(INTERRUPCOES.limpeza.aoGestor, coletas.flatMap(oQueJaFiz)),
      marcasDoRelato(coletas),
    )
}
