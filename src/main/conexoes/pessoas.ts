import { aosPoucos } from '#main/base/aos-poucos'
import type { LinhasDe } from '#shared/conexoes'
import { posicaoDaColuna, type Visao } from './planilhas/colunas'
import { chaveDeComparacao } from './planilhas/comparacao'
import { chaveDoGrupo, dizemOMesmo } from './planilhas/comparar'
import { type Celula, type Linha, textoDa } from './planilhas/grade'
import { saoOsMesmosTelefones, temTelefone } from './planilhas/telefones'
import type { MotivoDaConexao } from './recusas'

type Celulas = { at(coluna: number): Celula | undefined }
/** Todas as que casam com o pedido, antes de qualquer corte. */
type Achadas = {
  colunas: string[]
  linhas: Celulas[]
  /** As que vêm logo depois de uma delas sem o que se procurou: em muito relatório, o nome só está na primeira. */
  abaixo?: Celulas[]
  /** As que somam outras: sozinhas, são de todos eles. */
  totais?: ReadonlySet<unknown>
}
type PorqueNao = { motivo: MotivoDaConexao; detalhe: string }
/** Por que uma pessoa da empresa responde no lugar do aplicativo; nada, quando as linhas podem ir a quem perguntou. */
export type Conferir = (achadas: Achadas) => PorqueNao | undefined

/** O que separa uma pessoa da outra, só o gestor sabe: ele o diz uma vez, em cada planilha e em cada consulta. */
export const conferirDeQuemSao =
  (linhasDe: LinhasDe): Conferir =>
  ({ colunas, linhas, abaixo = [], totais = new Set() }) => {
    if (linhas.length === 0 || linhasDe.de === 'todos') return undefined
    if (linhas.every((linha) => totais.has(linha))) return { motivo: 'varias-pessoas', detalhe: '' }
    if (linhasDe.de === 'a-dizer')
      return linhas.length + abaixo.length === 1 ? undefined : { motivo: 'falta-dizer-de-quem', detalhe: '' }

    const { coluna } = linhasDe
    const chave = chaveDeComparacao(coluna)
    // Um banco pode responder com duas colunas do mesmo nome, e só uma ser a dele.
    const posicoes = [...colunas.keys()].filter((i) => chaveDeComparacao(colunas[i] ?? '') === chave)
    if (posicoes.length === 0) return { motivo: 'sem-a-coluna-da-pessoa', detalhe: coluna }
    const pessoaDe = (linha: Celulas) => posicoes.map((i) => linha.at(i) ?? '')
    const [dele = [], ...outras] = linhas.map(pessoaDe)
    const saoDele = [dele, ...outras].every((pessoa) =>
      pessoa.every((valor, i) => temDono(valor) && dizemDaMesmaPessoa(valor, dele[i] ?? '')),
    )
    const semDono = abaixo.some((linha) => !pessoaDe(linha).every(temDono))
    return saoDele && !semDono ? undefined : { motivo: 'varias-pessoas', detalhe: '' }
  }

/** As de uma planilha que podem ser de qualquer cliente. */
export function linhasSemDono({ colunas, linhas }: Visao, linhasDe: LinhasDe): Linha[] {
  const coluna = linhasDe.de === 'pessoa' ? posicaoDaColuna(colunas, linhasDe.coluna) : -1
  return coluna < 0 ? [] : linhas.filter((linha) => !temDono(linha[coluna] ?? ''))
}

/**
 * As que têm o nome de quem foi achado pelo telefone, e telefone nenhum: em muito caderno, ele só está na primeira de cada
 * um. O nome está na coluna que o gestor disse; sem ela, na primeira que tem letras.
 */
export async function linhasSemTelefone(
  { colunas, linhas }: Visao,
  linhasDe: LinhasDe,
  achadas: Linha[],
  ondeCasa: (linha: Linha) => number,
): Promise<Linha[]> {
  const [dele = []] = achadas
  const doTelefone = ondeCasa(dele)
  if (linhasDe.de === 'todos' || !temTelefone(dele[doTelefone] ?? '')) return []
  const dita = linhasDe.de === 'pessoa' ? posicaoDaColuna(colunas, linhasDe.coluna) : -1
  const temNome = (coluna: number) => coluna !== doTelefone && /\p{L}/u.test(textoDa(dele, coluna))
  const doNome = [dita, ...colunas.keys()].find(temNome) ?? -1
  const nomeDa = (linha: Linha) => chaveDoGrupo(linha[doNome] ?? '')
  const nomes = new Set(achadas.map(nomeDa).filter(Boolean))
  return aosPoucos(linhas, (linha) =>
    !/\d/.test(textoDa(linha, doTelefone)) && nomes.has(nomeDa(linha)) ? [linha] : [],
  )
}

const dizemDaMesmaPessoa = (uma: Celula, outra: Celula): boolean =>
  dizemOMesmo(uma, outra) || saoOsMesmosTelefones(uma, outra)

/** Um traço no lugar do nome não é de ninguém. */
const temDono = (celula: Celula): boolean => /[\p{L}\p{N}]/u.test(String(celula))
