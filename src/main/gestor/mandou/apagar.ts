import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { apagarArquivo } from '#main/base/apagar'
import { codigoDoErro, semFalhar } from '#main/base/erros'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { caminhosDaqui } from '#main/plataforma/caminhos/caminhos'
import type { AlvoDoApagamento, PorApagar } from '#main/store/estado/estado'
import { RETENCAO_FEED_MS } from '#main/store/retencao/retencao'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import type { ApagadoPelaTela } from '#shared/do-gestor'
import { AUDIOS, arquivoDoItem, DOCUMENTOS, dentroDaJanela, type ItemNaLista } from './itens'
import { gravarLista, lerLista } from './lista'

const AUDIO_APAGADO_NO_FEED = '🎤 áudio (texto apagado)'

/** Se o disco não deixar, fica prometido no estado, e sai na abertura ou na poda. */
export function apagarDoGestor(alvo: AlvoDoApagamento): ApagadoPelaTela {
  const apagado = tirarOAlvo(alvo)
  if (!apagado) store.prometerApagar({ ...alvo, ate: Date.now() })
  return apagado ?? { ok: false, apagou: 0 }
}

/** Na abertura e a cada minuto: o que ficou prometido, o que passou dos dias de cada uma e as sobras. */
export function podarDoGestor(agora = Date.now()): void {
  for (const promessa of store.porApagar()) if (tirarOAlvo(promessa)) store.cumpriPromessa(promessa)
  tirar(({ em }, dona) => !dentroDaJanela(em, store.diasDoQueEleMandou(dona, agora), agora))
}

/** Sem `ate`, também o que tem uma data de amanhã, de quando o relógio estava errado. */
function tirarOAlvo({ antId, n, slot, ate = Infinity }: Partial<PorApagar>): ApagadoPelaTela | null {
  const ehTudo = antId === undefined && n === undefined && slot === undefined
  const sai = (item: ItemNaLista, dona: string) =>
    dona === (antId ?? dona) &&
    item.n === (n ?? item.n) &&
    item.slot === (slot ?? item.slot) &&
    !(Date.parse(item.em) > ate)
  return tirar(sai, ehTudo ? ate : undefined)
}

/** `null`: o feed ou a lista não se deixaram gravar, e nada saiu. */
function tirar(
  sai: (item: ItemNaLista, dona: string) => boolean,
  soltosAte = Date.now() - RETENCAO_FEED_MS,
): ApagadoPelaTela | null {
  const lista = lerLista()
  if (!lista) return null
  const itens = lista.itens.map((item) => {
    const donas = item.donas.filter((dona) => !sai(item, dona))
    return donas.length < item.donas.length ? { ...item, donas } : item
  })
  const mudaram = itens.filter((item, i) => item !== lista.itens[i])
  const semDona = mudaram.filter(({ donas }) => donas.length === 0)
  if (mudaram.length > 0 && !(sairamDoFeed(semDona) && gravarLista({ itens }))) return null

  semFalhar(() => limparODisco(soltosAte), '[do-gestor] não olhei os arquivos:')
  if (semDona.length > 0) console.log(`[do-gestor] saíram ${semDona.length} item(ns) do que ele mandou`)
  const ficaram = lerLista()?.itens ?? []
  return { ok: !semDona.some((item) => ficaram.includes(item)), apagou: mudaram.length }
}

/** A lista diz que linha do feed tem o texto: um áudio só sai dela quando o texto já saiu do estado no disco. */
function sairamDoFeed(itens: ItemNaLista[]): boolean {
  const ids = itens.flatMap((item) => (item.tipo === 'audio' && item.idNoFeed) || [])
  for (const linha of store.apagarTextoDoFeed(ids, AUDIO_APAGADO_NO_FEED)) avisarTela('talvim:message', linha)
  return store.estadoDaGravacao().gravado || store.gravarAgora().gravado
}

/** Tira o arquivo do que não tem dona, e o que a lista não cita: um documento fora dela pode ter acabado de chegar. */
function limparODisco(soltosAte: number): void {
  const lista = lerLista()
  if (!lista) return
  const { pasta, itens, inteira } = lista
  const sumiram = new Map(itens.map((item) => [chaveDe(arquivoDoItem(item)), item]))
  for (const arquivo of [AUDIOS, DOCUMENTOS].flatMap((onde) => arquivosEm(pasta, onde))) {
    const item = sumiram.get(chaveDe(arquivo))
    const sai = item ? item.donas.length === 0 : inteira
    if (!sai || !apagou(join(pasta, arquivo), item ? Infinity : soltosAte)) sumiram.delete(chaveDe(arquivo))
  }
  const fora = new Set(sumiram.values())
  if (fora.size > 0) gravarLista({ itens: itens.filter((item) => !fora.has(item)) })
}

/** No Windows, o mesmo nome com outras maiúsculas é o mesmo arquivo. */
const chaveDe = caminhosDaqui.fecharChave

function arquivosEm(pasta: string, onde: string): string[] {
  try {
    return readdirSync(join(pasta, onde)).map((nome) => join(onde, nome))
  } catch (erro) {
    // Ela só nasce com o primeiro arquivo.
    if (codigoDoErro(erro) === 'ENOENT') return []
    throw erro
  }
}

function apagou(caminho: string, chegadoAte: number): boolean {
  if (gravacaoDoClienteTravada()) return false
  try {
    if (statSync(caminho).mtimeMs > chegadoAte) return false
    apagarArquivo(caminho)
    return true
  } catch (erro) {
    // Só o código: a mensagem do sistema traz o nome do documento.
    console.error('[do-gestor] o disco não soltou um arquivo:', codigoDoErro(erro))
    return false
  }
}
