import { aosPoucos, comFolego } from '#main/base/aos-poucos'
import { umaLinha } from '#main/base/texto'
import { posicaoDaColuna, type Visao } from './colunas'
import { chaveDeComparacao } from './comparacao'
import { chaveDoGrupo } from './comparar'
import { dataDa, diaDa } from './datas'
import type { Duvidas } from './duvidas'
import { type Achadas, EM_BRANCO, type Filtro } from './filtro'
import { horasEMinutos } from './formatos'
import { type Celula, comRisco, type Linha, textoDa } from './grade'
import { ehTempo, leitorDeNumeros, numeroDa, quantidadeDa } from './numeros'

/** Ou, sem conta nenhuma, só as linhas da planilha. */
export type Conta = {
  colunas: string[]
  /** Uma para cada grupo; com uma `pergunta` no lugar da conta, as que estão em dúvida. */
  linhas: Linha[]
  pergunta?: string
  /** A de todos os grupos. */
  juntas?: string[][]
  /** As linhas da planilha que a explicam, como estão agora. */
  citadas?: string[]
  contadas?: Linha[]
  /** Em quantas linhas o que se soma não é um número. */
  semNumero?: number
}
type Agrupada = { coluna: string; celulas: Celula[] }
/** A soma conta partes inteiras, de um centavo ou de um segundo: quebradas, cem mil parcelas errariam o total. */
type Grupo = { nomes: string[]; linhas: number; somadas: number; soma: number; riscado: boolean }
const PARTES = 360_000
const TETO_DE_CITADAS = 40
const POUCAS = 8
const TETO_DA_CITACAO = 200
/** Em uma lista estreita, o que se anota embaixo dela tem a cara das outras linhas. */
const ULTIMAS = 5
const QUAIS_FORA = /^(?:todas|nenhuma|\d+(?:(?:[\s,;]|\be\b)+\d+)*)$/

/** O número que não está na resposta ninguém repete: enquanto não se sabe quais linhas são da lista, não há conta. */
export async function contar(visao: Visao, achadas: Achadas, duvidas: Duvidas, filtro: Filtro) {
  const { linhas, ondeCasa } = achadas
  const { procurar, resumo: { somar = '', por = '', fora = '' } = {} } = filtro
  const somada = posicaoDaColuna(visao.colunas, somar)
  const citar = (linha: Linha, papel = '') => {
    const repete = duvidas.get(linha) === 'soma' ? ', que é a soma das de cima' : ''
    // De muitos números, só um é somado.
    const celulas = linha.filter((celula, i) => !somar || i === somada || numeroDa(celula) === undefined)
    const texto = celulas.filter((celula) => String(celula).trim()).join(' · ')
    return umaLinha(`linha ${visao.linhas.indexOf(linha) + 1}${papel}${repete}: ${texto}`, TETO_DA_CITACAO)
  }
  // Se são só elas, foi delas que se perguntou.
  const papeis: Duvidas = linhas.every((linha) => duvidas.has(linha)) ? new Map() : duvidas
  const deCerto = linhas.filter((linha) => papeis.get(linha) === 'fora')
  const emDuvida = linhas.filter((linha) => papeis.has(linha) && papeis.get(linha) !== 'fora')
  const ditas = chaveDeComparacao(fora)
  if (emDuvida.length > 0 && !QUAIS_FORA.test(ditas)) {
    const citadas = await aosPoucos(emDuvida, (linha) => [[citar(linha)]])
    return { colunas: ['em dúvida'], linhas: citadas, pergunta: perguntar(emDuvida.length, linhas.length) }
  }
  const numeradas = (ditas.match(/\d+/g) ?? []).map((numero) => visao.linhas[Number(numero) - 1])
  const deFora = new Set([...deCerto, ...(ditas === 'todas' ? emDuvida : numeradas)])
  const contadas = linhas.filter((linha) => !deFora.has(linha))
  const aVista = new Set([...deFora, ...emDuvida, ...(somar ? contadas.slice(-ULTIMAS) : [])])
  const citadas = linhas
    .filter((linha) => aVista.has(linha))
    .slice(-TETO_DE_CITADAS)
    .map((linha) => citar(linha, deFora.has(linha) ? ', FORA da conta' : ', na conta'))
  const posicao = posicaoDaColuna(visao.colunas, por)
  const agrupar = (onde: (linha: Linha) => number) => ({
    coluna: visao.colunas[onde(contadas[0] ?? [])] ?? '',
    celulas: contadas.map((linha) => linha[onde(linha)] ?? ''),
  })
  // "Ana" também acha a Mariana.
  const grupos = [...(procurar.trim() ? [agrupar(ondeCasa)] : []), ...(por ? [agrupar(() => posicao)] : [])]
  const [de, ate] = somar ? achadas.tabela : [0, 0]
  for (let coluna = de; coluna < ate; coluna++)
    citadas.push(...(await dividir(visao, contadas, coluna, somada)))
  return { ...(await resumir({ ...visao, linhas: contadas }, somar, grupos)), citadas, contadas }
}

