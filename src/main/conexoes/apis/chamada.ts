import { catalogo } from '#main/conexoes/registro/catalogo'
import { type RegistroDeChamada, registroDeChamada } from '#main/conexoes/usos'
import { resolverDestino } from './destino'
import type { RespostaDoEndpoint } from './envio'
import { type EntradaDaChamada, montarPedido, nomePedido } from './pedido'
import { type RecusaDeChamada, recusaDaApi } from './recusas'

/** Um 4xx ou um 5xx também é resposta. `recusa` é o texto para o modelo; `detalhe`, só o que houve. */
export type ResultadoDaChamada = (RespostaDoEndpoint | { ok: false; recusa: string; detalhe: string }) & {
  registro: RegistroDeChamada
}

export async function chamarEndpoint(entrada: EntradaDaChamada): Promise<ResultadoDaChamada> {
  const nome = nomePedido(entrada)
  const recusada = registroDeChamada(nome, catalogo().endpoints.get(nome)?.publico)
  const montado = montarPedido(entrada)
  if (!montado.ok) return naoDeu(montado, recusada)
  const { pedido } = montado
  const comChave = { ...recusada, idempotencia: pedido.idempotencia }
  const resolvido = await resolverDestino(pedido.alvo)
  if (!resolvido.ok) return naoDeu(resolvido, comChave)

  // O TLS do Node só é carregado por quem chama um endpoint.
  const { enviarParaDestinoValidado } = await import('./envio')
  const { duracaoMs, bytes, ...envio } = await enviarParaDestinoValidado(pedido, resolvido.destino)
  const enviada = { ...comChave, duracaoMs, bytes, status: envio.status }
  if (envio.ok) return { ...envio, registro: { ...enviada, desfecho: 'ok' } }
  return naoDeu(envio, { ...enviada, desfecho: envio.motivo === 'redirecionado' ? 'recusado' : 'falhou' })
}

const naoDeu = ({ motivo, detalhe }: RecusaDeChamada, registro: RegistroDeChamada): ResultadoDaChamada => ({
  ok: false,
  detalhe,
  recusa: recusaDaApi(motivo, detalhe, registro.endpoint),
  registro: { ...registro, motivo },
})
