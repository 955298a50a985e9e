import { primeirosCaracteres, umaLinha } from '#main/base/texto'
import { chaveTexto } from '#main/caminhos/caminhos'
import {
  acrescentarTranscricao,
  estaEntreOsArquivos,
  gravandoEmSerie,
  gravarDocumentos,
  lerDocumentos,
  lerTranscricoes,
  pastaDaObrelaNoArmazem,
} from './armazem'
import { reservarNumero } from './contador'
import { documentoDe, transcricaoDe } from './registros'

type AudioQueChegou = {
  em: string
  slot: number
  duracao?: number | undefined
  idNoFeed?: string | undefined
  texto: string
}

type DocumentoQueChegou = {
  antId: string
  caminho: string
  nome: string
  chegouEm: string
  slot: number
  bytes?: number | undefined
}

const TETO_TRANSCRICAO = 40_000

/** O número do áudio, ou `null` quando ele não ficou guardado. */
export function guardarTranscricao(antId: string, audio: AudioQueChegou): Promise<number | null> {
  return gravandoEmSerie(null, async (armazem) => {
    const texto = primeirosCaracteres(umaLinha(audio.texto), TETO_TRANSCRICAO)
    const dela = pastaDaObrelaNoArmazem(antId)
    if (!antId || !texto || !(await lerTranscricoes(armazem, dela))) return null
    const nova = transcricaoDe({ ...audio, n: await reservarNumero(armazem), texto })
    return nova && (await acrescentarTranscricao(armazem, dela, nova)) ? nova.n : null
  })
}

/** O número do documento, que é o mesmo para todas as donas; `null` quando ele não entrou na lista dela. */
export function indexarDocumento({ antId, ...chegada }: DocumentoQueChegou): Promise<number | null> {
  return gravandoEmSerie(null, async (armazem) => {
    if (!antId || !estaEntreOsArquivos(armazem, chegada.caminho)) return null
    const documentos = await lerDocumentos(armazem)
    if (!documentos) return null

    const chave = chaveTexto(chegada.caminho)
    const antigo = documentos.find(({ caminho }) => chaveTexto(caminho) === chave)
    if (antigo?.donas.includes(antId)) return antigo.n
    const novo = antigo
      ? { ...antigo, donas: [...antigo.donas, antId] }
      : documentoDe({ ...chegada, n: await reservarNumero(armazem), donas: [antId] })
    if (!novo) return null
    const todos = antigo ? documentos.with(documentos.indexOf(antigo), novo) : [...documentos, novo]
    return (await gravarDocumentos(armazem, todos)) ? novo.n : null
  })
}
