import type { IncomingMessage, ServerResponse } from 'node:http'
import { text } from 'node:stream/consumers'
import { renderSVG } from 'uqr'
import { responder, urlDe } from '../http'
import type { Operacao } from './imprevistos'
import { type Arquivo, chatDe } from './mensagens'
import type { Numero } from './numeros'
import type { WhatsApp } from './whatsapp'

type Pedido = {
  whatsapp: WhatsApp
  numero: Numero
  alvo: string
  corpo: Record<string, unknown>
  servidor?: string
}
type Resposta = [status: number, corpo: unknown] | Arquivo
type Rota = { metodo: 'GET' | 'POST'; soVinculado?: true; atender: (pedido: Pedido) => Resposta }

const FEITO: Resposta = [200, { ok: true }]
const MIDIA_SUMIU: Resposta = [404, { error: 'O serviço não tem mais este arquivo.' }]
const NAO_VINCULADO: Resposta = [409, { error: 'Este número de WhatsApp não está conectado.' }]

const ROTAS: Record<Operacao, Rota> = {
  info: { metodo: 'GET', atender: informar },
  connect: { metodo: 'POST', atender: conectar },
  logout: { metodo: 'POST', atender: desconectar },
  qr: { metodo: 'GET', atender: mostrarQr },
  grupos: { metodo: 'GET', soVinculado: true, atender: ({ numero }) => [200, { grupos: numero.grupos }] },
  existe: { metodo: 'GET', soVinculado: true, atender: consultarNumero },
  enviar: { metodo: 'POST', soVinculado: true, atender: enviarTexto },
  'enviar-arquivo': { metodo: 'POST', soVinculado: true, atender: enviarArquivo },
  midia: { metodo: 'GET', atender: (pedido) => midiaDe(pedido) ?? MIDIA_SUMIU },
  transcrever: { metodo: 'POST', atender: transcrever },
}

/** Tudo o que fica sob `/whatsapp/`, já com a chave conferida. */
export async function atenderWhatsApp(
  pedido: IncomingMessage,
  resposta: ServerResponse,
  whatsapp: WhatsApp,
): Promise<void> {
  const dada = await respostaPara(pedido, whatsapp)
  if (Array.isArray(dada)) responder(resposta, ...dada)
  else resposta.writeHead(200, { 'content-type': 'application/octet-stream' }).end(dada.conteudo)
}

export const imagemDoQr = (codigo: string): string =>
  `data:image/svg+xml;base64,${btoa(renderSVG(codigo, { border: 4 }))}`

async function respostaPara(pedido: IncomingMessage, whatsapp: WhatsApp): Promise<Resposta> {
  const { pathname, searchParams } = urlDe(pedido)
  const [, , nome = '', midia = ''] = pathname.split('/')
  const operacao = nome as Operacao
  const rota = Object.hasOwn(ROTAS, nome) ? ROTAS[operacao] : undefined
  if (!rota || rota.metodo !== pedido.method)
    return [404, { error: 'O serviço local não tem este endereço.' }]
  const slot = Number(searchParams.get('slot'))
  if (!whatsapp.numeros.todos[slot]) return [400, { error: 'Este número não existe na conta.' }]

  const corpo = JSON.parse((await text(pedido)) || '{}')
  const alvo = String(corpo.to ?? searchParams.get('numero') ?? decodeURIComponent(midia))
  whatsapp.anotar({ operacao, slot, alvo })
  const falha = await whatsapp.imprevistos.passar({ operacao, slot, alvo })
  if (falha) return [falha.status ?? 502, { error: falha.erro, codigo: falha.codigo }]

  const numero = whatsapp.numeros.de(slot)
  if (rota.soVinculado && numero.status !== 'WORKING') return NAO_VINCULADO
  return rota.atender({ whatsapp, numero, alvo, corpo, servidor: pedido.headers.host })
}

function informar({ numero: { status, conta, slot }, servidor }: Pedido): Resposta {
  return [200, { status, conta, slot, servidor }]
}

function conectar({ whatsapp, numero }: Pedido): Resposta {
  whatsapp.numeros.parear(numero.slot)
  return FEITO
}

function desconectar({ whatsapp, numero }: Pedido): Resposta {
  whatsapp.numeros.desvincular(numero.slot)
  return FEITO
}

function mostrarQr({ numero: { codigo } }: Pedido): Resposta {
  if (!codigo) return [404, { error: 'Este número não está esperando um pareamento.' }]
  return [200, { qr: imagemDoQr(codigo) }]
}

function consultarNumero({ whatsapp, alvo }: Pedido): Resposta {
  const cadastro = whatsapp.cadastros.get(alvo)
  if (cadastro === null) return [200, { existe: false, motivo: 'Este número não tem WhatsApp.' }]
  return [200, { existe: true, chatId: cadastro ?? chatDe(alvo) }]
}

function enviarTexto({ whatsapp, numero, alvo, corpo }: Pedido): Resposta {
  if (!alvo || !corpo.text) return [400, { error: 'Faltou o destinatário ou o texto.' }]
  whatsapp.enviar({ slot: numero.slot, para: chatDe(alvo), texto: String(corpo.text) })
  return FEITO
}

function enviarArquivo({ whatsapp, numero, alvo, corpo }: Pedido): Resposta {
  const { nome, mimetype, base64, legenda = '' } = corpo
  if (!alvo || !nome || !mimetype || typeof base64 !== 'string')
    return [400, { error: 'Faltou o destinatário ou o arquivo.' }]
  const arquivo = { nome: String(nome), tipo: String(mimetype), conteudo: Buffer.from(base64, 'base64') }
  whatsapp.enviar({ slot: numero.slot, para: chatDe(alvo), texto: String(legenda), arquivo })
  return FEITO
}

function transcrever(pedido: Pedido): Resposta {
  const audio = midiaDe(pedido)
  if (!audio) return MIDIA_SUMIU
  if (!audio.transcricao) return [503, { error: 'Ninguém transcreve este áudio.', codigo: 'sem-provedor' }]
  return [200, { texto: audio.transcricao, segundos: audio.segundos }]
}

/** Pedida pelo número errado, ela não existe. */
function midiaDe({ whatsapp, numero, alvo }: Pedido) {
  const midia = whatsapp.midias.get(alvo)
  return midia?.slot === numero.slot ? midia : undefined
}
