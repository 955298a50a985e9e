import {
  chatDaChave,
  chaveDeChat,
  chaveNoNumero,
  dataLegivel,
  ehGrupo,
  expirou,
  slotDaChave,
} from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { apara, ehRegistro, listaDe, numeroNaFaixa } from '#main/base/texto'
import { comDesconhecidos, ehTexto, semVazios } from '#main/store/estado/conserto'
import type { Mapa } from '#main/store/estado/estado'
import { peneirar } from '#main/store/estado/peneira'
import { type NaOpcao, type PontoDoMenu, type SituacaoDoContato, ULTIMAS_FALAS } from '#shared/atendimento'
import type { Completo } from '#shared/campos'

export const TETO_PONTOS_DO_MENU = 300
export const TETO_MARCAS = 3

/** Ele ainda pode responder ao que leu. */
export const PRAZO_DA_RESPOSTA_MS = 72 * 60 * 60_000
const FORMA_DE_MARCA = /^[0-9a-f]{8}$/

/** Cada número tem o seu menu, e o cliente, um ponto em cada um. */
export function chaveDoPonto({ chatId, slot }: Conversa): string {
  return chaveNoNumero(chaveDeChat(chatId), slot)
}

export function peneirarPontos<Lido>(
  pontos: Mapa<Lido>,
  regra: (valor: Lido, chave: string) => PontoDoMenu | null,
) {
  return peneirar(pontos, regra, ({ chatId }, chave) => chaveDoPonto({ chatId, slot: slotDaChave(chave) }))
}

export function situacaoDoContato(
  ponto: PontoDoMenu | undefined,
  agora: number,
  silencio: number,
): SituacaoDoContato {
  if (!ponto) return 'primeiro-contato'
  return expirou(ponto.ultimaEm, agora, silencio) ? 'reinicio' : 'retomada'
}

/** Passado o silêncio a conversa recomeça, menos para quem ainda responde a uma pergunta, ou espera a equipe. */
export function pontoDaVez(
  ponto: PontoDoMenu | undefined,
  chatId: string,
  agora: number,
  silencio: number,
): PontoDoMenu {
  if (ponto && situacaoDoContato(ponto, agora, silencio) === 'retomada') return clonarPonto(ponto)
  const desde = new Date(agora).toISOString()
  const novo = { chatId, desde, ultimaEm: desde, menuVisto: '', semCasar: 0, repetida: 0, marcas: [] }
  const ficou = ponto && (ponto.promessa || ponto.ultimaFala !== 'aviso') && contaComResposta(ponto, agora)
  return ficou ? { ...ponto, ...novo } : novo
}

/** A resposta a uma pergunta, o "ok" a um aviso ou o "e então?" podem vir depois do fim de semana. */
export const contaComResposta = (
  { opcaoId, promessa, ultimaFala = 'resposta', ultimaEm }: PontoDoMenu,
  agora: number,
): boolean =>
  Boolean(opcaoId || promessa || ultimaFala !== 'resposta') && !expirou(ultimaEm, agora, PRAZO_DA_RESPOSTA_MS)

export function clonarPonto(ponto: PontoDoMenu): PontoDoMenu {
  return { ...ponto, marcas: [...ponto.marcas] }
}

/** O que ele respondeu a uma opção nunca alimenta outra. */
export function fecharOpcao(ponto: PontoDoMenu): void {
  delete ponto.opcaoId
  delete ponto.naOpcao
}

/** Algo que o cliente disse estava em um e já não está no outro. */
export const esqueceuAlgo = (antes: PontoDoMenu, depois: PontoDoMenu): boolean =>
  depois.marcas.length < antes.marcas.length ||
  (depois.naOpcao?.respostas.length ?? 0) < (antes.naOpcao?.respostas.length ?? 0)

/** `null` quer dizer que o ponto não serve: o que não tem data não pode ser guardado. */
export function sanearPonto(chave: string, bruto: unknown): PontoDoMenu | null {
  const chatId = chaveDeChat(chatDaChave(chave))
  if (!chatId || ehGrupo(chatId) || !ehRegistro(bruto)) return null
  const ultimaEm = dataLegivel(bruto.ultimaEm)
  if (apara(bruto.chatId).toLowerCase() !== chatId || !ultimaEm) return null

  const menuVisto = apara(bruto.menuVisto)
  const opcaoId = apara(bruto.opcaoId) || undefined
  const marcas = listaDe(bruto.marcas).map((marca) => apara(marca).toLowerCase())
  const ponto: Completo<PontoDoMenu> = {
    chatId,
    desde: dataLegivel(bruto.desde) || ultimaEm,
    ultimaEm,
    // Sem marca legível, o menu é apresentado de novo.
    menuVisto: FORMA_DE_MARCA.test(menuVisto) ? menuVisto : '',
    semCasar: numeroNaFaixa(bruto.semCasar, [0, 99], 0),
    repetida: numeroNaFaixa(bruto.repetida, [0, 99], 0),
    marcas: marcas.filter((marca) => FORMA_DE_MARCA.test(marca)).slice(0, TETO_MARCAS),
    opcaoId,
    naOpcao: opcaoId ? naOpcaoDoDisco(bruto.naOpcao) : undefined,
    ultimaFala: ULTIMAS_FALAS.find((fala) => fala === bruto.ultimaFala),
    promessa: FORMA_DE_MARCA.test(apara(bruto.promessa)) ? apara(bruto.promessa) : undefined,
  }
  return comDesconhecidos(ponto, bruto)
}

function naOpcaoDoDisco(bruto: unknown): NaOpcao | undefined {
  if (!ehRegistro(bruto)) return undefined
  return semVazios({
    mensagens: numeroNaFaixa(bruto.mensagens, [0, 99], 0),
    pergunta: apara(bruto.pergunta) || undefined,
    respostas: listaDe(bruto.respostas).filter(ehParDeTextos),
  })
}

const ehParDeTextos = (par: unknown): par is [string, string] =>
  Array.isArray(par) && par.length === 2 && par.every(ehTexto)
