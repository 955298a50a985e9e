import { join } from 'node:path'
import { comFolego } from '#main/base/aos-poucos'
import { lerArquivo } from '#main/base/arquivos-do-cliente'
import { pastaDoGestor } from '#main/conta/conta'
import { arquivoDoItem, dentroDaJanela, type ItemDoGestor, type ItemNaLista } from './itens'
import { documentoNaLista, lerLista } from './lista'

export type SituacaoDoItem = {
  situacao: 'meu' | 'venceu' | 'de-outra' | 'orfao' | 'nao-existe' | 'nao-sei'
  donas: string[]
}

const NAO_EXISTE: SituacaoDoItem = { situacao: 'nao-existe', donas: [] }

/** O mesmo item a cada leitura: o que se calcula do texto dele serve às execuções seguintes. */
const abertos = new WeakMap<ItemNaLista, ItemDoGestor>()

/** `null` quando a lista não se deixou ler, o que não é "nada guardado". */
export function itensDaObrela(antId: string, dias: number | undefined): ItemNaLista[] | null {
  const lista = lerLista()
  const dela = lista?.itens.filter(
    ({ em, donas }) => donas.includes(antId) && dentroDaJanela(em, dias, Date.now()),
  )
  return dela?.sort((a, b) => a.n - b.n) ?? null
}

/** O que ela alcança agora: o que não se deixou ler fica de fora. */
export async function oQueOGestorMandou(antId: string, dias: number | undefined): Promise<ItemDoGestor[]> {
  const alcanca: ItemDoGestor[] = []
  for await (const item of comFolego(itensDaObrela(antId, dias) ?? [])) {
    const aberto = abrirItem(item)
    if (aberto) alcanca.push(aberto)
  }
  return alcanca
}

export function abrirItem(item: ItemNaLista): ItemDoGestor | null {
  const aberto = abertos.get(item) ?? abrir(item)
  if (aberto) abertos.set(item, aberto)
  return aberto
}

export function situacaoDoArquivoDoGestor(
  chave: string,
  antId: string,
  dias: number | undefined,
): SituacaoDoItem {
  const lista = lerLista()
  // Nunca "orfao", que a guarda deixa abrir.
  if (!lista) return { situacao: 'nao-sei', donas: [] }
  const documento = documentoNaLista(lista, chave)
  return documento ? situacaoDe(documento, antId, dias) : { situacao: 'orfao', donas: [] }
}

export function situacaoDoNumeroDoGestor(n: number, antId: string, dias: number | undefined): SituacaoDoItem {
  const item = lerLista()?.itens.find((um) => um.n === n)
  return item ? situacaoDe(item, antId, dias) : NAO_EXISTE
}

function situacaoDe({ em, donas }: ItemNaLista, antId: string, dias: number | undefined): SituacaoDoItem {
  if (donas.length === 0) return NAO_EXISTE
  if (!donas.includes(antId)) return { situacao: 'de-outra', donas }
  return { situacao: dentroDaJanela(em, dias, Date.now()) ? 'meu' : 'venceu', donas }
}

function abrir(item: ItemNaLista): ItemDoGestor | null {
  const caminho = join(pastaDoGestor(), arquivoDoItem(item))
  if (item.tipo === 'documento') return { ...item, caminho }
  const lido = lerArquivo(caminho)
  return lido.estado === 'lido' && typeof lido.valor === 'string' ? { ...item, texto: lido.valor } : null
}