/**
 * "SITUAÇÃO: FECHADA (26), CANCELADA (1)", se são poucas coisas: quais mudam a resposta, só quem perguntou sabe. Em uma
 * soma, só as palavras: as que se anotam depois do valor e, antes dele, as que fogem de quase todas.
 */
export async function dividir({ colunas }: Visao, linhas: Linha[], coluna: number, somada?: number) {
  const vezes = new Map<string, number>()
  for await (const linha of comFolego(linhas)) {
    const dito = textoDa(linha, coluna).trim() || EM_BRANCO
    vezes.set(dito, (vezes.get(dito) ?? 0) + 1)
    if (vezes.size > POUCAS) return []
  }
  const temNumero = [...vezes.keys()].some((dito) => (quantidadeDa(dito) ?? dataDa(dito)) !== undefined)
  const quaseTodas = Math.max(...vezes.values()) >= linhas.length * 0.8
  const importa = somada === undefined || (!temNumero && (coluna > somada || quaseTodas))
  if (vezes.size < 2 || vezes.size * 2 > linhas.length || !importa) return []
  const partes = [...vezes].map(([dito, quantas]) => `${dito} (${quantas})`)
  return [umaLinha(`${colunas[coluna]}: ${partes.join(', ')}`, TETO_DA_CITACAO)]
}

const perguntar = (emDuvida: number, achadas: number): string =>
  `A CONTA AINDA NÃO FOI FEITA, e não há nenhum número para dizer a ninguém. Em ${achadas} linha(s), há ${emDuvida} em dúvida: cada uma pode ser da lista, ou só um total, uma média ou outra anotação. Estão abaixo, com os números delas. Faça o mesmo pedido outra vez, com fora: os números das que NÃO são da lista (como "12, 15"), "todas" estas, ou "nenhuma" delas. O que é um total sem dúvida já fica fora sozinho.`

/** As linhas em que ele riscou algo têm uma conta à parte: se ainda valem, só ele sabe. */
async function resumir(visao: Visao, somar: string, grupos: Agrupada[]): Promise<Conta> {
  const { colunas, linhas, riscadas } = visao
  const somada = posicaoDaColuna(colunas, somar)
  const parcelas = somar ? linhas.map((linha) => linha[somada] ?? '') : []
  const lerNumero = leitorDeNumeros(parcelas)
  const numeros = await aosPoucos(parcelas, (celula) => [lerNumero(celula)])
  const nomeados = await Promise.all(grupos.map(({ celulas }) => nomearGrupos(celulas)))
  const emHoras = parcelas.some(ehTempo)
  const escrever = (soma: number) => (emHoras ? horasEMinutos(soma / 24) : emPortugues(soma))
  const contas = new Map<string, Grupo>()
  for await (const [posicao, linha] of comFolego(linhas.entries())) {
    const nomes = nomeados.map((grupo) => grupo.nomes[posicao] ?? '')
    const riscado = riscadas.has(linha)
    const chave = [riscado, ...nomes.map(chaveDoGrupo)].join('\n')
    const conta = contas.get(chave) ?? { nomes, linhas: 0, somadas: 0, soma: 0, riscado }
    contas.set(chave, conta)
    conta.linhas++
    conta.somadas += numeros[posicao] === undefined ? 0 : 1
    conta.soma += Math.round((numeros[posicao] ?? 0) * PARTES)
  }
  const emOrdem = [...contas.values()].sort(
    (uma, outra) =>
      Number(uma.riscado) - Number(outra.riscado) ||
      (nomeados.at(-1)?.saoDatas
        ? uma.nomes.join().localeCompare(outra.nomes.join())
        : outra.soma - uma.soma || outra.linhas - uma.linhas),
  )
  const juntas = grupos.length > 0 && emOrdem.length > 1 ? (await resumir(visao, somar, [])).linhas : []
  const soma =
    somar && `soma de ${somar}${emHoras ? ' (horas:minutos; de horários, a soma não diz nada)' : ''}`
  return {
    colunas: [...grupos.map(({ coluna }) => coluna), 'linhas', ...(soma ? [soma] : [])],
    linhas: emOrdem.map((conta) =>
      [
        ...conta.nomes,
        String(conta.linhas),
        ...(somar ? [conta.somadas > 0 ? escrever(conta.soma / PARTES) : '(nenhum número)'] : []),
      ].map(conta.riscado ? comRisco : String),
    ),
    juntas: juntas.map((celulas) => [
      ...grupos.map((_, i) => (i ? '' : 'todas estas juntas')),
      ...celulas.map(String),
    ]),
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

/** Como dinheiro: "96,9" passaria por outra coisa, e um ponto entre os milhares, pelo dos centavos. */
const emPortugues = (numero: number): string =>
  numero.toLocaleString('pt-BR', { useGrouping: false, maximumFractionDigits: 4 }).replace(/,\d$/, '$&0')
