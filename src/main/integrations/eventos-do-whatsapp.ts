import { apara, ehRegistro, registroDe } from '#main/base/texto'
import { SLOT_PADRAO } from '#shared/numeros'

/** Uma mensagem que chegou a um número da empresa. Tudo o que é texto aqui foi escrito por um estranho. */
export type EventoWhatsApp = {
  id?: string
  from: string
  /** Nunca vazio: uma mídia sem texto leva a legenda, o nome do arquivo ou um rótulo. */
  body: string
  fromMe: false
  /** Em um grupo, quem escreveu. */
  participant?: string
  notifyName?: string
  tipo?: string
  temMidia: boolean
  at?: number
  slot: number
  /** O nome do arquivo no serviço; vazio quando não há o que baixar. */
  midia: string
  midiaNome: string
  midiaTipo: string
}

export type AoReceberEvento = (evento: EventoWhatsApp) => void

/** O que uma mensagem traz, com a palavra que o gestor e a Obrela leem; "arquivo" é o tipo que não conhecemos. */
export type Formato =
  'documento' | 'imagem' | 'vídeo' | 'áudio' | 'figurinha' | 'localização' | 'contato' | 'arquivo'

/** Pelo nome que o serviço dá a cada tipo. */
export const FORMATOS = new Map<string, Formato>([
  ['document', 'documento'],
  ['image', 'imagem'],
  ['video', 'vídeo'],
  ['audio', 'áudio'],
  ['ptt', 'áudio'],
  ['voice', 'áudio'],
  ['sticker', 'figurinha'],
  ['location', 'localização'],
  ['vcard', 'contato'],
  ['contact_card', 'contato'],
])
const FORMATO_DESCONHECIDO = 'anexo'

/** O texto de uma mídia que veio sem legenda e sem nome. */
const rotuloDeMidia = (formato: string): string => `[${formato}]`
export const ROTULOS_DE_MIDIA = [...FORMATOS.values(), FORMATO_DESCONHECIDO].map(rotuloDeMidia)

const CHAT_DOS_STATUS = 'status@broadcast'
const FORMA_DO_NOME_NO_SERVIDOR = /^[\w@.-]{4,180}$/

/** `null` quando o texto não é JSON. */
export function lerEvento(texto: string, etiqueta: string): unknown {
  try {
    return JSON.parse(texto)
  } catch {
    // O erro cita um trecho do texto, que pode ser a mensagem de um cliente.
    console.error(`${etiqueta} payload inválido:`, `não é JSON (${texto.length} caracteres)`)
    return null
  }
}

/** Uma mensagem que falha no caminho não derruba a porta por onde chegam as outras. */
export function entregarEvento(bruto: unknown, aoReceber: AoReceberEvento, etiqueta: string): void {
  try {
    const evento = parseWahaEvent(bruto)
    if (evento) aoReceber(evento)
  } catch (erro) {
    console.error(`${etiqueta} não consegui tratar uma mensagem:`, erro)
  }
}

/** `null` para tudo o que não é uma mensagem de outra pessoa com algo a ler. */
export function parseWahaEvent(bruto: unknown): EventoWhatsApp | null {
  const { event, payload, _talvim } = registroDe(bruto)
  if (event !== 'message' || !ehRegistro(payload)) return null
  const from = primeiroTexto(payload.from)
  if (payload.fromMe || !from || from === CHAT_DOS_STATUS) return null

  const [dados, media, envelope] = [registroDe(payload._data), registroDe(payload.media), registroDe(_talvim)]
  const tipo = primeiroTexto(payload.type, dados.type)
  const temMidia = Boolean(payload.hasMedia ?? dados.hasMedia)
  const legenda = primeiroTexto(payload.caption, dados.caption, media.filename, dados.filename)
  const temConteudo = temMidia || (tipo !== undefined && tipo !== 'chat')
  const body = primeiroTexto(payload.body) ?? (temConteudo ? (legenda?.trim() ?? descreverMidia(tipo)) : '')
  if (!body) return null

  return {
    id: primeiroTexto(payload.id, envelope.id),
    from,
    body,
    fromMe: false,
    participant: primeiroTexto(payload.participant),
    notifyName: primeiroTexto(dados.notifyName, dados.pushName),
    tipo,
    temMidia,
    at: cursorDoEvento(bruto),
    slot: Number.isInteger(envelope.slot) ? Number(envelope.slot) : SLOT_PADRAO,
    midia: nomeDoArquivoNoServidor(media.url),
    midiaNome: apara(media.filename) || apara(dados.filename),
    midiaTipo: apara(media.mimetype),
  }
}

export function cursorDoEvento(bruto: unknown): number | undefined {
  const { at } = registroDe(registroDe(bruto)._talvim)
  return typeof at === 'number' && Number.isFinite(at) ? at : undefined
}

const descreverMidia = (tipo = ''): string => rotuloDeMidia(FORMATOS.get(tipo) ?? FORMATO_DESCONHECIDO)

/** O nome vai para o caminho de um pedido ao serviço: o que não for um nome simples vira vazio. */
function nomeDoArquivoNoServidor(endereco: unknown): string {
  const nome = apara(endereco).split('/').at(-1) ?? ''
  return FORMA_DO_NOME_NO_SERVIDOR.test(nome) && !nome.includes('..') ? nome : ''
}

const primeiroTexto = (...valores: unknown[]): string | undefined =>
  valores.find((valor): valor is string => apara(valor) !== '')
