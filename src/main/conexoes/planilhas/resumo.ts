import { aosPoucos } from '#main/base/aos-poucos'
import { posicaoDaColuna, type Visao } from './colunas'
import { chaveDoGrupo } from './comparar'
import { dataDa, diaDa } from './datas'
import { EM_BRANCO, type PedidoDeResumo } from './filtro'
import { type Celula, comRisco } from './grade'
import { leitorDeNumeros } from './numeros'

/** `semNumero`: em quantas linhas a coluna somada tem algo que não é um número. */
type Resumo = { colunas: string[]; linhas: string[][]; semNumero: number }
/** A soma conta décimos de milésimo: com centavos quebrados, cem mil parcelas errariam o total. */
type Grupo = { nome: string; linhas: number; somadas: number; soma: number; riscado: boolean }
const PARTES = 10_000

const SEM_NUMERO = '(nenhum número)'

/** As linhas em que ele riscou algo têm uma conta à parte: se ainda valem, só ele sabe. */
export async function resumir(
  { colunas, linhas, riscadas }: Pick<Visao, 'colunas' | 'linhas' | 'riscadas'>,
  { somar, por }: PedidoDeResumo,
): Promise<Resumo> {
  const celulasDa = (nome: string) => {
    const coluna = posicaoDaColuna(colunas, nome)
    return linhas.map((linha) => linha[coluna] ?? '')
  }
  const parcelas = somar ? celulasDa(somar) : []
  const lerNumero = leitorDeNumeros(parcelas)
  const numeros = await aosPoucos(parcelas, (celula) => [lerNumero(celula)])
  const { nomes, saoDatas } = await nomearGrupos(por ? celulasDa(por) : linhas.map(() => ''))

  const grupos = new Map<string, Grupo>()
  for (const [posicao, nome] of nomes.entries()) {
    const riscado = riscadas.has(linhas[posicao] ?? [])
    const chave = `${riscado} ${chaveDoGrupo(nome)}`
    const grupo = grupos.get(chave) ?? { nome, linhas: 0, somadas: 0, soma: 0, riscado }
    grupos.set(chave, grupo)
    grupo.linhas++
    const numero = numeros[posicao]
    if (numero === undefined) continue
    grupo.somadas++
    grupo.soma += Math.round(numero * PARTES)
  }
  const emOrdem = [...grupos.values()].sort(
    (um, outro) =>
      Number(um.riscado) - Number(outro.riscado) ||
      (saoDatas ? um.nome.localeCompare(outro.nome) : outro.soma - um.soma || outro.linhas - um.linhas),
  )
  return {
    colunas: [...(por ? [por] : []), 'linhas', ...(somar ? [`soma de ${somar}`] : [])],
    linhas: emOrdem.map((grupo) =>
      [
        ...(por ? [grupo.nome] : []),
        String(grupo.linhas),
        ...(somar ? [grupo.somadas > 0 ? emPortugues(grupo.soma / PARTES) : SEM_NUMERO] : []),
      ].map(grupo.riscado ? comRisco : String),
    ),
    semNumero: parcelas.filter((celula, posicao) => String(celula).trim() && numeros[posicao] === undefined)
      .length,
  }
}

/** As datas se juntam por mês; as de um mês só, por dia. */
async function nomearGrupos(celulas: Celula[]): Promise<{ nomes: string[]; saoDatas: boolean }> {
  const textos = celulas.map((celula) => String(celula).trim() || EM_BRANCO)
  const datas = await aosPoucos(celulas, (celula) => [dataDa(celula)])
  const comMes = datas.filter((data) => data?.mes)
  // Sem nenhum ano, "1/2" e "3/4" são medidas.
  const saoDatas =
    comMes.some((data) => data?.ano) &&
    comMes.length * 2 >= textos.filter((texto) => texto !== EM_BRANCO).length
  if (!saoDatas) return { nomes: textos, saoDatas }
  const hoje = new Date()
  const dias = datas.map((data) => data && diaDa(data, hoje).slice(0, data.dia ? 10 : 7))
  const variosMeses = new Set(dias.flatMap((dia) => dia?.slice(0, 7) || [])).size > 1
  const nomes = dias.map((dia, posicao) => (variosMeses ? dia?.slice(0, 7) : dia) || (textos[posicao] ?? ''))
  return { nomes, saoDatas }
}

/** Um ponto entre os milhares se confundiria com o dos centavos. */
const emPortugues = (numero: number): string =>
  numero.toLocaleString('pt-BR', { useGrouping: false, maximumFractionDigits: 4 })
