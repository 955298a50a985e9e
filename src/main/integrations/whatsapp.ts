import { apara, listaDe, registroDe } from '#main/base/texto'
import { chaveAtiva } from '#main/conta/conta'
import { lembrarVinculado } from '#main/store/empresa/vinculados'
import { textoOuNada } from '#main/store/estado/conserto'
import { FORA_DO_WHATSAPP, type InfoDoWhatsApp, SLOT_PADRAO } from '#shared/numeros'
import { paraFormatoDoWhatsApp } from './formato-do-whatsapp'
import {
  baixarDoServico,
  type Chamada,
  consultarServico,
  type FalhaDoServico,
  mandarAoServico,
  recusouCom,
} from './servico'

type GrupoNoServico = { id: string; nome: string }
type NumeroConferido = { existe: boolean; motivo?: string; chatId?: string }

type ArquivoParaEnviar = {
  to: string
  nome: string
  mimetype: string
  base64: string
  legenda?: string
  slot: number
}

const RECUSAS_DA_TRANSCRICAO = ['audio-desligado', 'sem-provedor', 'audio-longo'] as const
type MotivoDaTranscricao = 'sumiu' | (typeof RECUSAS_DA_TRANSCRICAO)[number] | 'falhou'
export type Transcricao =
  { ok: true; texto: string; segundos: number } | { ok: false; motivo: MotivoDaTranscricao }

/** O envio pode ter saído: quem o repetisse por conta própria mandaria a mensagem duas vezes. */
export class EnvioNaoConfirmado extends Error {
  constructor() {
    super('O serviço não confirmou o envio. A mensagem pode ter chegado: confira antes de mandar de novo.')
  }
}

export class MidiaAcimaDoTeto extends Error {
  readonly tamanho: number

  constructor(tamanho: number) {
    super(`${tamanho} bytes passa do teto`)
    this.tamanho = tamanho
  }
}

const SEM_CHAVE = 'SEM_CHAVE'

const PRAZO_DA_SESSAO = 30_000
const PRAZO_DO_TEXTO = 30_000
/** Subir um arquivo pela internet de uma loja demora, e transcrever um áudio longo também. */
const PRAZO_DA_MIDIA = 120_000

const SEM_O_SERVICO = {
  'sem-conexao': 'sem conexão com o Talvim',
  'sem-resposta': 'o Talvim não respondeu',
  ilegivel: 'resposta ilegível',
} satisfies Record<Exclude<FalhaDoServico['motivo'], 'recusa'>, string>

/** De todas as listas que o serviço já deu, pelo chat. */
const nomesDosGrupos = new Map<string, string>()

export async function getWhatsAppInfo(slot: number): Promise<InfoDoWhatsApp> {
  const semConta = (status: string): InfoDoWhatsApp => ({ status, conta: null })
  if (chaveAtiva() === null) return semConta(SEM_CHAVE)

  const resposta = await consultarServico({ caminho: caminhoDe('info', slot) })
  if (!resposta.ok) {
    if (recusouCom(resposta, 401)) return semConta(SEM_CHAVE)
    return semConta(resposta.motivo === 'recusa' ? 'UNKNOWN' : 'OFFLINE')
  }
  const info = resposta.valor
  if (ehNumeroExtra(slot) && info.slot !== slot) {
    console.warn(
      `[whatsapp] servidor não reconhece números: pedi slot ${slot} e ele resolveu ${info.slot ?? '(nenhum)'} — tratando como indisponível para não mostrar o número errado`,
    )
    return semConta('SEM_MULTINUMERO')
  }
  if (typeof info.status !== 'string') return semConta('OFFLINE')
  const conta = apara(registroDe(info.conta).id)
  // Nos outros estados, e sem a conta, o número pode só estar voltando de uma queda.
  if (info.status === 'WORKING' && conta) lembrarVinculado(slot, conta)
  else if (FORA_DO_WHATSAPP.includes(info.status)) lembrarVinculado(slot, null)
  return info as InfoDoWhatsApp
}

export async function getSessionStatus(slot: number): Promise<string> {
  return (await getWhatsAppInfo(slot)).status
}

export async function startSession(slot: number): Promise<void> {
  await mudarSessao(caminhoDe('connect', slot), 'Falha ao conectar o WhatsApp')
}

/** Lança também na recusa: um número que continua ligado não pode passar por desconectado. */
export async function logoutSession(slot: number): Promise<void> {
  await mudarSessao(caminhoDe('logout', slot), 'Falha ao desconectar o WhatsApp')
}

export async function getQrDataUrl(slot: number): Promise<string | null> {
  const resposta = await consultarServico({ caminho: caminhoDe('qr', slot) })
  const qr = resposta.ok ? apara(resposta.valor.qr) : ''
  return qr.startsWith('data:image/') ? qr : null
}

/** Vazio enquanto o grupo não aparece em uma lista do serviço. */
export const nomeDoGrupo = (chatId: string): string => nomesDosGrupos.get(chatId) ?? ''

/** Os grupos de um número da empresa; nenhum quando o serviço não responde. */
export async function listarGrupos(slot: number): Promise<GrupoNoServico[]> {
  const etiqueta = '[whatsapp] falha ao listar grupos:'
  const resposta = await consultarServico({ caminho: caminhoDe('grupos', slot), etiqueta })
  if (!resposta.ok) return []
  const grupos = listaDe(resposta.valor.grupos)
    .map(registroDe)
    .flatMap(({ id, nome }) => (typeof nome === 'string' ? [{ id: apara(id), nome }] : []))
  for (const { id, nome } of grupos) nomesDosGrupos.set(id, nome)
  return grupos
}

