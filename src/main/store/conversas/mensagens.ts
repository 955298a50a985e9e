import { ehGrupo } from '#main/base/chats'
import { ehRegistro, registroDe } from '#main/base/texto'
import {
  comDesconhecidos,
  consertarCom,
  ehNumero,
  ehTexto,
  ligadoOuNada,
  listaCom,
  simOuNaoOuNada,
  texto,
  textoOuNada,
} from '#main/store/estado/conserto'
import type { State } from '#main/store/estado/estado'
import type { Completo } from '#shared/campos'
import { type OndeNaConversa, TRECHO } from '#shared/chat'
import type { Decisao } from '#shared/decisoes'
import { DECISAO } from '#shared/forma-da-decisao'
import {
  A_CONFERIR,
  type ActionLog,
  type ArquivoEntregue,
  type Autor,
  type Chegada,
  type HillMessage,
  type OQueElaLeu,
  type TipoDeRegistro,
} from '#shared/mensagens'
import { ehFeed } from './ids-de-canal'

/** Vale também para a resposta recusada e para a senha que o cofre não guardou. */
export const MASCARA_SIGILO = '🔒 •••••••• (fora do histórico)'

/** A segunda tranca: enquanto um segredo é pedido no canal, nada que o gestor digita ali é guardado. */
export function comSigilo(mensagem: HillMessage, sigilos: ReadonlyMap<string, string>): HillMessage {
  const emSigilo = mensagem.from.kind === 'gestor' && sigilos.has(mensagem.channelId)
  return emSigilo ? { ...mensagem, text: MASCARA_SIGILO, deConexao: true } : mensagem
}

/** Do recado que fala de um contato: o feed ainda sabe o nome dele, e o esquece antes de o gestor responder. */
export function comNomeDele(mensagem: HillMessage, { messages }: Pick<State, 'messages'>): HillMessage {
  const { sobre } = mensagem
  if (!sobre || ehGrupo(sobre)) return mensagem
  const dele = messages.findLast(({ channelId, from }) => from.id === sobre && ehFeed(channelId))
  return dele ? { ...mensagem, nomeDele: dele.from.name } : mensagem
}

/** Por canal, o que ainda não foi visto; canal sem nada novo não aparece. */
export function contarNaoLidas({ messages, vistoEm }: State): Record<string, number> {
  const marcas = new Map(Object.entries(vistoEm).map(([canal, em]) => [canal, Date.parse(em)]))
  const contagem = new Map<string, number>()
  for (const { channelId, from, via, createdAt } of messages) {
    // A conversa dele pelo WhatsApp o gestor já leu no celular.
    if (from.kind === 'gestor' || via) continue
    const marca = vistoEm[channelId] ? marcas.get(channelId) : undefined
    // Uma hora ilegível conta como vista: a comparação com NaN é sempre falsa.
    if (marca !== undefined && !(Date.parse(createdAt) > marca)) continue
    contagem.set(channelId, (contagem.get(channelId) ?? 0) + 1)
  }
  return Object.fromEntries(contagem)
}

/** Na ordem gravada a última vence: o relógio do computador pode ter andado para trás. */
export function marcarTudoVisto({ messages, vistoEm }: State): void {
  for (const { channelId, createdAt } of messages) vistoEm[channelId] = createdAt
}

/** Uma parte seguida da conversa de um canal. O feed vem inteiro: ele só guarda alguns minutos. */
export function trecho(doCanal: HillMessage[], onde?: OndeNaConversa): HillMessage[] {
  if (!onde) return ehFeed(doCanal[0]?.channelId ?? '') ? doCanal : doCanal.slice(-TRECHO)
  const [procurada] = Object.values(onde)
  const posicao = doCanal.findIndex(({ id }) => id === procurada)
  if (posicao < 0 && 'perto' in onde) return []
  // Uma lista vazia diria que a conversa acaba ali.
  if (posicao < 0) throw new Error('Não li as mensagens vizinhas: a que está na tela já foi apagada.')
  if ('depoisDe' in onde) return doCanal.slice(posicao + 1, posicao + 1 + TRECHO)
  return doCanal.slice(Math.max(0, posicao - TRECHO), 'perto' in onde ? posicao + TRECHO : posicao)
}

