import type { WebSocket } from 'ws'
import { mensagemDoErro } from '#main/base/erros'

export type Transporte = 'cabecalho' | 'query'
type Tentativa = { endereco: string; chave: string; transporte: Transporte; cursor: number | null }

export type GanchosDaLigacao = {
  aoAbrir: () => void
  aoValidar: () => void
  aoReceber: (quadro: string) => void
  aoFalhar: () => void
  aoRecusarChave: () => void
}

const PRAZO_DO_APERTO_DE_MAO = 15_000
const PRAZO_DA_VALIDACAO = 30_000
const INTERVALO_DO_PULSO = 25_000
const PRAZO_DO_PONG = 20_000
const CHAVE_RECUSADA = 4001

/** Uma ligação, da abertura ao fim. Nunca rejeita: diz se o serviço respondeu, mesmo que com uma recusa. */
export async function manterLigacao(tentativa: Tentativa, ganchos: GanchosDaLigacao): Promise<boolean> {
  try {
    return await acompanhar(await abrirSocket(tentativa), tentativa, ganchos)
  } catch (erro) {
    registrarErro(erro, tentativa)
    return false
  }
}

async function abrirSocket({ endereco, chave, transporte, cursor }: Tentativa): Promise<WebSocket> {
  // Só agora: a janela não espera por este pacote para abrir.
  const { WebSocket } = await import('ws')
  const parametros = [
    ...(chave && transporte === 'query' ? [`token=${encodeURIComponent(chave)}`] : []),
    ...(cursor === null ? [] : [`desde=${cursor}`]),
  ].join('&')
  const emenda = endereco.includes('?') ? '&' : '?'
  return new WebSocket(parametros ? endereco + emenda + parametros : endereco, {
    handshakeTimeout: PRAZO_DO_APERTO_DE_MAO,
    // Um quadro por volta do laço de eventos: depois de uma queda, o atraso chega todo de uma vez.
    allowSynchronousEvents: false,
    headers: chave && transporte === 'cabecalho' ? { authorization: `Bearer ${chave}` } : {},
  })
}

function acompanhar(socket: WebSocket, tentativa: Tentativa, ganchos: GanchosDaLigacao): Promise<boolean> {
  let respondeu = false
  let validacao: NodeJS.Timeout | undefined

  socket.on('unexpected-response', (pedido, { statusCode }) => {
    respondeu = true
    pedido.destroy(new Error(`o serviço respondeu ${statusCode}`))
  })
  socket.on('open', () => {
    respondeu = true
    console.log(
      `Relay conectado: ${tentativa.endereco.split('?')[0]} (credencial no ${tentativa.transporte})`,
    )
    ganchos.aoAbrir()
    validacao = setTimeout(ganchos.aoValidar, PRAZO_DA_VALIDACAO)
    vigiarSilencio(socket)
  })
  socket.on('message', (dados) => ganchos.aoReceber(String(dados)))
  socket.on('error', (erro) => {
    registrarErro(erro, tentativa)
    ganchos.aoFalhar()
    socket.terminate()
  })
  return new Promise((fechada) => {
    socket.on('close', (codigo) => {
      if (codigo === CHAVE_RECUSADA) {
        console.warn('[relay] o serviço recusou a chave da conta')
        ganchos.aoRecusarChave()
      }
      clearTimeout(validacao)
      fechada(respondeu)
    })
  })
}

/** Uma rede que some não fecha o socket: sem isto ele ficaria "ao vivo" sem receber nada. */
function vigiarSilencio(socket: WebSocket): void {
  let ultimoDado = performance.now()
  let esperaDoPong: NodeJS.Timeout | undefined
  const anotarDado = () => {
    ultimoDado = performance.now()
    clearTimeout(esperaDoPong)
  }
  const pulso = setInterval(() => {
    if (performance.now() - ultimoDado < INTERVALO_DO_PULSO) return
    socket.ping()
    esperaDoPong = setTimeout(() => {
      console.warn('[relay] sem resposta ao ping — derrubando socket')
      socket.terminate()
    }, PRAZO_DO_PONG)
  }, INTERVALO_DO_PULSO)

  for (const dado of ['message', 'ping', 'pong']) socket.on(dado, anotarDado)
  socket.on('close', () => {
    clearInterval(pulso)
    clearTimeout(esperaDoPong)
  })
}

/** Só a mensagem, e sem a chave: o erro de um endereço inválido traz o endereço inteiro. */
function registrarErro(erro: unknown, { chave }: Tentativa): void {
  const formas = chave ? [encodeURIComponent(chave), chave] : []
  const mensagem = formas.reduce((texto, forma) => texto.replaceAll(forma, '***'), mensagemDoErro(erro))
  console.error('[relay] erro:', mensagem)
}
