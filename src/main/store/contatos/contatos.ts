/*
 * Holds the rules for what an Obrela notes about a contact, as functions that take the state as
 * arguments and leave saving to the caller. `anotar` applies a note to a copy of the stored record
 * and returns the new record together with what was refused, cut or must be evicted. Reading from
 * disk goes through `sanearEstado`, which uses the same value writer, so the same key, value and
 * size limits hold on both paths. Both end in `montarEstado`, where the expiry is derived. Sweeps
 * and repairs over all Obrelas share `peneirarContatos`, with a rule that returns the record to
 * keep or null.
 */
import {
  chatDaChave,
  chaveDeChat,
  chaveNoNumero,
  dataLegivel,
  ehGrupo,
  expirou,
  horaMais,
  slotDaChave,
} from '#main/base/chats'
import { apara, chaveDeDado, ehRegistro, listaDe, registroDe, umaLinha } from '#main/base/texto'
import { comDesconhecidos } from '#main/store/estado/conserto'
import { type Mapa, mapaVazio } from '#main/store/estado/estado'
import { peneirar } from '#main/store/estado/peneira'
import { quemCedeVaga } from '#main/store/estado/vagas'
import { TETO_CARACTERES_VALOR, TETO_CHAVES_POR_CONTATO } from '#shared/atendimento'
import type { Completo } from '#shared/campos'
import type { EstadoDeContato } from '#shared/contatos'

export const PRAZO_ESTADO_CONTATO_MS = 72 * 60 * 60_000
/**
 * Counts the stage, the key names and the values together, so long keys also use up room.
 */
const TETO_CARACTERES_ESTADO = 1200
export const TETO_CONTATOS_POR_OBRELA = 150
const TETO_CARACTERES_ETAPA = 80

type RecusaDaAnotacao = 'contato-invalido' | 'contato-e-grupo' | 'obrela-desconhecida'
type RecusaDoValor = 'chave-invalida' | 'valor-vazio' | 'teto-de-chaves' | 'teto-de-tamanho'

/** `etapa` vazia tira a etapa; ausente deixa a que está. */
export type AnotacaoNoContato = { dados?: Record<string, unknown>; apagar?: string[]; etapa?: string }

type ValorRecusado = { chave: string; motivo: RecusaDoValor }
type Conteudo = Pick<EstadoDeContato, 'etapa' | 'dados'>
/**
 * The result of one write: stored whole, stored shortened, or the reason it was not stored at all.
 */
type Escrita = 'inteiro' | 'cortado' | RecusaDoValor
/**
 * `ok: true` means the note was accepted, not that its values were: all of them may be in
 * `recusadas`.
 */
export type ResultadoDaAnotacao =
  | { ok: true; recusa: null; estado: EstadoDeContato; recusadas: ValorRecusado[]; cortadas: string[] }
  | { ok: false; recusa: RecusaDaAnotacao; estado: null; recusadas: ValorRecusado[]; cortadas: string[] }

export type RemovidosDosContatos = { estados: number; passes: number; atendimentos: number }

export function recusaDaAnotacao(chat: string, obrelaExiste: boolean): RecusaDaAnotacao | null {
  // Has to come first, because an empty chat gives the later checks nothing to judge.
  if (!chat) return 'contato-invalido'
  if (ehGrupo(chat)) return 'contato-e-grupo'
  return obrelaExiste ? null : 'obrela-desconhecida'
}

/** Toda anotação aceita renova o prazo, mesmo sem gravar nenhum valor: o fluxo continua. */
export function anotar(
  daObrela: Mapa<EstadoDeContato>,
  chaveDoContato: string,
  anotacao: AnotacaoNoContato,
  agora: string,
) {
  const guardado = daObrela[chaveDoContato]
  // Everything below changes this copy. The stored record stays intact until the caller puts the
  // returned one in its place.
  const conteudo: Conteudo = guardado ? clonarEstado(guardado) : { dados: mapaVazio() }
  const recusadas: ValorRecusado[] = []
  const cortadas: string[] = []
  const relatar = (chave: string, escrita: Escrita) => {
    if (escrita === 'cortado') cortadas.push(chave)
    else if (escrita !== 'inteiro') recusadas.push({ chave, motivo: escrita })
  }

  // Keys are normalised as on writing, so `Chave 0` finds `chave_0`. Names that are not stored are
  // dropped, so they do not count as data that left.
  const apagadas = listaDe(anotacao.apagar)
    .map(chaveDeDado)
    .filter((chave) => chave in conteudo.dados)
  // Deleting before writing frees both the key place and the characters: with 12 keys, a note that
  // deletes one and adds another fits.
  for (const chave of apagadas) delete conteudo.dados[chave]
  // The stage is written before the data, so when room is short it claims its characters first.
  if (anotacao.etapa !== undefined) relatar('etapa', anotarEtapa(conteudo, anotacao.etapa))
  for (const [bruta, valor] of Object.entries(registroDe(anotacao.dados))) {
    const chave = chaveDeDado(bruta)
    // A key that normalises to nothing is reported by its raw text, or as `(vazio)` when that is
    // blank too, so the refusal still names something.
    relatar(chave || bruta.trim() || '(vazio)', anotarValor(conteudo, chave, valor))
  }

  // `saiuDado` reports a deleted key or an emptied stage, not a replaced value. `cedemVaga` only
  // names the contacts that must leave; deleting them is up to the caller. It is empty for a
  // contact already stored, which takes no extra place.
  return {
    estado: montarEstado(chatDaChave(chaveDoContato), conteudo, agora, guardado ?? {}),
    recusadas,
    cortadas,
    saiuDado: apagadas.length > 0 || Boolean(guardado?.etapa && !conteudo.etapa),
    cedemVaga: guardado
      ? []
      : quemCedeVaga(daObrela, TETO_CONTATOS_POR_OBRELA, (outro) => outro.atualizadoEm),
  }
}

