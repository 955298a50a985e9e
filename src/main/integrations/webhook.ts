/*
 * Runs a development HTTP server, bound to loopback, that turns posted events into calls to
 * `aoReceber`. `startWebhookServer` decides whether and where to listen; `admitir` then screens
 * each request and answers the ones it turns away, and `receber` collects the body of the rest,
 * replies, and only then hands the event on. The refusal count belongs to the module, so servers
 * started in the same process share it.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { codigoDoErro } from '#main/base/erros'
import { apara } from '#main/base/texto'
import { PADROES } from '#main/conta/ambiente'
import { appEmpacotado } from '#main/plataforma/aplicativo'
import { type AoReceberEvento, entregarEvento, lerEvento } from './eventos-do-whatsapp'
import { recusar } from './recusas-do-webhook'

const CAMINHO = '/webhooks/waha'
/**
 * Compared with the length of the decoded string, so it counts UTF-16 units, not bytes.
 */
const TETO_DO_CORPO = 256 * 1024
const TETO_DE_RECUSAS_REGISTRADAS = 10

/**
 * Never reset: the limit on logged refusals holds for the life of the process.
 */
let recusas = 0

/**
 * Só em desenvolvimento, e com um segredo em `WEBHOOK_TOKEN`: recebe os eventos direto de um WAHA desta máquina,
 * cujo hook aponta para cá com `?token=<segredo>`. `null` quando não sobe.
 */
export function startWebhookServer(aoReceber: AoReceberEvento, portaEscolhida?: number): Server | null {
  if (appEmpacotado) {
    console.log('🔒 [webhook] webhook local NÃO sobe no app instalado — as mensagens chegam pelo relay')
    return null
  }
  // Quase ninguém precisa dele: sem o segredo, ele não existe nem avisa.
  const token = apara(process.env.WEBHOOK_TOKEN)
  if (!token) return null
  // `??` keeps an explicit 0, which lets the system pick a free port; the environment variable
  // does not accept 0.
  const porta = portaEscolhida ?? portaDoAmbiente()

  const servidor = createServer((pedido, resposta) => {
    if (admitir(pedido, resposta, token)) receber(pedido, resposta, aoReceber)
  })
  // A failed `listen` arrives here as an event; with no listener it would be an uncaught exception
  // and could bring the application down.
  servidor.on('error', (erro) => {
    console.warn(
      codigoDoErro(erro) === 'EADDRINUSE'
        ? `[webhook] porta ${porta} já está ocupada — webhook local desligado (quem está nela pode ser outro processo recebendo os hooks)`
        : `[webhook] falhou (${erro.message}) — webhook local desligado`,
    )
    servidor.close()
  })
  // Returns before the port is open, so a caller that needs the address has to wait for
  // `listening`.
  return servidor.listen(porta, '127.0.0.1', () => {
    const { port } = servidor.address() as AddressInfo
    console.log(`[webhook] dev: ouvindo em http://127.0.0.1:${port}${CAMINHO} (só loopback, com token)`)
  })
}

/**
 * Blank falls back to the default silently; "abc", "0", "70000" or "3000.5" do so with a warning.
 */
function portaDoAmbiente(): number {
  const valor = apara(process.env.WEBHOOK_PORT)
  const porta = Number(valor || PADROES.WEBHOOK_PORT)
  if (Number.isInteger(porta) && porta >= 1 && porta <= 65_535) return porta
  console.warn(`[webhook] WEBHOOK_PORT inválida ("${valor}") — usando ${PADROES.WEBHOOK_PORT}`)
  return Number(PADROES.WEBHOOK_PORT)
}

/** Quando não admite, já respondeu. */
function admitir(pedido: IncomingMessage, resposta: ServerResponse, token: string): boolean {
  const [alvo, base] = [pedido.url ?? '', `http://127.0.0.1:${pedido.socket.localPort}`]
  // A target such as `//[` would make `new URL` throw inside the request handler; as `null` it
  // ends in the 404 below.
  const url = URL.canParse(alvo, base) ? new URL(alvo, base) : null
  if (pedido.method !== 'POST' || url?.pathname !== CAMINHO) {
    resposta.writeHead(404).end()
    return false
  }
  // Runs only for the right method and path, so a 404 is neither counted nor logged.
  const recusa = recusar({ origem: pedido.socket.remoteAddress, cabecalhos: pedido.headers, url }, token)
  if (!recusa) return true
  recusas++
  if (recusas <= TETO_DE_RECUSAS_REGISTRADAS) console.warn(`[webhook] pedido recusado (${recusa.motivo})`)
  // The equality prints this once, right after the tenth refusal; later ones still get their
  // status, without a line.
  if (recusas === TETO_DE_RECUSAS_REGISTRADAS) console.warn('[webhook] muitas recusas — parando de registrar')
  resposta.writeHead(recusa.status).end()
  return false
}

function receber(pedido: IncomingMessage, resposta: ServerResponse, aoReceber: AoReceberEvento): void {
  let corpo = ''
  // Decoding in the stream keeps a character split between two chunks whole.
  pedido.setEncoding('utf8').on('data', (pedaco: string) => {
    // After a 413 the rest of the body is dropped, so memory stops growing and the headers are not
    // written twice.
    if (resposta.headersSent) return
    corpo += pedaco
    if (corpo.length > TETO_DO_CORPO)
      resposta.writeHead(413, { Connection: 'close' }).end(() => pedido.destroy())
  })
  pedido.on('end', () => {
    // The body may end before the request is destroyed; an oversized one must not be delivered.
    if (resposta.headersSent) return
    // Antes de ler: quem manda nunca espera pelo caminho da mensagem.
    resposta.writeHead(200, { 'Content-Type': 'application/json' }).end('{"received":true}')
    entregarEvento(lerEvento(corpo, '[webhook]'), aoReceber, '[webhook]')
  })
}
