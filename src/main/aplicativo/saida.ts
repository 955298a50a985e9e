import { largarAutorizacoes } from '#main/agenda/autorizacao'
import { esvaziarFila } from '#main/agents/entradas/whatsapp/fila'
import { avisarQueOAppFechou } from '#main/agents/execucao/relato'
import { largarOQueEsperaAVez } from '#main/chegada/limpezas'
import { encerrarConsultas } from '#main/conexoes/bancos/motor'
import { cancelarColetasNoFechamento } from '#main/conexoes/senha/coleta'
import { contarPedidosInterrompidos } from '#main/conversa/pedidos-interrompidos'
import { runtimes } from '#main/equipe/runtimes'
import { largarPedidosDeToken } from '#main/gestor/token/aprovacoes'
import { pararTudo } from '#main/navegador/navegacao'
import { encerrarDitado } from '#main/plataforma/ditado/ditado'
import { terminarPedidos } from '#main/plataforma/janela/pedidos'
import { store } from '#main/store/store'
import { recolherPendencias } from '#main/tela/janela-principal'

/** Síncrono do começo ao fim: logo depois vem a trava da troca de conta, ou o fim do processo. */
export function encerrarTrabalhos(): void {
  cancelarColetasNoFechamento()
  largarOQueEsperaAVez()
  largarPedidosDeToken()
  largarAutorizacoes()
  // Senão o fim de cada agente diria "Chegou a sua vez" a quem ninguém vai atender.
  for (const runtime of runtimes.values()) esvaziarFila(runtime)
  avisarDasTarefasInterrompidas()
  encerrarConsultas()
  pararTudo()
  store.gravarAgora()
  encerrarDitado()
}

/** Depois de `encerrarTrabalhos`, que não pode esperar pela página: o sistema que desliga dá pouco tempo. */
export async function guardarOQueFalta(): Promise<void> {
  await recolherPendencias()
  await terminarPedidos()
  store.gravarAgora()
}

/** Antes da gravação: o aviso no canal dela é o que o gestor lê quando abrir de novo. */
function avisarDasTarefasInterrompidas(): void {
  for (const runtime of runtimes.values()) {
    try {
      avisarQueOAppFechou(runtime)
    } catch (erro) {
      console.error('[equipe] não consegui avisar sobre a tarefa interrompida:', erro)
    }
  }
  contarPedidosInterrompidos()
}
