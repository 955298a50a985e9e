import { numeroDoChatDireto } from '#main/base/chats'
import { apara, ehRegistro, listaDe, registroDe } from '#main/base/texto'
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
  /** O chat pelo telefone de quem chegou só com um `@lid`, quando o serviço o conta. */
  telefone?: string
  /** Quem é, no WhatsApp, o número da empresa que a recebeu. */
  recebidaPor?: { id: string; lid: string }
  notifyName?: string
  tipo?: string
  temMidia: boolean
  /** Só quando o serviço o diz. */
  encaminhada?: boolean
  at?: number
  /** Quando foi escrita, em segundos, como o serviço diz: pode faltar, ou não fazer sentido. */
  timestamp?: number
  slot: number
  /** O nome do arquivo no serviço; vazio quando não há o que baixar. */
  midia: string
  midiaNome: string
  /** Como o serviço o declara. O que se faz com a mídia depende de `tipo` e do nome dela. */
  midiaTipo: string
}

export type AoReceberEvento = (evento: EventoWhatsApp) => void

/** O que uma mensagem traz, com a palavra que o gestor e a Obrela leem; "arquivo" é o tipo que não conhecemos. */
export type Formato =
  'documento' | 'imagem' | 'vídeo' | 'áudio' | 'figurinha' | 'localização' | 'contato' | 'enquete' | 'arquivo'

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
  ['multi_vcard', 'contato'],
  ['poll_creation', 'enquete'],
])
const FORMATO_DESCONHECIDO = 'anexo'

/** O texto de uma mídia que veio sem legenda e sem nome. */
const rotuloDeMidia = (formato: string): string => `[${formato}]`
export const ROTULOS_DE_MIDIA = [...FORMATOS.values(), FORMATO_DESCONHECIDO].map(rotuloDeMidia)

/** O que o próprio WhatsApp põe na conversa, ou muda em uma mensagem que já chegou. */
const TIPOS_SEM_MENSAGEM = new Set([
  'album',
  'broadcast_notification',
  'call_log',
  // Ainda sem decifrar: o texto chega depois, com o mesmo id.
  'ciphertext',
  'debug',
  'e2e_notification',
  'gp2',
  'group_notification',
  'keep_in_chat',
  'newsletter_notification',
  'notification',
  'notification_template',
  'pinned_message',
  'poll_update',
  'protocol',
  'reaction',
  'revoked',
])
/** Os status, as listas, os canais, as ligações, os robôs e os avisos do WhatsApp. */
const CHAT_SEM_PESSOA = /@(?:broadcast|newsletter|call|bot)$|^0@/i
const FAMILIAS_DE_MIDIA = ['image', 'video', 'audio']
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
  const { event, payload, me, _talvim } = registroDe(bruto)
  if (event !== 'message' || !ehRegistro(payload)) return null
  const from = semAparelho(payload.from)
  if (payload.fromMe || !from || CHAT_SEM_PESSOA.test(from)) return null

  const [dados, media, envelope] = [registroDe(payload._data), registroDe(payload.media), registroDe(_talvim)]
  const info = registroDe(dados.Info)
  const { tipo, texto, legenda } = lerConteudo(payload, dados, media)
  if (tipo && TIPOS_SEM_MENSAGEM.has(tipo.toLowerCase())) return null
  // Um documento pode vir sem a marca, só com o endereço.
  const temMidia = Boolean(payload.hasMedia || dados.hasMedia || apara(media.url))
  const temConteudo = temMidia || (tipo !== undefined && tipo !== 'chat')
  const body = texto ?? (temConteudo ? (legenda?.trim() ?? descreverMidia(tipo)) : '')
  if (!body) return null

  return {
    id: primeiroTexto(payload.id, envelope.id),
    from,
    body,
    fromMe: false,
    participant: semAparelho(payload.participant, payload.author),
    telefone: telefoneDeQuemEscreveu(registroDe(dados.key), info),
    recebidaPor: lerContaQueRecebeu(registroDe(me)),
    notifyName: primeiroTexto(dados.notifyName, dados.pushName, info.PushName),
    tipo,
    temMidia,
    encaminhada: foiEncaminhada(dados),
    at: cursorDoEvento(bruto),
    timestamp: typeof payload.timestamp === 'number' ? payload.timestamp : undefined,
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

type Registro = Record<string, unknown>

/** Nem todo motor do serviço diz o tipo: sem ele, vale o que a mensagem traz. */
function lerConteudo(payload: Registro, dados: Registro, media: Registro) {
  const local = ehRegistro(payload.location) && payload.location
  const contatos = listaDe(payload.vCards).join('\n').trim()
  const enquete = Object.entries(registroDe(dados.message ?? dados.Message)).find(([nome]) =>
    nome.startsWith('pollCreationMessage'),
  )
  const [familia = ''] = apara(media.mimetype).split('/')
  const visto =
    (local && 'location') ||
    (contatos && 'vcard') ||
    (enquete && 'poll_creation') ||
    (familia && (FAMILIAS_DE_MIDIA.includes(familia) ? familia : 'document')) ||
    undefined
  const tipo = primeiroTexto(payload.type, dados.type) ?? visto
  return {
    tipo,
    // O corpo de uma localização é a miniatura do mapa.
    texto: tipo === 'location' ? undefined : primeiroTexto(payload.body),
    legenda: primeiroTexto(
      payload.caption,
      dados.caption,
      media.filename,
      dados.filename,
      registroDe(local).description,
      contatos,
      registroDe(enquete?.[1]).name,
    ),
  }
}

/** Cada motor do serviço o põe em um lugar; no texto de alguém, as aspas vêm escapadas. */
const foiEncaminhada = (dados: Registro): boolean => JSON.stringify(dados).includes('"isForwarded":true')

/** Do que o WhatsApp diz do remetente, e nunca do que ele escreveu. */
function telefoneDeQuemEscreveu(chave: Registro, info: Registro): string | undefined {
  const ditos = [
    chave.participantAlt,
    chave.participantPn,
    chave.remoteJidAlt,
    chave.senderPn,
    info.SenderAlt,
  ].map((dito) => semAparelho(dito))
  return ditos.find((dito) => dito && numeroDoChatDireto(dito) !== '')
}

function lerContaQueRecebeu({ id, lid }: Registro): EventoWhatsApp['recebidaPor'] {
  const [numero, oculto] = [semAparelho(id), semAparelho(lid)]
  return numero && oculto ? { id: numero, lid: oculto } : undefined
}

/** O mesmo celular escreve como `5541…:2@c.us` a partir de um aparelho conectado. */
const semAparelho = (...valores: unknown[]): string | undefined =>
  primeiroTexto(...valores)?.replace(/:\d+(?=@)/, '')

const descreverMidia = (tipo = ''): string => rotuloDeMidia(FORMATOS.get(tipo) ?? FORMATO_DESCONHECIDO)

/** O nome vai para o caminho de um pedido ao serviço: o que não for um nome simples vira vazio. */
function nomeDoArquivoNoServidor(endereco: unknown): string {
  const nome = apara(endereco).split('/').at(-1) ?? ''
  return FORMA_DO_NOME_NO_SERVIDOR.test(nome) && !nome.includes('..') ? nome : ''
}

const primeiroTexto = (...valores: unknown[]): string | undefined =>
  valores.find((valor): valor is string => apara(valor) !== '')
