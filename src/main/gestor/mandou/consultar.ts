import { chaveTexto } from '#main/caminhos/caminhos'
import { type Armazem, emSerie, lerDocumentos, lerTranscricoes, pastaDaObrelaNoArmazem } from './armazem'
import {
  catalogoDaObrela,
  type Guardados,
  type ItemDoGestor,
  type SituacaoDoItem,
  situacaoDoArquivo,
  situacaoDoNumero,
} from './itens'

/** Nunca "orfao", que a guarda deixa abrir. */
const NAO_SEI: SituacaoDoItem = { situacao: 'nao-sei', donas: [] }
const NAO_EXISTE: SituacaoDoItem = { situacao: 'nao-existe', donas: [] }

/** O que ela alcança agora: o que não se deixou ler fica de fora. */
export function oQueOGestorMandou(antId: string, dias: number, agora = Date.now()): Promise<ItemDoGestor[]> {
  return emSerie([], async (armazem) =>
    catalogoDaObrela({ antId, dias, agora }, await guardadosCom(armazem, antId)),
  )
}

/** Para quem não pode tomar uma leitura que falhou por "nada guardado": aí a resposta é `null`. */
export function tudoOQueOGestorMandou(antId: string, dias: number): Promise<ItemDoGestor[] | null> {
  return emSerie(null, async (armazem) => {
    const { inteiros, ...guardados } = await guardadosCom(armazem, antId)
    return inteiros ? catalogoDaObrela({ antId, dias, agora: Date.now() }, guardados) : null
  })
}

export function situacaoDoArquivoDoGestor(
  chave: string,
  antId: string,
  dias: number,
  agora = Date.now(),
): Promise<SituacaoDoItem> {
  return emSerie(NAO_SEI, async (armazem) => {
    const documentos = await lerDocumentos(armazem)
    if (!documentos) return NAO_SEI
    const documento = documentos.find(({ caminho }) => chaveTexto(caminho) === chave)
    return situacaoDoArquivo({ antId, dias, agora }, documento)
  })
}

export function situacaoDoNumeroDoGestor(
  n: number,
  antId: string,
  dias: number,
  outras: string[],
  agora = Date.now(),
): Promise<SituacaoDoItem> {
  return emSerie(NAO_EXISTE, async (armazem) => {
    const [quem, guardados] = [{ antId, dias, agora }, await guardadosCom(armazem, antId)]
    const semAsOutras = situacaoDoNumero(n, quem, guardados)
    if (semAsOutras.situacao !== 'nao-existe') return semAsOutras
    for (const outra of outras.filter((id) => id && id !== antId)) {
      const dela = await lerTranscricoes(armazem, pastaDaObrelaNoArmazem(outra))
      if (dela?.some((audio) => audio.n === n)) return situacaoDoNumero(n, quem, guardados, [outra])
    }
    return semAsOutras
  })
}

async function guardadosCom(armazem: Armazem, antId: string): Promise<Guardados & { inteiros: boolean }> {
  const transcricoes = await lerTranscricoes(armazem, pastaDaObrelaNoArmazem(antId))
  const documentos = await lerDocumentos(armazem)
  const inteiros = transcricoes !== null && documentos !== null
  return { transcricoes: transcricoes ?? [], documentos: documentos ?? [], inteiros }
}