/** Calado por mais do que isto, ele já fala de outra coisa. */
const SILENCIO_LONGO_MS = 3 * 60 * 60_000

/** O que se disse no canal desde o começo da conversa em que ele fez este pedido, até agora. */
export function conversaDoPedido(messages: HillMessage[], id: string): HillMessage[] {
  const pedido = messages.find((mensagem) => mensagem.id === id)
  if (!pedido) return []
  const doCanal = messages.filter(({ channelId, via }) => channelId === pedido.channelId && !via)
  // Só as dele contam: os recados dos clientes chegam ali a toda hora.
  const dele = doCanal.slice(0, doCanal.indexOf(pedido) + 1).filter(({ from }) => from.kind === 'gestor')
  const comeco = dele.findLast(({ createdAt }, i) => {
    const anterior = dele[i - 1]
    return !anterior || Date.parse(createdAt) - Date.parse(anterior.createdAt) > SILENCIO_LONGO_MS
  })
  return doCanal.slice(doCanal.indexOf(comeco ?? pedido))
}

/** Só o feed traz texto que o app não escreveu, e só lá uma mensagem pode ser reescrita. */
export function mensagemDoFeed(messages: HillMessage[], id: string): HillMessage | undefined {
  const mensagem = id ? messages.findLast((candidata) => candidata.id === id) : undefined
  return mensagem && ehFeed(mensagem.channelId) ? mensagem : undefined
}

const AUTORES: Record<Autor['kind'], true> = { ant: true, gestor: true, sistema: true }
const ehAutor = (kind: unknown): kind is Autor['kind'] =>
  typeof kind === 'string' && Object.hasOwn(AUTORES, kind)

const autorDoDisco = consertarCom<Autor>({
  // Na dúvida é gente de fora: a linha do gestor escapa dos prazos de terceiros.
  kind: (valor) => (ehAutor(valor) ? valor : 'sistema'),
  id: texto,
  name: texto,
  conhecido: textoOuNada,
})

/** `null` quando a marca não se lê: consertada, ela diria da linha o que ninguém sabe. */
export function lerChegada(bruto: unknown): Completo<Chegada> | null {
  const { audio, documento, digitada } = registroDe(bruto)
  if (typeof digitada !== 'boolean' || !ausenteOuNumerado(audio) || !ausenteOuNumerado(documento)) return null
  return { audio, documento, digitada }
}

const ausenteOuNumerado = (valor: unknown): valor is number | undefined =>
  valor === undefined || (ehNumero(valor) && Number.isInteger(valor) && valor >= 1)

function chegadaDoDisco(valor: unknown): Chegada | undefined {
  const chegada = lerChegada(valor)
  return chegada ? comDesconhecidos(chegada, registroDe(valor)) : undefined
}

/** A que não se lê inteira não vale: ele soltaria o que não leu. */
const decisaoDoDisco = (valor: unknown): Decisao | undefined =>
  valor === undefined ? undefined : DECISAO.safeParse(valor).data