export const linhaDaVagaAberta = (obrelaId: string, descartados: number): string =>
  `[store] teto de ${TETO_CONTATOS_POR_OBRELA} contatos em "${obrelaId}": ${descartados} fluxo(s) mais antigo(s) descartado(s) para abrir vaga`

export function estadoVivo(estado: EstadoDeContato | undefined, agora: number): EstadoDeContato | null {
  // An expired record reads as absent even if no sweep has removed it yet.
  return estado && !estadoVenceu(estado, agora) ? clonarEstado(estado) : null
}

function estadoVenceu(estado: EstadoDeContato, agora: number): boolean {
  // Age is measured from `atualizadoEm`, not from the stored `expiraEm`, so a wrong `expiraEm`
  // cannot prolong a record.
  return expirou(estado.atualizadoEm, agora, PRAZO_ESTADO_CONTATO_MS)
}

/** Quem recebe uma cópia não consegue passar dos tetos do registro guardado. */
export function clonarEstado(estado: EstadoDeContato): EstadoDeContato {
  // `dados` gets a map of its own; the spread alone would leave both records sharing it.
  return { ...estado, dados: Object.assign(mapaVazio<string>(), estado.dados) }
}

/**
 * For `chave_0` with 153 characters this gives 7 + 153 = 160. A missing stage counts as zero.
 */
export function tamanhoDoEstado({ etapa = '', dados }: Conteudo): number {
  return Object.entries(dados).reduce(
    (soma, [chave, valor]) => soma + chave.length + valor.length,
    etapa.length,
  )
}

/** Os que passaram das 72 horas saem, e todos os de uma Obrela que não está mais na equipe. */
export function semContatosVencidos(
  estados: Mapa<Mapa<EstadoDeContato>>,
  equipe: Set<string>,
  agora: number,
) {
  return peneirarContatos(estados, (estado, obrelaId) =>
    equipe.has(obrelaId) && !estadoVenceu(estado, agora) ? estado : null,
  )
}

export function semContatosDoNumero(estados: Mapa<Mapa<EstadoDeContato>>, slot: number) {
  // The key carries the number's slot, so one Obrela may lose her contacts on that number and keep
  // those on others.
  return peneirarContatos(estados, (estado, _, chave) => (slotDaChave(chave) === slot ? null : estado)).mapa
}

export function sanearEstados(estados: Mapa<unknown>) {
  const legiveis = mapaVazio<Record<string, unknown>>()
  for (const [obrelaId, daObrela] of Object.entries(estados)) {
    // An Obrela with a blank id or a content that is not a record is left out whole.
    if (obrelaId.trim() && ehRegistro(daObrela)) legiveis[obrelaId] = daObrela
  }
  // Each one left out counts as a single removal, however many contacts it held, because those
  // cannot be counted reliably.
  const ilegiveis = Object.keys(estados).length - Object.keys(legiveis).length
  const { mapa, removidos } = peneirarContatos(legiveis, (bruto, _, chave) => sanearEstado(chave, bruto))
  return { mapa, removidos: removidos + ilegiveis }
}