export async function resolveGroupId(nome: string, slot: number): Promise<string | null> {
  const procurado = nome.trim().toLowerCase()
  const grupos = await listarGrupos(slot)
  return grupos.find((grupo) => grupo.nome.trim().toLowerCase() === procurado)?.id || null
}

/** Lança com a frase do serviço na recusa, e `EnvioNaoConfirmado` quando não se sabe se saiu. */
export async function sendWhatsApp(to: string, text: string, slot: number): Promise<void> {
  const corpo = { to, text: paraFormatoDoWhatsApp(text) }
  await enviar(
    { caminho: caminhoDe('enviar', slot), corpo, prazo: PRAZO_DO_TEXTO },
    'Falha ao enviar WhatsApp',
  )
}

/** Falha como `sendWhatsApp`. */
export async function sendWhatsAppArquivo({ slot, ...arquivo }: ArquivoParaEnviar): Promise<void> {
  const corpo = { ...arquivo, legenda: arquivo.legenda && paraFormatoDoWhatsApp(arquivo.legenda) }
  const chamada = { caminho: caminhoDe('enviar-arquivo', slot), corpo, prazo: PRAZO_DA_MIDIA }
  await enviar(chamada, 'Falha ao enviar o arquivo no WhatsApp')
}

/** `null` quer dizer que o serviço não soube dizer: quem pergunta segue como se o número existisse. */
export async function numeroTemWhatsApp(numero: string, slot: number): Promise<NumeroConferido | null> {
  const caminho = `/whatsapp/existe?numero=${codificar(numero)}${sufixoDeSlot(slot).replace('?', '&')}`
  const resposta = await consultarServico({ caminho })
  if (!resposta.ok) return null
  const { existe, motivo, chatId } = resposta.valor
  if (typeof existe !== 'boolean') return null
  return { existe, motivo: textoOuNada(motivo), chatId: apara(chatId).toLowerCase() || undefined }
}

/** `null` quer dizer que o serviço já não tem o arquivo. Acima do teto, em bytes, lança `MidiaAcimaDoTeto`. */
export async function baixarMidiaWhatsApp(
  nome: string,
  slot: number,
  teto = Number.POSITIVE_INFINITY,
): Promise<Buffer | null> {
  if (!ehNomeDeMidia(nome)) return null
  const caminho = caminhoDe(`midia/${codificar(nome)}`, slot)
  const resposta = await baixarDoServico({ caminho, prazo: PRAZO_DA_MIDIA }, teto)
  if (!resposta.ok) {
    if (recusouCom(resposta, 404)) return null
    throw erroDe(resposta, 'Falha ao baixar o arquivo do WhatsApp')
  }
  if (!resposta.valor.coube) throw new MidiaAcimaDoTeto(resposta.valor.tamanho)
  return resposta.valor.bytes
}

export async function transcreverAudioWhatsApp(nome: string, slot: number): Promise<Transcricao> {
  if (!ehNomeDeMidia(nome)) return { ok: false, motivo: 'sumiu' }
  const resposta = await consultarServico({
    caminho: caminhoDe(`transcrever/${codificar(nome)}`, slot),
    metodo: 'POST',
    prazo: PRAZO_DA_MIDIA,
    etiqueta: '[whatsapp] não consegui transcrever o áudio:',
  })
  if (!resposta.ok) return { ok: false, motivo: porQueNaoTranscrevi(resposta) }
  const texto = apara(resposta.valor.texto)
  const { segundos } = resposta.valor
  if (!texto) return { ok: false, motivo: 'falhou' }
  return { ok: true, texto, segundos: typeof segundos === 'number' ? segundos : 0 }
}

async function mudarSessao(caminho: string, fracasso: string): Promise<void> {
  const resposta = await mandarAoServico({ caminho, corpo: {}, prazo: PRAZO_DA_SESSAO })
  if (!resposta.ok) throw erroDe(resposta, fracasso)
}

async function enviar(chamada: Chamada, fracasso: string): Promise<void> {
  const resposta = await mandarAoServico(chamada)
  if (resposta.ok) return
  throw resposta.motivo === 'sem-resposta' ? new EnvioNaoConfirmado() : erroDe(resposta, fracasso)
}

function erroDe(falha: FalhaDoServico, fracasso: string): Error {
  if (falha.motivo === 'recusa') return new Error(falha.frase || `${fracasso} (${falha.status})`)
  return new Error(`${fracasso} (${SEM_O_SERVICO[falha.motivo]})`)
}

function porQueNaoTranscrevi(falha: FalhaDoServico): MotivoDaTranscricao {
  if (falha.motivo !== 'recusa') return 'falhou'
  if (falha.status === 404) return 'sumiu'
  return RECUSAS_DA_TRANSCRICAO.find((codigo) => codigo === falha.codigo) ?? 'falhou'
}

const caminhoDe = (operacao: string, slot: number): string => `/whatsapp/${operacao}${sufixoDeSlot(slot)}`

const sufixoDeSlot = (slot: number): string => (ehNumeroExtra(slot) ? `?slot=${slot}` : '')

const ehNumeroExtra = (slot: number): boolean => Number.isInteger(slot) && slot > SLOT_PADRAO

/** O ponto não se codifica: "." e ".." levariam a chamada, com a chave, a outro endereço do serviço. */
const ehNomeDeMidia = (nome: string): boolean => !/^\.{0,2}$/.test(nome)

/** Meio emoji faria `encodeURIComponent` lançar. */
const codificar = (texto: string): string => encodeURIComponent(texto.replace(/\p{Surrogate}/gu, '\uFFFD'))
