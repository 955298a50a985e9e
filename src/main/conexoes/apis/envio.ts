import type { ClientRequest, IncomingMessage } from 'node:http'
import { request } from 'node:https'
import { isIP, type LookupFunction } from 'node:net'
import { type Duplex, pipeline } from 'node:stream'
import { StringDecoder } from 'node:string_decoder'
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib'
import { textoDosBytes } from '#main/base/codificacao'
import { ignorar } from '#main/base/erros'
import { primeirosCaracteres } from '#main/base/texto'
import { erroEmUmaLinha } from '#main/conexoes/registro/campos'
import { autenticar } from './credencial'
import type { DestinoValidado } from './destino'
import type { PedidoAoEndpoint } from './pedido'
import { type RecusaDeChamada, recusar } from './recusas'
import { esconderSegredos } from './sigilo'

export type RespostaDoEndpoint = { ok: true; status: number; tipo: string; corpo: string; truncado: boolean }

type Desfecho = RespostaDoEndpoint | RecusaDeChamada
/** Até onde a chamada chegou, mesmo que tenha falhado. */
type Recebido = { status?: number; bytes: number }
type Envio = Desfecho & Recebido & { duracaoMs: number }

const TIPO_DE_TEXTO = /^$|^text\/|^application\/(?:json|xml|xhtml\+xml|x-www-form-urlencoded)|\+json/
/** Nenhuma foi pedida, mas há servidor que comprime assim mesmo. */
const DESCOMPRESSORES: Record<string, () => Duplex> = {
  gzip: createGunzip,
  'x-gzip': createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
}

export async function enviarParaDestinoValidado(
  pedido: PedidoAoEndpoint,
  destino: DestinoValidado,
): Promise<Envio> {
  const autenticacao = autenticar(pedido)
  if (!autenticacao.ok) return { ...autenticacao, bytes: 0, duracaoMs: 0 }
  const { cabecalhos, segredos } = autenticacao
  const esconder = (texto: string) => esconderSegredos(texto, [...segredos, ...pedido.chaves])

  const inicio = performance.now()
  const recebido: Recebido = { bytes: 0 }
  const desfecho = await acompanhar(abrir(pedido, destino, cabecalhos), pedido, recebido)
  const medidas = { ...recebido, duracaoMs: Math.round(performance.now() - inicio) }
  return desfecho.ok
    ? { ...medidas, ...desfecho, corpo: esconder(desfecho.corpo) }
    : { ...medidas, ...desfecho, detalhe: esconder(desfecho.detalhe) }
}

function abrir(
  { endpoint, alvo, cabecalhos }: PedidoAoEndpoint,
  destino: DestinoValidado,
  credencial: Record<string, string>,
): ClientRequest {
  return request({
    // O nome, e não o IP: é por ele que o certificado é conferido.
    host: destino.host,
    port: destino.porta,
    path: alvo.pathname + alvo.search,
    method: endpoint.metodo,
    headers: { ...cabecalhos, ...credencial },
    lookup: sempreNoEnderecoValidado(destino),
    // Uma conexão reaproveitada não passaria pelo `lookup`.
    agent: false,
    // Dito aqui, nenhuma variável de ambiente o desliga.
    rejectUnauthorized: true,
    timeout: endpoint.prazoMs,
  })
}

/** Perguntado de novo, o nome poderia responder um endereço da rede interna. */
function sempreNoEnderecoValidado({ host, ip }: DestinoValidado): LookupFunction {
  return (nome, { all }, responder) => {
    if (nome.toLowerCase().replace(/\.+$/, '') !== host)
      responder(new Error(`destino inesperado (${nome})`), '')
    else if (all) responder(null, [{ address: ip, family: isIP(ip) }])
    else responder(null, ip, isIP(ip))
  }
}

/** Vale o primeiro fim, qualquer que seja, e ele fecha a conexão. */
function acompanhar(chamada: ClientRequest, pedido: PedidoAoEndpoint, recebido: Recebido) {
  const { endpoint, corpo } = pedido
  return new Promise<Desfecho>((resolver) => {
    const terminar = (desfecho: Desfecho) => {
      clearTimeout(relogio)
      resolver(desfecho)
      chamada.destroy()
    }
    const falhar = (erro: unknown) => terminar(recusar('rede', erroEmUmaLinha(erro)))
    const segundos = Math.round(endpoint.prazoMs / 1_000)
    const relogio = setTimeout(
      () => terminar(recusar('prazo', `não respondeu em ${segundos}s`)),
      endpoint.prazoMs,
    )
    chamada
      .on('timeout', () => terminar(recusar('prazo', `parou de responder no meio (${segundos}s)`)))
      .on('error', falhar)
      .on('response', (resposta) => lerResposta(resposta, pedido, recebido).then(terminar, falhar))
      .end(corpo)
  })
}

async function lerResposta(
  resposta: IncomingMessage,
  { endpoint: { tetoRespostaBytes: teto }, alvo }: PedidoAoEndpoint,
  recebido: Recebido,
): Promise<Desfecho> {
  const { statusCode: status = 0, headers } = resposta
  recebido.status = status
  if (status >= 300 && status <= 399) {
    return recusar(
      'redirecionado',
      `respondeu ${status} redirecionando para ${resumirLocalizacao(headers.location, alvo.href)}`,
    )
  }
  const tipo = (headers['content-type'] ?? '').replace(/;.*/, '').trim().toLowerCase()
  if (!TIPO_DE_TEXTO.test(tipo)) return recusar('tipo-de-resposta', `a resposta não é texto (${curto(tipo)})`)

  const semCorpo = status === 204 || headers['content-length'] === '0'
  const compressao = (!semCorpo && headers['content-encoding']?.trim().toLowerCase()) || 'identity'
  const descomprimir = DESCOMPRESSORES[compressao]
  if (!descomprimir && compressao !== 'identity')
    return recusar(
      'tipo-de-resposta',
      `a resposta veio comprimida de um jeito que eu não abro (${curto(compressao)})`,
    )

  const pedacos: Buffer[] = []
  // O teto vale para o que sai: poucos bytes podem virar gigabytes.
  const conteudo = descomprimir ? pipeline(resposta, descomprimir(), ignorar) : resposta
  for await (const pedaco of conteudo as AsyncIterable<Buffer>) {
    pedacos.push(pedaco)
    recebido.bytes += pedaco.length
    if (recebido.bytes > teto) break
  }
  const truncado = recebido.bytes > teto
  const corpo = decodificar(Buffer.concat(pedacos).subarray(0, teto), truncado)
  return { ok: true, status, tipo: curto(tipo) || 'sem tipo', corpo, truncado }
}

/** Pelo conteúdo: muito sistema antigo não diz a codificação, só a diz dentro do XML, ou diz uma e manda outra. */
function decodificar(bytes: Buffer, truncado: boolean): string {
  const decodificador = new StringDecoder('utf8')
  // `write` segura a letra que o teto partiu ao meio.
  const texto = truncado ? decodificador.write(bytes) : decodificador.end(bytes)
  return texto.includes('\uFFFD') ? textoDosBytes(bytes) : texto
}

function resumirLocalizacao(location = '', alvo: string): string {
  const texto = location.trim()
  if (!texto) return 'um endereço que não veio na resposta'
  if (!URL.canParse(texto, alvo)) return curto(texto)
  const { protocol, host, pathname } = new URL(texto, alvo)
  return curto(`${protocol}//${host}${pathname}`)
}

/** O que o outro lado escreve em um cabeçalho chega ao modelo fora da cerca. */
const curto = (texto: string): string => primeirosCaracteres(texto.replace(/\s+/g, ' '), 120)