const consertarMensagem = consertarCom<HillMessage>({
  id: texto,
  channelId: texto,
  from: (valor) => autorDoDisco(registroDe(valor)),
  text: texto,
  createdAt: texto,
  escritaEm: textoOuNada,
  // Uma marca estragada continua marcando: sem ela a linha entraria na memória de quem atende clientes.
  via: (valor) => (valor === undefined || valor === null ? undefined : viaDoDisco(valor)),
  semMemoria: (valor) => (valor ? true : undefined),
  deFora: (valor) => (valor ? true : undefined),
  deContato: (valor) => (valor ? true : undefined),
  deConexao: (valor) => (valor ? true : undefined),
  // Ao contrário das outras, esta solta: estragada, não vale.
  semContato: (valor) => (valor === true ? true : undefined),
  leu: (valor) => (ehOQueElaLeu(valor) ? valor : undefined),
  respondeA: textoOuNada,
  emAndamento: (valor) => (valor === true ? true : undefined),
  decisao: decisaoDoDisco,
  sobre: textoOuNada,
  nomeDele: textoOuNada,
  porCausaDe: textoOuNada,
  citaContatos: ligadoOuNada,
  espera: textoOuNada,
  pede: (valor) => (valor === 'conversa' || valor === 'cartao' ? valor : undefined),
  conteudoDeAudio: (valor) => (valor === undefined ? undefined : listaCom(valor, ehNumero)),
  arquivos: (valor) => (valor === undefined ? undefined : listaCom(valor, ehArquivoEntregue)),
  naAgenda: (valor) => (valor === undefined ? undefined : listaCom(valor, ehTexto)),
  anexos: (valor) => (valor === undefined ? undefined : listaCom(valor, ehTexto)),
  chegada: chegadaDoDisco,
  arquivo: textoOuNada,
  semResposta: textoOuNada,
  aConferir: (valor) => A_CONFERIR.find((um) => um === valor),
  respondida: (valor) => (ehRespondida(valor) ? valor : undefined),
  comHumano: (valor) => (valor ? true : undefined),
  favorite: simOuNaoOuNada,
  pinned: simOuNaoOuNada,
})

export function mensagemDoDisco(bruto: Record<string, unknown>): HillMessage {
  return ehMensagemSimples(bruto) ? bruto : consertarMensagem(bruto)
}

export const registroDoDisco = consertarCom<ActionLog>({
  id: texto,
  antId: texto,
  at: texto,
  // O relatório mostra qualquer tipo, e uma versão mais nova pode ter outros.
  kind: (valor) => texto(valor) as TipoDeRegistro,
  // Na dúvida ela fala de um contato, e perde o texto com ele.
  sobre: (valor) => (valor === 'ninguem' ? valor : 'contato'),
  summary: texto,
  detail: textoOuNada,
})

/** Quase todas têm só os cinco campos, e certos: passá-las pela tabela custaria um quinto da leitura. */
function ehMensagemSimples(bruto: Record<string, unknown>): bruto is HillMessage {
  const { id, channelId, from, text, createdAt } = bruto
  if (!ehTexto(id) || !ehTexto(channelId) || !ehTexto(text) || !ehTexto(createdAt)) return false
  if (!ehRegistro(from) || !ehTexto(from.id) || !ehTexto(from.name)) return false
  return ehAutor(from.kind) && Object.keys(bruto).length === 5
}

function viaDoDisco(valor: unknown): HillMessage['via'] {
  const via = registroDe(valor)
  if (via.canal === 'whatsapp' && typeof via.slot === 'number') return valor as HillMessage['via']
  return { canal: 'whatsapp', slot: typeof via.slot === 'number' ? via.slot : 0 }
}

const ehRespondida = (valor: unknown): valor is NonNullable<HillMessage['respondida']> =>
  ehRegistro(valor) && ehTexto(valor.por) && ehTexto(valor.em)

/** Das espécies só o ferrolho sabe, e ele recusa a que não conhece. */
const ehOQueElaLeu = (valor: unknown): valor is OQueElaLeu =>
  ehRegistro(valor) &&
  Array.isArray(valor.especies) &&
  valor.especies.every(ehTexto) &&
  (valor.de === undefined || valor.de === 'algum' || valor.de === 'gestor')

const ehArquivoEntregue = (valor: unknown): valor is ArquivoEntregue =>
  ehRegistro(valor) &&
  typeof valor.caminho === 'string' &&
  typeof valor.nome === 'string' &&
  (valor.operacao === 'criado' || valor.operacao === 'atualizado')
