import { timingSafeEqual } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'

type PedidoAoWebhook = { origem: string | undefined; cabecalhos: IncomingHttpHeaders; url: URL }
type Recusa = { status: number; motivo: string }

/** É por este nome que um WAHA em contêiner alcança a máquina. */
const HOSPEDEIRO_DO_CONTEINER = 'host.docker.internal'

const ORIGENS_LOCAIS = ['127.0.0.1', '::1', '::ffff:127.0.0.1']
const HOSTS_LOCAIS = ['127.0.0.1', 'localhost', '::1', '[::1]', HOSPEDEIRO_DO_CONTEINER]
const CABECALHOS_DE_NAVEGADOR = ['origin', 'referer', 'sec-fetch-site', 'sec-fetch-mode']

/** Ouvir só no loopback não basta: qualquer página aberta neste computador também o alcança. */
export function recusar({ origem, cabecalhos, url }: PedidoAoWebhook, token: string): Recusa | null {
  if (!ORIGENS_LOCAIS.includes(origem ?? ''))
    return { status: 403, motivo: `origem ${origem || 'desconhecida'}` }

  const host = (cabecalhos.host ?? '').toLowerCase().replace(/(?<!:):\d+$/, '')
  if (!HOSTS_LOCAIS.includes(host)) return { status: 403, motivo: `Host "${host || 'vazio'}"` }

  if (CABECALHOS_DE_NAVEGADOR.some((nome) => nome in cabecalhos))
    return { status: 403, motivo: 'pedido veio de navegador' }

  const tipo = (cabecalhos['content-type'] ?? '').toLowerCase()
  if (!tipo.startsWith('application/json'))
    return { status: 415, motivo: `Content-Type "${tipo || 'vazio'}"` }

  const noCabecalho = cabecalhos['x-webhook-token']
  const enviado = typeof noCabecalho === 'string' ? noCabecalho : url.searchParams.get('token')
  return enviado && saoIguais(enviado, token) ? null : { status: 401, motivo: 'token ausente ou errado' }
}

function saoIguais(enviado: string, token: string): boolean {
  const [um, outro] = [Buffer.from(enviado), Buffer.from(token)]
  return um.length === outro.length && timingSafeEqual(um, outro)
}
