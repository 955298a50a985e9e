import { diasValidos } from '#main/store/equipe/equipe'

/** `idNoFeed` é a linha do feed que mostrou este texto: apagado o áudio, ela o perde também. */
export type TranscricaoDoGestor = {
  n: number
  em: string
  slot: number
  duracao?: number
  idNoFeed?: string
  texto: string
}

/** Um arquivo só, para todas as Obrelas a quem ele o mandou. */
export type DocumentoDoGestor = {
  n: number
  nome: string
  caminho: string
  chegouEm: string
  slot: number
  donas: string[]
  bytes?: number
}

export type ItemDoGestor =
  | { tipo: 'audio'; n: number; em: string; slot: number; duracao?: number; texto: string }
  | { tipo: 'documento'; n: number; em: string; slot: number; nome: string; caminho: string; bytes?: number }

/** O texto de um áudio que ele mandou com o aplicativo aberto; sem `n`, não ficou guardado. `deFora`: ele o encaminhou. */
export type AudioDaTabela = { n?: number; em: string; slot: number; trecho: string; deFora?: boolean }

export type SituacaoDoItem = {
  situacao: 'meu' | 'venceu' | 'de-outra' | 'orfao' | 'nao-existe' | 'nao-sei'
  donas: string[]
}

/** Uma Obrela, e até onde a memória dela vai agora. */
type QuemPergunta = { antId: string; dias: number; agora: number }

export type Guardados = { transcricoes: TranscricaoDoGestor[]; documentos: DocumentoDoGestor[] }

/** `apagar` são os documentos cujo arquivo já não é de ninguém. */
export type Partilha = { manter: DocumentoDoGestor[]; apagar: DocumentoDoGestor[]; mudou: boolean }

const DIA = 24 * 60 * 60_000

const itensDosAudios = new WeakMap<TranscricaoDoGestor, ItemDoGestor>()

/** A data que não se lê fica de fora: o item sai na próxima poda. */
export const dentroDaJanela = (iso: string, dias: number, agora: number): boolean =>
  Date.parse(iso) >= agora - diasValidos(dias) * DIA

export function catalogoDaObrela(
  { antId, dias, agora }: QuemPergunta,
  { transcricoes, documentos }: Guardados,
): ItemDoGestor[] {
  if (!antId) return []
  const audios = transcricoes.map(itemDoAudio)
  const dela = documentos
    .filter(({ donas }) => donas.includes(antId))
    .map(({ donas: _, chegouEm, ...resto }): ItemDoGestor => ({ tipo: 'documento', em: chegouEm, ...resto }))
  return [...audios, ...dela].filter(({ em }) => dentroDaJanela(em, dias, agora)).sort((a, b) => a.n - b.n)
}

export function situacaoDoArquivo(quem: QuemPergunta, documento?: DocumentoDoGestor): SituacaoDoItem {
  if (!documento?.donas.length) return { situacao: 'orfao', donas: [] }
  return pelasDonas(quem, documento.chegouEm, documento.donas)
}

/** `transcricaoDe` são as Obrelas que têm um áudio com este número. */
export function situacaoDoNumero(
  n: number,
  quem: QuemPergunta,
  { transcricoes, documentos }: Guardados,
  transcricaoDe: string[] = [],
): SituacaoDoItem {
  const audio = transcricoes.find((uma) => uma.n === n)
  if (audio) return pelasDonas(quem, audio.em, [quem.antId])
  const documento = documentos.find((um) => um.n === n)
  if (documento?.donas.length) return situacaoDoArquivo(quem, documento)
  const donas = transcricaoDe.filter((id) => id !== quem.antId)
  return { situacao: donas.length > 0 ? 'de-outra' : 'nao-existe', donas }
}

/** A janela mais larga entre as donas decide quanto tempo o arquivo fica. Sem dias, ela já não é da equipe. */
export function podarDocumentos(
  documentos: DocumentoDoGestor[],
  diasDe: (antId: string) => number | undefined,
  agora: number,
): Partilha {
  return partilhar(documentos, ({ chegouEm }, dona) => {
    const dias = diasDe(dona)
    return dias !== undefined && dentroDaJanela(chegouEm, dias, agora)
  })
}

export const idsNoFeedDe = (transcricoes: TranscricaoDoGestor[]): string[] => [
  ...new Set(transcricoes.flatMap(({ idNoFeed }) => idNoFeed ?? [])),
]

/** O documento de que nenhuma dona saiu continua sendo o mesmo registro. */
export function partilhar(
  documentos: DocumentoDoGestor[],
  continuaDona: (documento: DocumentoDoGestor, dona: string) => boolean,
): Partilha {
  const partilha: Partilha = { manter: [], apagar: [], mudou: false }
  for (const documento of documentos) {
    const donas = documento.donas.filter((dona) => continuaDona(documento, dona))
    const igual = donas.length > 0 && donas.length === documento.donas.length
    if (donas.length === 0) partilha.apagar.push(documento)
    else partilha.manter.push(igual ? documento : { ...documento, donas })
    partilha.mudou ||= !igual
  }
  return partilha
}

/** O mesmo item a cada leitura: o que se calcula do texto dele serve às execuções seguintes. */
function itemDoAudio(transcricao: TranscricaoDoGestor): ItemDoGestor {
  const { idNoFeed: _, ...audio } = transcricao
  const item = itensDosAudios.get(transcricao) ?? { tipo: 'audio', ...audio }
  itensDosAudios.set(transcricao, item)
  return item
}

function pelasDonas({ antId, dias, agora }: QuemPergunta, em: string, donas: string[]): SituacaoDoItem {
  if (!donas.includes(antId)) return { situacao: 'de-outra', donas: [...donas] }
  return { situacao: dentroDaJanela(em, dias, agora) ? 'meu' : 'venceu', donas: [...donas] }
}
