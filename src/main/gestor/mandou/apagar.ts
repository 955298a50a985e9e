import { join } from 'node:path'
import {
  ARQUIVOS,
  type Armazem,
  CONTADOR,
  gravandoEmSerie,
  gravarDocumentos,
  gravarTranscricoes,
  INDICE,
  lerDocumentos,
  lerTranscricoes,
  pastaDaObrelaNoArmazem,
  pastasDeObrelas,
  removerArquivos,
  removerPastaDaObrela,
} from './armazem'
import { listar, remover } from './disco'
import {
  type DocumentoDoGestor,
  idsNoFeedDe,
  type Partilha,
  partilhar,
  type TranscricaoDoGestor,
} from './itens'

/** Cada campo estreita o alvo; sem nenhum, é tudo. `slot` é o número da empresa por onde o item veio. */
export type AlvoDoApagamento = { antId?: string; n?: number; slot?: number }

/** `sobrou`: o disco não soltou tudo, e ninguém pode dizer ao gestor que apagou. */
export type Apagamento = { idsNoFeed: string[]; sobrou: boolean }

/** `documentos` são os arquivos que saíram do disco; `mudou` vale também para o que só perdeu uma dona. */
export type ItensApagados = Apagamento & { transcricoes: number; documentos: number; mudou: boolean }

const NADA_SAIU = { idsNoFeed: [], sobrou: true }
const NENHUM_ITEM: ItensApagados = { ...NADA_SAIU, transcricoes: 0, documentos: 0, mudou: false }

export function apagarTudoDaObrela(antId: string): Promise<ItensApagados> {
  return gravandoEmSerie(NENHUM_ITEM, async (armazem) => {
    if (!antId) return { ...NENHUM_ITEM, sobrou: false }
    const dela = pastaDaObrelaNoArmazem(antId)
    const audios = (await lerTranscricoes(armazem, dela)) ?? []
    const saiu = await removerPastaDaObrela(armazem, dela)
    const { documentos, mudou, sobrou } = await apagarDocumentos(armazem, (todos) =>
      partilhar(todos, (_, dona) => dona !== antId),
    )
    const transcricoes = saiu ? audios.length : 0
    return {
      transcricoes,
      documentos,
      mudou: mudou || transcricoes > 0,
      idsNoFeed: idsNoFeedDe(audios),
      sobrou: sobrou || !saiu,
    }
  })
}

/** Item por item, de todas as Obrelas ou só de uma. Com `ate`, o que chegou depois fica. */
export function apagarDoGestor({ antId, n, slot }: AlvoDoApagamento, ate = Infinity): Promise<ItensApagados> {
  const ehAlvo = (item: { n: number; slot: number }, em: string) =>
    item.n === (n ?? item.n) && item.slot === (slot ?? item.slot) && !(Date.parse(em) > ate)
  return gravandoEmSerie(NENHUM_ITEM, async (armazem) => {
    const entradas = await listar(armazem.pasta)
    if (!entradas) return NENHUM_ITEM
    const audios = []
    for (const dela of antId === undefined ? pastasDeObrelas(entradas) : [pastaDaObrelaNoArmazem(antId)]) {
      audios.push(await apagarAudios(armazem, dela, (um) => ehAlvo(um, um.em)))
    }
    const { documentos, mudou, sobrou } = await apagarDocumentos(armazem, (todos) =>
      partilhar(todos, (um, dona) => dona !== (antId ?? dona) || !ehAlvo(um, um.chegouEm)),
    )
    const transcricoes = audios.reduce((soma, { quantos }) => soma + quantos, 0)
    return {
      transcricoes,
      documentos,
      mudou: mudou || transcricoes > 0,
      idsNoFeed: audios.flatMap(({ idsNoFeed }) => idsNoFeed),
      sobrou: sobrou || audios.some((dela) => dela.sobrou),
    }
  })
}

/** Só o contador fica: as conversas ainda citam os números antigos. */
export function apagarTudoDoGestor(): Promise<Apagamento & { pastas: number; documentos: number }> {
  const nada: Apagamento & { pastas: number; documentos: number } = { ...NADA_SAIU, pastas: 0, documentos: 0 }
  return gravandoEmSerie(nada, async (armazem) => {
    const entradas = await listar(armazem.pasta)
    if (!entradas) return nada
    const deObrelas = pastasDeObrelas(entradas)
    const audios = []
    for (const dela of deObrelas) audios.push((await lerTranscricoes(armazem, dela)) ?? [])
    const documentos = (await listar(join(armazem.pasta, ARQUIVOS)))?.length ?? 0

    // O índice só sai vazio: é por ele que se volta ao arquivo que o disco não soltou.
    await apagarDocumentos(armazem, (todos) => partilhar(todos, () => false))
    const poupados = armazem.documentos?.length ? [CONTADOR, INDICE] : [CONTADOR]
    armazem.transcricoes.clear()
    armazem.documentos = undefined
    const ficaram: string[] = []
    for (const { name } of entradas) {
      if (!poupados.includes(name) && !(await remover(join(armazem.pasta, name)))) ficaram.push(name)
    }
    return {
      pastas: deObrelas.filter((dela) => !ficaram.includes(dela)).length,
      documentos,
      idsNoFeed: idsNoFeedDe(audios.flat()),
      sobrou: ficaram.length > 0 || poupados.includes(INDICE),
    }
  })
}

/** Os ids do feed voltam mesmo que o disco recuse: de lá o texto ainda pode sair. */
export async function apagarAudios(
  armazem: Armazem,
  dela: string,
  sai: (audio: TranscricaoDoGestor) => boolean,
): Promise<Apagamento & { quantos: number }> {
  const todos = await lerTranscricoes(armazem, dela)
  if (!todos) return { ...NADA_SAIU, quantos: 0 }
  const [saem, ficam] = [todos.filter(sai), todos.filter((audio) => !sai(audio))]
  const sobrou = saem.length > 0 && !(await gravarTranscricoes(armazem, dela, ficam))
  return { quantos: sobrou ? 0 : saem.length, idsNoFeed: idsNoFeedDe(saem), sobrou }
}

/** O arquivo que o disco não soltar continua no índice, com as donas: fora dele, qualquer Obrela o abriria. */
export async function apagarDocumentos(
  armazem: Armazem,
  decidir: (todos: DocumentoDoGestor[]) => Partilha,
): Promise<{ mudou: boolean; documentos: number; sobrou: boolean }> {
  const todos = await lerDocumentos(armazem)
  if (!todos) return { mudou: false, documentos: 0, sobrou: true }
  const { manter, apagar, mudou } = decidir(todos)
  if (!mudou) return { mudou, documentos: 0, sobrou: false }
  const { removidos, presos } = await removerArquivos(armazem, apagar)
  const gravou = await gravarDocumentos(armazem, [...manter, ...presos])
  return { mudou, documentos: removidos, sobrou: !gravou || presos.length > 0 }
}
