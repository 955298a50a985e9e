import type { ServerResponse } from 'node:http'
import { setTimeout as esperar } from 'node:timers/promises'
import { nomeCompleto, responderLivremente } from './modelo-livre'
import { novoId, responderErroDoModelo, responderMensagem } from './resposta'
import type { Bloco, PedidoDeMensagem, Roteiros, Turno } from './roteiros'

const BUSCA_NA_WEB = 'web_search_20250305'

export async function atenderModelo(
  pedido: PedidoDeMensagem,
  resposta: ServerResponse,
  roteiros: Roteiros,
): Promise<void> {
  roteiros.registrar(pedido)
  // A ferramenta de busca do agente faz um pedido só dela, que não é um turno da conversa.
  const ehBusca = pedido.tools?.some(({ type }) => type === BUSCA_NA_WEB)
  const turno = ehBusca ? undefined : (roteiros.proximoTurno(pedido) ?? responderLivremente(pedido))
  await roteiros.passar(pedido)
  if (!turno) {
    responderMensagem(resposta, pedido, resultadoDaBusca(pedido))
    return
  }
  if (turno.silencio) return
  if (turno.espera) await esperar(turno.espera, undefined, { ref: false })
  if (turno.erro) responderErroDoModelo(resposta, turno.erro)
  else responderMensagem(resposta, pedido, blocosDoTurno(turno, pedido))
}

function blocosDoTurno({ texto, ferramentas = [] }: Turno, pedido: PedidoDeMensagem): Bloco[] {
  const usos = ferramentas.map(({ nome, entrada }) => ({
    type: 'tool_use',
    id: novoId('toolu'),
    name: nomeCompleto(nome, pedido),
    input: entrada,
  }))
  return texto === undefined ? usos : [{ type: 'text', text: texto }, ...usos]
}

function resultadoDaBusca({ messages }: PedidoDeMensagem): Bloco[] {
  const busca = JSON.stringify(messages.at(-1)?.content ?? '')
  const id = novoId('srvtoolu')
  const pagina = {
    type: 'web_search_result',
    title: 'Página de exemplo sobre a sua busca',
    url: 'https://busca.example/resultado',
    encrypted_content: '',
    page_age: null,
  }
  return [
    { type: 'server_tool_use', id, name: 'web_search', input: { query: busca } },
    { type: 'web_search_tool_result', tool_use_id: id, content: [pagina] },
    { type: 'text', text: 'Achei uma página de exemplo em https://busca.example/resultado.' },
  ]
}
