import { aosPoucos } from '#main/base/aos-poucos'
import { posicaoDaColuna, type Visao } from './colunas'
import { leitorDeMomentos } from './datas'
import type { Linha } from './grade'
import { leitorDeNumeros } from './numeros'

/** `somar`: uma coluna de números. `por`: uma conta para cada valor dela. Vazias, só se conta. */
export type PedidoDeResumo = { somar: string; por: string }

/** `semNumero`: em quantas linhas a coluna somada tem algo que não é um número. */
type Resumo = { colunas: string[]; linhas: string[][]; semNumero: number }
/** A soma conta décimos de milésimo: com centavos quebrados, cem mil parcelas errariam o total. */
type Grupo = { nome: string; linhas: number; somadas: number; soma: number }
const PARTES = 10_000

const SEM_VALOR = '(em branco)'
const SEM_DATA = '(sem data)'
const MES = /^\d{4}-\d\d$/
const SEM_NUMERO = '(nenhum número)'

export async function resumir(
  { colunas, linhas }: Visao,
  { somar, por }: PedidoDeResumo,
  doExcel: boolean,
): Promise<Resumo> {
  const celulasDa = (nome: string) => {
    const coluna = posicaoDaColuna(colunas, nome)
    return linhas.map((linha) => linha.at(coluna)?.trim() ?? '')
  }
  const parcelas = somar ? celulasDa(somar) : []
  const lerNumero = leitorDeNumeros(parcelas, doExcel)
  const numeros = await aosPoucos(parcelas, (celula) => [lerNumero(celula)])
  const nomes = por ? await nomearGrupos(celulasDa(por)) : linhas.map(() => '')

  const grupos = new Map<string, Grupo>()
  for (const [posicao, nome] of nomes.entries()) {
    const grupo = grupos.get(nome.toLowerCase()) ?? { nome, linhas: 0, somadas: 0, soma: 0 }
    grupos.set(nome.toLowerCase(), grupo)
    grupo.linhas++
    const numero = numeros[posicao]
    if (numero === undefined) continue
    grupo.somadas++
    grupo.soma += Math.round(numero * PARTES)
  }
  return {
    colunas: [...(por ? [por] : []), 'linhas', ...(somar ? [`soma de ${somar}`] : [])],
    linhas: emOrdem([...grupos.values()]).map((grupo) => [
      ...(por ? [grupo.nome] : []),
      String(grupo.linhas),
      ...(somar ? [grupo.somadas > 0 ? emPortugues(grupo.soma / PARTES) : SEM_NUMERO] : []),
    ]),
    semNumero: parcelas.filter((celula, posicao) => celula && numeros[posicao] === undefined).length,
  }
}

/** As de um grupo, chamado como a resposta o chamou: quem vê "(em branco)" ou "2026-12" pede as linhas por esse nome. */
export async function linhasDoGrupo(linhas: Linha[], coluna: number, nome: string): Promise<Linha[]> {
  if (nome !== SEM_VALOR && nome !== SEM_DATA && !MES.test(nome)) return []
  const celulaDa = (linha: Linha) => linha.at(coluna)?.trim() ?? ''
  const ler = leitorDeMomentos(linhas.map(celulaDa), new Date())
  const eDoGrupo = (celula: string): boolean => {
    if (nome === SEM_VALOR) return !celula
    const dia = ler(celula)?.dia
    return dia ? dia.startsWith(nome) : nome === SEM_DATA
  }
  return aosPoucos(linhas, (linha) => (eDoGrupo(celulaDa(linha)) ? [linha] : []))
}

/** As datas se juntam por mês; as de um mês só, por dia. */
async function nomearGrupos(celulas: string[]): Promise<string[]> {
  const ler = leitorDeMomentos(celulas, new Date())
  const momentos = await aosPoucos(celulas, (celula) => [ler(celula)])
  const dias = momentos.map((momento) => momento?.dia || undefined)
  const lidos = dias.filter((dia) => dia !== undefined)
  // Sem nenhum ano, "1/2" e "3/4" são medidas.
  const saoDatas = momentos.some((momento) => momento?.comAno)
  if (!saoDatas || lidos.length * 2 < celulas.filter(Boolean).length)
    return celulas.map((celula) => celula || SEM_VALOR)
  const variosMeses = new Set(lidos.map((dia) => dia.slice(0, 7))).size > 1
  return dias.map((dia) => dia?.slice(0, variosMeses ? 7 : 10) ?? SEM_DATA)
}

/** Os meses em ordem; o resto, do maior para o menor. */
function emOrdem(grupos: Grupo[]): Grupo[] {
  const saoDatas = grupos.every(({ nome }) => nome === SEM_DATA || /^\d{4}-\d\d(?:-\d\d)?$/.test(nome))
  return grupos.sort((um, outro) =>
    saoDatas ? um.nome.localeCompare(outro.nome) : outro.soma - um.soma || outro.linhas - um.linhas,
  )
}

/** Um ponto entre os milhares se confundiria com o dos centavos. */
const emPortugues = (numero: number): string =>
  numero.toLocaleString('pt-BR', { useGrouping: false, maximumFractionDigits: 4 })
