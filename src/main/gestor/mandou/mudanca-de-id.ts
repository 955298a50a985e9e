import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { apagarSobra, gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { codigoDoErro } from '#main/base/erros'
import { apara, listaDe, registroDe } from '#main/base/texto'
import { pastaDoGestor } from '#main/conta/conta'
import type { TrocaDeId } from '#main/store/equipe/catalogo'
import {
  type Armazem,
  gravandoEmSerie,
  gravarDocumentos,
  gravarTranscricoes,
  lerDocumentos,
  lerTranscricoes,
  pastaDaObrelaNoArmazem,
  removerPastaDaObrela,
} from './armazem'
import { levarPorApagarParaOutroId } from './por-apagar'

const MUDANCAS = 'mudancas-de-id.json'

/**
 * O id muda na hora, e os itens esperam a vez. Por isso a mudança é anotada antes: se o aplicativo fechar no
 * meio, a poda a termina em vez de apagar tudo. Lança quando nem a anotação coube no disco.
 */
export function levarItensParaOutroId(trocas: TrocaDeId[]): void {
  const pasta = pastaDoGestor()
  if (!existsSync(pasta)) return
  const gravacao = gravarArquivo(join(pasta, MUDANCAS), [...anotadas(pasta), ...trocas])
  if (!gravacao.ok)
    throw new Error('não anotei a troca de id do que o gestor mandou', { cause: gravacao.erro })
  void gravandoEmSerie(false, concluirMudancasDeId)
}

/** Responde se havia alguma. Repetir uma que ficou pelo meio não duplica nada. */
export async function concluirMudancasDeId(armazem: Armazem): Promise<boolean> {
  const mudancas = anotadas(armazem.pasta)
  if (mudancas.length === 0) return false
  for (const mudanca of mudancas) {
    if (!(await levarAudios(armazem, mudanca)) || !(await levarDocumentos(armazem, mudanca))) return true
    if (!levarPorApagarParaOutroId(mudanca.de, mudanca.para)) return true
  }
  // A que foi anotada durante a espera já está na fila, e leva o arquivo com ela.
  if (anotadas(armazem.pasta).length === mudancas.length) apagarSobra(join(armazem.pasta, MUDANCAS))
  return true
}

export const haMudancaDeIdPelaMetade = (): boolean => anotadas(pastaDoGestor()).length > 0

/** Lança enquanto um antivírus segura o arquivo: sem saber da troca, a poda apagaria o que é dela. */
function anotadas(pasta: string): TrocaDeId[] {
  const lido = lerArquivo(join(pasta, MUDANCAS))
  if (lido.estado === 'ilegivel' && codigoDoErro(lido.erro)) throw lido.erro
  return listaDe(lido.estado === 'lido' ? lido.valor : [])
    .map(registroDe)
    .map(({ de, para }) => ({ de: apara(de), para: apara(para) }))
    .filter(({ de, para }) => de && para && de !== para)
}

async function levarAudios(armazem: Armazem, { de, para }: TrocaDeId): Promise<boolean> {
  const [antiga, nova] = [pastaDaObrelaNoArmazem(de), pastaDaObrelaNoArmazem(para)]
  const [vao, estao] = [await lerTranscricoes(armazem, antiga), await lerTranscricoes(armazem, nova)]
  if (!vao || !estao) return false
  const todos = new Map([...vao, ...estao].map((audio) => [audio.n, audio]))
  return (
    (await gravarTranscricoes(armazem, nova, [...todos.values()])) && removerPastaDaObrela(armazem, antiga)
  )
}

async function levarDocumentos(armazem: Armazem, { de, para }: TrocaDeId): Promise<boolean> {
  const documentos = await lerDocumentos(armazem)
  if (!documentos) return false
  const comOIdNovo = documentos.map((documento) => ({
    ...documento,
    donas: [...new Set(documento.donas.map((dona) => (dona === de ? para : dona)))],
  }))
  return gravarDocumentos(armazem, comOIdNovo)
}