/** O registro do disco como ele tem de ser; sem data ou fora da conversa dele, não dá para guardar. */
export function sanearEstado(chave: string, bruto: unknown): EstadoDeContato | null {
  // The chat comes from the map key, and the record must agree with it below. Otherwise one
  // person's data could be served in another's conversation.
  const chatId = chaveDeChat(chatDaChave(chave))
  if (!chatId || ehGrupo(chatId) || !ehRegistro(bruto)) return null
  const atualizadoEm = dataLegivel(bruto.atualizadoEm)
  if (apara(bruto.chatId).toLowerCase() !== chatId || !atualizadoEm) return null

  const etapa = umaLinha(bruto.etapa, TETO_CARACTERES_ETAPA)
  // The stage is passed to `sanearDados` as well, so its characters are already taken when the
  // values are measured.
  return montarEstado(chatId, { etapa, dados: sanearDados(bruto.dados, etapa) }, atualizadoEm, bruto)
}

function montarEstado(
  chatId: string,
  { etapa, dados }: Conteudo,
  atualizadoEm: string,
  anterior: Record<string, unknown>,
): EstadoDeContato {
  // An empty stage becomes undefined, and an unreadable creation date falls back to the write
  // date. The expiry follows the write: 10 March at 12:00 UTC gives 13 March at 12:00 UTC.
  const estado: Completo<EstadoDeContato> = {
    chatId,
    dados,
    etapa: etapa || undefined,
    criadoEm: dataLegivel(anterior.criadoEm) || atualizadoEm,
    atualizadoEm,
    expiraEm: horaMais(atualizadoEm, PRAZO_ESTADO_CONTATO_MS),
  }
  // `anterior` brings along the fields this code does not know, so rewriting a record does not
  // lose them.
  return comDesconhecidos(estado, anterior)
}

/** Quem fica sem nenhum registro sai do mapa. */
function peneirarContatos<Lido>(
  estados: Mapa<Mapa<Lido>>,
  regra: (valor: Lido, obrelaId: string, chave: string) => EstadoDeContato | null,
) {
  const mapa = mapaVazio<Mapa<EstadoDeContato>>()
  let removidos = 0
  for (const [obrelaId, daObrela] of Object.entries(estados)) {
    // The last argument rebuilds the key from the repaired `chatId` and the slot of the old key.
    const ficaram = peneirar(
      daObrela,
      (valor, chave) => regra(valor, obrelaId, chave),
      ({ chatId }, chave) => chaveNoNumero(chatId, slotDaChave(chave)),
    )
    removidos += ficaram.removidos
    if (Object.keys(ficaram.mapa).length > 0) mapa[obrelaId] = ficaram.mapa
  }
  return { mapa, removidos }
}

function anotarEtapa(conteudo: Conteudo, bruta: unknown): Escrita {
  // Kept at full length to compare with the limited version; the difference is what tells a cut
  // from a whole write.
  const texto = umaLinha(bruta)
  const etapa = umaLinha(texto, TETO_CARACTERES_ETAPA)
  // Measured with the new stage in place of the old, and before assigning, so a refusal changes
  // nothing.
  if (tamanhoDoEstado({ ...conteudo, etapa }) > TETO_CARACTERES_ESTADO) return 'teto-de-tamanho'
  conteudo.etapa = etapa
  return texto === etapa ? 'inteiro' : 'cortado'
}

function anotarValor({ etapa, dados }: Conteudo, chave: string, bruto: unknown): Escrita {
  const texto = umaLinha(bruto)
  if (!chave) return 'chave-invalida'
  // Values that are not text end here too: the number 5 is refused and the earlier value stays.
  if (!texto) return 'valor-vazio'
  // Only a new key meets this limit; changing one of the 12 is allowed. `in` needs a map without
  // inherited names, or `constructor` would pass as existing.
  if (!(chave in dados) && Object.keys(dados).length >= TETO_CHAVES_POR_CONTATO) return 'teto-de-chaves'
  // Shortened before the total is measured. A value of 161 characters becomes 150 plus the 10 of
  // the cut mark, so 160 are counted.
  const valor = umaLinha(texto, TETO_CARACTERES_VALOR)
  if (tamanhoDoEstado({ etapa, dados: { ...dados, [chave]: valor } }) > TETO_CARACTERES_ESTADO) {
    return 'teto-de-tamanho'
  }
  // Writes into the map the caller passed, which is how `sanearDados` and `anotar` build up their
  // result.
  dados[chave] = valor
  return texto === valor ? 'inteiro' : 'cortado'
}

function sanearDados(bruto: unknown, etapa: string): Mapa<string> {
  const dados = mapaVazio<string>()
  for (const [bruta, valor] of Object.entries(registroDe(bruto))) {
    // A bad key or empty value is only skipped, and the loop goes on; it takes up no place.
    const escrita = anotarValor({ etapa, dados }, chaveDeDado(bruta), valor)
    // Nada do que vem depois do teto entra: caberia um pedaço sem sentido do fluxo.
    if (escrita === 'teto-de-chaves' || escrita === 'teto-de-tamanho') break
  }
  return dados
}
