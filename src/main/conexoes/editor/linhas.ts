import { apara } from '#main/base/texto'
import { type ArquivoDeConexoes, lerComAsListas } from '#main/conexoes/registro/arquivo'
import { emMinusculas, type Linha, linhasDe } from '#main/conexoes/registro/campos'
import { falhaParaOGestor } from '#main/conexoes/registro/falhas'
import { mudarPeloGestor } from '#main/conexoes/registro/gravacao'
import type { TipoDeConexao } from '#shared/conexoes'

/** O arquivo como o gestor o edita: nas duas listas, só o que é linha. */
export type ArquivoDoEditor = Linha & { endpoints: Linha[]; conexoes: Linha[] }

export type LinhaDoEditor = {
  linha: Linha
  tipo: TipoDeConexao
  nome: string
  /** O que fica gravado, e sobrevive a uma troca de nome. */
  idProprio: string
  /** O próprio, desempatado quando outra linha tem o mesmo. */
  id: string
}

export function lerArquivoDeConexoes(): { ok: true; arquivo: ArquivoDoEditor } | { ok: false; erro: string } {
  const lido = lerComAsListas()
  return lido.ok
    ? { ok: true, arquivo: soComLinhas(lido.arquivo) }
    : { ok: false, erro: falhaParaOGestor(lido.falha) }
}

/** A frase da recusa de `mudar`, ou da falha; `null` quando gravou. */
export const editarArquivo = (mudar: (arquivo: ArquivoDoEditor) => string | null): string | null =>
  mudarPeloGestor((arquivo) => mudar(soComLinhas(arquivo)))

/** Os bancos e as planilhas, depois os endpoints. */
export function linhasDoEditor({ conexoes, endpoints }: ArquivoDoEditor): LinhaDoEditor[] {
  const todas = [
    ...conexoes.flatMap((linha, posicao) => {
      const tipo = emMinusculas(linha.tipo)
      return tipo === 'banco' || tipo === 'planilha' ? [identificar(linha, tipo, posicao)] : []
    }),
    ...endpoints.map((linha, posicao) => identificar(linha, 'api', posicao)),
  ]
  const repetido = (id: string) => todas.filter(({ idProprio }) => idProprio === id).length > 1
  return todas.map((uma) => (repetido(uma.idProprio) ? uma : { ...uma, id: uma.idProprio }))
}

export const acharLinha = (arquivo: ArquivoDoEditor, id: unknown): LinhaDoEditor | undefined =>
  linhasDoEditor(arquivo).find((linha) => linha.id === apara(id))

export const listaDoTipo = (arquivo: ArquivoDoEditor, tipo: TipoDeConexao): Linha[] =>
  tipo === 'api' ? arquivo.endpoints : arquivo.conexoes

const soComLinhas = (arquivo: ArquivoDeConexoes): ArquivoDoEditor =>
  Object.assign(arquivo, { endpoints: linhasDe(arquivo.endpoints), conexoes: linhasDe(arquivo.conexoes) })

function identificar(linha: Linha, tipo: TipoDeConexao, posicao: number): LinhaDoEditor {
  const nome = emMinusculas(linha.nome)
  const idProprio = apara(linha.id) || (nome ? `${tipo}:${nome}` : `${tipo}#${posicao}`)
  return { linha, tipo, nome, idProprio, id: `${idProprio}#${tipo === 'api' ? 'e' : 'c'}${posicao}` }
}
