import type { LinhasDe } from '#shared/conexoes'
import { chaveDeComparacao } from './planilhas/comparacao'
import type { MotivoDaConexao } from './recusas'

type Celulas = { at(coluna: number): string | undefined }
/** Todas as que casam com o pedido, antes de qualquer corte. */
export type Achadas = {
  colunas: string[]
  linhas: Celulas[]
  /** As que vêm logo depois de uma delas sem o que se procurou: em muito relatório, o nome só está na primeira. */
  abaixo?: Celulas[]
}
type PorqueNao = { motivo: MotivoDaConexao; detalhe: string }
/** Por que uma pessoa da empresa responde no lugar do aplicativo; nada, quando as linhas podem ir a quem perguntou. */
export type Conferir = (achadas: Achadas) => PorqueNao | undefined

/** O que separa uma pessoa da outra, só o gestor sabe: ele o diz uma vez, em cada planilha e em cada consulta. */
export const conferirDeQuemSao =
  (linhasDe: LinhasDe): Conferir =>
  ({ colunas, linhas, abaixo = [] }) => {
    const uma = linhas.length === 1
    if (linhas.length === 0) return undefined
    // Também de uma lista de preços, a resposta sairia pela metade.
    if (linhasDe.de === 'todos')
      return abaixo.length > 0 ? { motivo: 'varias-pessoas', detalhe: '' } : undefined
    if (linhasDe.de === 'a-dizer')
      return uma && abaixo.length === 0 ? undefined : { motivo: 'falta-dizer-de-quem', detalhe: '' }

    const { coluna } = linhasDe
    const chave = chaveDeComparacao(coluna)
    // Um banco pode responder com duas colunas do mesmo nome, e só uma ser a dele.
    const posicoes = [...colunas.keys()].filter((i) => chaveDeComparacao(colunas[i] ?? '') === chave)
    if (posicoes.length === 0) return { motivo: 'sem-a-coluna-da-pessoa', detalhe: coluna }
    const pessoaDe = (linha: Celulas) => posicoes.map((i) => soLetrasENumeros(linha.at(i) ?? ''))
    const [dele = [], ...outras] = linhas.map(pessoaDe)
    const saoDele = [dele, ...outras].every((pessoa) =>
      pessoa.every((valor, i) => valor && valor === dele[i]),
    )
    const semDono = abaixo.some((linha) => pessoaDe(linha).includes(''))
    return (uma || saoDele) && !semDono ? undefined : { motivo: 'varias-pessoas', detalhe: '' }
  }

/** Um traço no lugar do nome não é de ninguém, e os pontos de um CPF não fazem outra pessoa. */
const soLetrasENumeros = (celula: string): string => chaveDeComparacao(celula).replace(/[^\p{L}\p{N}]/gu, '')
