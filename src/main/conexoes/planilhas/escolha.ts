import { aosPoucos, novoFolego } from '#main/base/aos-poucos'
import { chaveDeComparacao } from './comparacao'
import { comparador, misturaSinais, type Semelhanca } from './comparar'
import type { Linha } from './grade'
import { locaisDa, localDe, mesmoTelefone, ramalDa, telefonesDa } from './telefones'

/** `pedaco`: está no meio de um código maior. */
type Achado = { grau: Semelhanca['grau'] | 'pedaco'; forma: string }
type Achada = Achado & { linha: Linha }
type Medir = (celula: string, linha: Linha) => Achado | undefined

export type Escolha = {
  linhas: Linha[]
  /** O que mais pode ser o que se procura. Sem nenhuma linha, não se sabe qual é. */
  outras: string[]
  /** Só para o gestor: nenhuma linha tem o que ele procura inteiro, ou com as palavras juntas. */
  emPedacos?: boolean
}

/** Do mais certo ao menos. */
const GRAUS = ['igual', 'sem-ano', 'parecida', 'sem-sinais', 'parte', 'pedaco'] as const
/** Com menos algarismos, o mesmo número também é quantidade, preço ou o pedido de outra pessoa. */
const ALGARISMOS_DE_UM_SO = 8
/** Também os de outras escritas, que a comparação lê como os nossos. */
const PODE_TER_NUMERO = /[\d\u0100-\uFFFF]/

/** As linhas em que a coluna tem aquele valor, escrito como for. */
export async function escolherPelaColuna(
  linhas: Linha[],
  coluna: number,
  igualA: string,
  doGestor: boolean,
): Promise<Escolha> {
  const celulaDa = (linha: Linha) => linha.at(coluna) ?? ''
  const comparar = comparador(igualA)
  const achadas = await achar(
    linhas,
    (linha) => [celulaDa(linha)],
    (celula) => comparar(celula),
  )
  const semSinais = achadas.some(({ grau }) => grau === 'sem-sinais')
  const sinaisContam = semSinais && (await misturaSinais(linhas.map(celulaDa)))
  const escolha = escolher(
    sinaisContam ? achadas.filter(({ grau }) => grau !== 'sem-sinais') : achadas,
    doGestor,
  )
  if (!doGestor || escolha.linhas.length + escolha.outras.length > 0) return escolha
  return { linhas: await comAsPalavras(linhas, celulaDa, igualA), outras: [], emPedacos: true }
}

/** Ele diz "moinho" e "pendentes", e não o que está escrito. Um número a mais já é outra coisa. */
function comAsPalavras(linhas: Linha[], celulaDa: (linha: Linha) => string, texto: string): Promise<Linha[]> {
  const chave = chaveDeComparacao(texto)
  const palavras = /\d/.test(chave) ? [] : chave.split(' ').map((palavra) => palavra.replace(/s$/, ''))
  const procuradas = palavras.filter(({ length }) => length > 2)
  return aosPoucos(linhas, (linha) => {
    const celula = procuradas.length > 0 ? chaveDeComparacao(celulaDa(linha)) : ''
    return celula && procuradas.every((palavra) => celula.includes(palavra)) ? [linha] : []
  })
}

/** As linhas com o telefone verificado de alguém. Duas formas são dois cadastros, e só a empresa sabe qual é o dele. */
export async function escolherPeloTelefone(
  linhas: Linha[],
  coluna: number,
  numero: string,
): Promise<Escolha> {
  const medir = (celula: string): Achado | undefined => {
    const telefone = telefonesDa(celula).find((um) => mesmoTelefone(numero, um))
    if (telefone) return { grau: 'igual', forma: `${telefone} ${ramalDa(celula)}` }
    return locaisDa(celula).includes(localDe(numero)) ? { grau: 'parte', forma: celula } : undefined
  }
  return escolher(await achar(linhas, (linha) => [linha.at(coluna) ?? ''], medir), false)
}

/** As linhas em que alguma célula contém aquele texto. */
export async function escolherPeloTexto(
  linhas: Linha[],
  procurar: string,
  doGestor: boolean,
): Promise<Escolha> {
  const escolha = escolher(await achar(linhas, (linha) => linha.values(), buscador(procurar)), doGestor)
  const palavras = procurar.split(/\s+/).filter((palavra) => palavra.length > 2 || /\d/.test(palavra))
  if (!doGestor || escolha.linhas.length + escolha.outras.length > 0 || palavras.length < 2) return escolha
  // "Maria Silva" é como ele chama a Maria Aparecida da Silva.
  let comTodas = linhas
  for (const palavra of palavras) comTodas = (await escolherPeloTexto(comTodas, palavra, true)).linhas
  return { linhas: comTodas, outras: [], emPedacos: true }
}

