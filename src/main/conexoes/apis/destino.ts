import { lookup } from 'node:dns/promises'
import { isIP } from 'node:net'
import { tentar } from '#main/caminhos/disco'
import { erroEmUmaLinha } from '#main/conexoes/registro/campos'
import { hostDe } from '#main/conexoes/registro/endpoint'
import { enderecoProibido, hostProibido, portaAceita } from '#main/integrations/destinos'
import { type RecusaDeChamada, recusar } from './recusas'

/** O único endereço a que a chamada pode ir. */
export type DestinoValidado = { host: string; porta: number; ip: string }

const PRAZO_DO_DNS_MS = 4_000
const PORTA_DO_ESQUEMA: Record<string, number> = { 'https:': 443, 'http:': 80 }

export async function resolverDestino(
  alvo: URL,
): Promise<{ ok: true; destino: DestinoValidado } | RecusaDeChamada> {
  const portaDoEsquema = PORTA_DO_ESQUEMA[alvo.protocol]
  if (!portaDoEsquema) return recusar('host', `o esquema ${alvo.protocol} não é web`)
  const host = hostDe(alvo).replace(/\.+$/, '')
  const porta = Number(alvo.port || portaDoEsquema)
  if (!portaAceita(porta)) return recusar('host', `a porta ${porta} não é de serviço web`)
  const proibido = hostProibido(host)
  if (proibido) return recusar('host', `${host} ${proibido}`)
  if (isIP(host)) return { ok: true, destino: { host, porta, ip: host } }

  const busca = await tentar(lookup(host, { all: true, verbatim: true }), PRAZO_DO_DNS_MS)
  if (!busca.ok) {
    return busca.motivo === 'prazo'
      ? recusar('dns', `o endereço ${host} não respondeu em ${PRAZO_DO_DNS_MS / 1_000}s`)
      : recusar('dns', `não achei o endereço ${host} (${erroEmUmaLinha(busca.erro)})`)
  }
  for (const { address } of busca.valor) {
    const motivo = enderecoProibido(address)
    if (motivo) return recusar('endereco', `${host} aponta para ${address} — ${motivo}`)
  }
  const ip = busca.valor[0]?.address
  return ip ? { ok: true, destino: { host, porta, ip } } : recusar('dns', `o endereço ${host} não tem IP`)
}
