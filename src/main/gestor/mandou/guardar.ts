import { basename, dirname, join } from 'node:path'
import { gravarArquivo } from '#main/base/arquivos-do-cliente'
import { primeirosCaracteres, umaLinha } from '#main/base/texto'
import { chaveTexto } from '#main/caminhos/caminhos'
import { arquivoDoItem, DOCUMENTOS, type ItemNaLista } from './itens'
import { documentoNaLista, gravarLista, lerLista } from './lista'

type Chegada = { em: string; slot: number }
type AudioQueChegou = Chegada & {
  duracao?: number | undefined
  idNoFeed?: string | undefined
  texto: string
}
type DocumentoQueChegou = Chegada & { caminho: string; nome: string; bytes?: number | undefined }

const TETO_TRANSCRICAO = 40_000
const TETO_DO_NOME = 200

/** O número do áudio, ou `null` quando ele não ficou guardado. */
export function guardarTranscricao(
  antId: string,
  { texto: dito, ...chegada }: AudioQueChegou,
): number | null {
  const texto = primeirosCaracteres(umaLinha(dito), TETO_TRANSCRICAO)
  const lista = lerLista()
  if (!texto || !lista) return null
  const { pasta, proximo: n, itens } = lista
  const novo: ItemNaLista = { tipo: 'audio', n, donas: [antId], ...chegada }
  // O texto primeiro: a lista nunca cita o que não há.
  const guardou =
    gravarArquivo(join(pasta, arquivoDoItem(novo)), texto).ok &&
    gravarLista({ proximo: n + 1, itens: [...itens, novo] })
  return guardou ? n : null
}

/** O número do documento, que é o mesmo para todas as donas; `null` quando ele não entrou na lista dela. */
export function indexarDocumento(
  antId: string,
  { caminho, nome, ...chegada }: DocumentoQueChegou,
): number | null {
  const lista = lerLista()
  if (!lista || chaveTexto(dirname(caminho)) !== chaveTexto(join(lista.pasta, DOCUMENTOS))) return null
  const { proximo, itens } = lista
  const antigo = documentoNaLista(lista, chaveTexto(caminho))
  if (antigo?.donas.includes(antId)) return antigo.n
  // Sem nenhuma dona, o antigo já saiu do disco, e este só tem o nome dele.
  const novo: ItemNaLista = antigo?.donas.length
    ? { ...antigo, donas: [...antigo.donas, antId] }
    : {
        tipo: 'documento',
        n: proximo,
        donas: [antId],
        nome: primeirosCaracteres(nome.trim(), TETO_DO_NOME) || 'arquivo',
        arquivo: basename(caminho),
        ...chegada,
      }
  const outros = itens.filter((item) => item !== antigo)
  return gravarLista({ proximo: Math.max(proximo, novo.n + 1), itens: [...outros, novo] }) ? novo.n : null
}