function buscador(procurar: string): Medir {
  const procurada = chaveDeComparacao(procurar)
  const algarismos = procurada.replace(/\D+/g, '').length
  if (algarismos === 0)
    return (celula) =>
      celula && chaveDeComparacao(celula).includes(procurada) ? { grau: 'igual', forma: '' } : undefined

  const comparar = comparador(procurar)
  const inteira = comoInteira(procurada)
  const deUmSo = algarismos >= ALGARISMOS_DE_UM_SO || /[a-z]{2}/.test(procurada)
  return (celula, linha) => {
    if (!PODE_TER_NUMERO.test(celula)) return undefined
    const chave = chaveDeComparacao(celula)
    const achado = comparar(celula, chave)
    const contida = !achado && chave.includes(procurada)
    if (achado?.grau !== 'igual' && !contida) return achado
    if (contida && !inteira.test(chave)) return { grau: 'pedaco', forma: '' }
    return { grau: 'igual', forma: deUmSo ? '' : `${colunaDa(celula, linha)} ${contida ? chave : ''}` }
  }
}

/** "123" não está em "1234", nem em "12-123", nem em "123,50"; "coca 2" está em "coca 2l". */
function comoInteira(procurada: string): RegExp {
  const letra = /[a-z]{2}/.test(procurada) ? '' : 'a-z'
  const texto = procurada.replace(/[^a-z\d]/g, String.raw`\$&`)
  return new RegExp(String.raw`(?<![\d${letra}]|\d[.,/-])${texto}(?![\d${letra}]|[.,/-]\d)`)
}

function colunaDa(celula: string, linha: Linha): number {
  let coluna = 0
  while (coluna < linha.length && linha.at(coluna) !== celula) coluna++
  return coluna
}

/** De cada linha, a célula que mais se parece. */
async function achar(
  linhas: Linha[],
  celulasDa: (linha: Linha) => Iterable<string>,
  medir: Medir,
): Promise<Achada[]> {
  const achadas: Achada[] = []
  const folego = novoFolego()
  for (const linha of linhas) {
    let melhor: Achado | undefined
    for (const celula of celulasDa(linha)) {
      const achado = medir(celula, linha)
      if (achado && (!melhor || GRAUS.indexOf(achado.grau) < GRAUS.indexOf(melhor.grau))) melhor = achado
      if (melhor?.grau === 'igual') break
      if (folego.acabou()) await folego.tomar()
    }
    if (melhor) achadas.push({ ...melhor, linha })
    if (folego.acabou()) await folego.tomar()
  }
  return achadas
}

/** A um estranho só se entrega o que é uma coisa só; o gestor vê tudo o que com certeza é o que ele pediu. */
function escolher(achadas: Achada[], doGestor: boolean): Escolha {
  const de = (...graus: Achado['grau'][]) => achadas.filter(({ grau }) => graus.includes(grau))
  const linhasDe = (escolhidas: Achada[]) => escolhidas.map(({ linha }) => linha)
  const formasDe = (escolhidas: Achada[]) => [...new Set(escolhidas.map(({ forma }) => forma))]

  const certas = doGestor ? de('igual', 'sem-ano') : de('igual')
  const incertas = de('sem-ano', 'parecida', 'sem-sinais')
  const partes = de('parte')
  if (!doGestor) {
    const candidatas = certas.length > 0 ? certas : [...incertas, ...partes]
    const formas = formasDe(candidatas)
    const eUmSo = formas.length <= 1 && !candidatas.some(({ grau }) => grau === 'parte')
    return eUmSo ? { linhas: linhasDe(candidatas), outras: [] } : { linhas: [], outras: formas }
  }
  if (certas.length > 0) return { linhas: linhasDe(certas), outras: formasDe(de('parecida', 'sem-sinais')) }
  if (incertas.length > 0) {
    const formas = formasDe([...incertas, ...partes])
    return formas.length > 1 ? { linhas: [], outras: formas } : { linhas: linhasDe(incertas), outras: [] }
  }
  return { linhas: linhasDe(partes.length > 0 ? partes : de('pedaco')), outras: [], emPedacos: true }
}
