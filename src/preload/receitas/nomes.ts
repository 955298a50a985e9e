import type { Nome } from '#shared/receitas'
import { oQueE } from './coisas'
import { colunaDe } from './colunas'
import { semDatas } from './datas'
import { CABECALHO, clicavelEm, DE_TEXTO, emVolta, paiDe, perto, TITULOS } from './elementos'
import { caminhoEm, dentroDe, ehLinha, estaEmOutraLinha, type Linha, linhaEm, lugaresDe } from './linhas'
import { lembrar } from './memoria'
import { type Coisa, naMesmaLinha, type Pedaco, pagina, pedacosDe, type Uso } from './pagina'
import { ehOMesmo, especieDe, semOQueMuda } from './palavras'
import { camadaDe } from './titulos'

type Escrito = { pedaco: Pedaco; nome: Nome }

/** Em uma página comprida, o nome não está longe. */
const TETO_DE_VIZINHOS = 40

/** Não é o que está ao lado que diz qual é. */
const COM_ROTULO = `a[href]:not([href$="#"]), option, label, input, select, textarea,
  [role="tab"], [role="radio"], [role="option"], [role="checkbox"], [role="switch"]`

type Nomeada = { linha?: Linha; grupo?: Nome[]; rotulos: Nome[]; nomes: Nome[][] }

/** Cada texto que só a linha dela tem, para ele escolher, e os rótulos que dizem o que ela é na linha. */
export function nomear(ela: Coisa, iguais: Coisa[], uso: Uso, rotulos: Nome[] = []): Nomeada {
  // "Pix" diz o que é; "Pagar", não diz a quem.
  const bastaPorSi = ela.elemento.matches(COM_ROTULO) && !semPalavras(ela, uso)
  if (iguais.length === 1 && bastaPorSi) return { rotulos, nomes: [] }
  const linha = linhaEm(ela, iguais, uso)
  const soHaUma = linha ? uso === 'ler' && linha.irmas.length === 1 : iguais.length === 1
  const escritos = [...escritosEmVolta(ela, iguais, uso, linha?.elemento)]
  const dentro = linha ? dentroDe(linha.elemento, iguais) : [ela]
  const soDela = (nomes: Nome[]) => comOsNomes(iguais, nomes).every((outra) => dentro.includes(outra))
  const grupo = linha ? grupoDe(linha.elemento, ela, iguais) : []
  // "Oferta" só está em algumas linhas, e amanhã em outras; o nome, todas têm.
  const ehSelo = ({ elemento }: Pedaco) =>
    linha?.irmas.some((irma) => !lugaresDe(irma).has(caminhoEm(linha.elemento, elemento)))
  const ordem = ({ pedaco }: Escrito) => quantoDiz(pedaco.texto) - (ehSelo(pedaco) ? 3 : 0)
  const emOrdem = escritos
    .toSorted((um, outro) => ordem(outro) - ordem(um) || (soHaUma ? 0 : um.pedaco.lugar - outro.pedaco.lugar))
    .map(({ nome }) => nome)
  // Sem outras, uma data ou um valor não dizem qual é ela.
  const dizem = emOrdem.filter(({ texto }) => quantoDiz(texto) > Number(soHaUma))
  const servem = dizem.length > 0 || soHaUma ? dizem : emOrdem
  const medidas = servem.filter(({ texto }) => MEDIDA.test(texto))
  const completar = (nome: Nome) =>
    medidas.includes(nome) ? [...servem.slice(0, 1), nome] : [nome, ...(uso === 'clicar' ? medidas : [])]
  const nomes = servem.map((nome) => [...new Set([...completar(nome), ...grupo])]).filter(soDela)
  if (nomes.length === 0 && servem.length > 1 && soDela(servem)) nomes.push(servem)
  // O rótulo de um valor não se escolhe.
  if (!linha && (nomes.length === 1 || soHaUma))
    return { rotulos: [...rotulos, ...(nomes[0] ?? [])], nomes: [] }
  let restam = nomes.length > 0 ? dentro : iguais
  for (const { nome } of escritos) {
    const delas = comOsNomes(iguais, [nome])
    if (soDela([nome])) continue
    // A linha é a de fora, como a de um posto que tem uma para cada combustível.
    if (linha && nomes.length === 0 && linhaEm(ela, delas, uso)?.elemento !== linha.elemento)
      return nomear(ela, delas, uso, [...rotulos, nome])
    const comEle = restam.filter((outra) => delas.includes(outra))
    // O que está em todas as linhas diz o que ela é na dela: ao lado de um valor sozinho, amanhã pode haver outro.
    const ehRotulo = !linha?.irmas.some((irma) => dentroDe(irma, delas).length === 0)
    const eDele = uso === 'ler' && rotulos.length === 0 && quantoDiz(nome.texto) > 1 && !colunaDe(ela)
    if ((comEle.length === restam.length && !eDele) || !ehRotulo) continue
    rotulos.push(nome)
    restam = comEle
  }
  return { linha, grupo, rotulos, nomes }
}

const semPalavras = (ela: Coisa, uso: Uso): boolean => oQueE(ela, uso).startsWith('(')

/** As coisas a que todos estes textos dão nome, cada um no lugar em que estava. */
export const comOsNomes = (coisas: Coisa[], nomes: Nome[]): Coisa[] =>
  nomes.reduce((restam, nome) => {
    const delas = new Set(escritos(nome.texto).flatMap((pedaco) => aQuemDaNome(pedaco, nome, coisas)))
    return restam.filter((coisa) => delas.has(coisa))
  }, coisas)

function escritos(texto: string): Pedaco[] {
  const { pedacos } = pagina()
  const exatos = pedacos.filter((pedaco) => pedaco.texto === texto)
  return exatos.length > 0 ? exatos : pedacos.filter((pedaco) => ehOMesmo(texto, pedaco.texto))
}

function aQuemDaNome(pedaco: Pedaco, nome: Nome, coisas: Coisa[]): Coisa[] {
  const { caminho, lado } = nome
  const caixa = emVolta(pedaco.elemento)[caminho ? caminho.split('/').length : 0]
  if (!caixa || caminhoEm(caixa, pedaco.elemento) !== caminho) return []
  const nela = dentroDe(caixa, coisas)
  const celula = perto(pedaco.elemento, 'td') ?? pedaco.elemento
  if (lado === 'na linha') return nela.filter(({ elemento }) => naMesmaLinha(celula, elemento))
  if (!lado) return estaNoLugar(nome, lugarEm(caixa, pedaco)) ? nela : []
  // Até o próximo parecido com ele, ou um título.
  const outros = parecidosEm(caixa, pedaco)
  return nela.filter(({ faixa: [onde] }) => {
    const [de, ate] = lado === 'depois' ? [pedaco.lugar, onde] : [onde, pedaco.lugar]
    return de < ate && !outros.some(({ lugar }) => lugar > de && lugar < ate)
  })
}

function lugarEm(caixa: Element, pedaco: Pedaco): Pick<Nome, 'coluna' | 'vez'> {
  const coluna = colunaDe(pedaco)
  const parecidos = parecidosEm(caixa, pedaco)
  return coluna ? { coluna } : { vez: { numero: parecidos.indexOf(pedaco) + 1, de: parecidos.length } }
}

/** Com mais textos na linha, ele pode ter andado só o que entrou nela. */
function estaNoLugar(antes: Nome, { coluna, vez }: ReturnType<typeof lugarEm>): boolean {
  if (!vez || !antes.vez) return coluna !== undefined && ehOMesmo(antes.coluna ?? '', coluna)
  const [andou, entraram] = [vez.numero - antes.vez.numero, vez.de - antes.vez.de]
  return andou >= Math.min(entraram, 0) && andou <= Math.max(entraram, 0)
}

function parecidosEm(caixa: Element, pedaco: Pedaco): Pedaco[] {
  const nela = pedacosDe(caixa)
  const forma = ({ elemento, texto }: Pedaco) =>
    String([caminhoEm(caixa, elemento), especieDe(texto), ocupaUmaLinha(elemento, caixa)])
  const formas = lembrar('formas', caixa, () =>
    nela.map((um) => (perto(um.elemento, TITULOS) ? 'título' : forma(um))),
  )
  return nela.filter((_, i) => formas[i] === formas[nela.indexOf(pedaco)])
}

/** Como o nome de um grupo. */
const ocupaUmaLinha = (elemento: Element, caixa: Element): boolean =>
  pedacosDe(emVolta(elemento, caixa).at(-2) ?? elemento).length === 1

/** Os textos que lhe dão nome, na linha ou, fora de uma, em volta dela, dos mais perto aos mais longe. */
function* escritosEmVolta(ela: Coisa, coisas: Coisa[], uso: Uso, linha?: Element): Generator<Escrito> {
  // O que está escrito no próprio botão só diz qual é ele se os outros dizem outra coisa.
  const diferem = semPalavras(ela, uso) || coisas.some((outra) => outra.texto !== ela.texto)
  const vistos = new Set(uso === 'clicar' && diferem ? [] : pagina().pedacos.slice(...ela.faixa))
  const longe = ({ lugar }: Pedaco) => Math.abs(lugar - ela.faixa[0])
  let aoLadoDeUmCampo = false
  for (const caixa of emVolta(ela.elemento, linha ?? camadaDe(ela.elemento))) {
    const dela = pedacosDe(caixa)
    // O que se escreve ao lado vai a quem o título diz: a última mensagem é outra a cada vez.
    if (aoLadoDeUmCampo && dela.some(({ elemento }) => perto(elemento, TITULOS))) return
    const nela = dela.toSorted((um, outro) => longe(um) - longe(outro)).slice(0, TETO_DE_VIZINHOS)
    for (const pedaco of uso === 'ler' ? nela : nela.toSorted((um, outro) => um.lugar - outro.lugar)) {
      const serve = !vistos.has(pedaco) && daNome(pedaco, ela, uso) && !ehDeOutra(pedaco, ela, linha)
      vistos.add(pedaco)
      const nome = serve && comoDaNome(pedaco, caixa, ela, coisas, uso)
      if (nome) yield { pedaco, nome }
    }
    aoLadoDeUmCampo ||= uso === 'clicar' && !linha && nela.some(({ elemento }) => elemento.matches(DE_TEXTO))
  }
}

/** Na linha, só a data de outro campo, como o vencimento, não lhe dá nome. */
const ehDeOutra = ({ elemento, texto }: Pedaco, ela: Coisa, linha?: Element): boolean =>
  estaEmOutraLinha(elemento, ela.elemento)
    ? !linha || especieDe(texto) === 'data'
    : !linha && perto(elemento, `${TITULOS}, ${CABECALHO}`) !== undefined

/** O preço ao lado de um botão diz qual é ele; o que está ao lado de um valor muda com ele. */
export function daNome({ texto, elemento }: Pedaco, ela: Coisa, uso: Uso): boolean {
  const botao = clicavelEm(elemento)
  const ehDeOutro = botao?.matches('a') === false && !emVolta(ela.elemento).includes(botao)
  return !ehDeOutro && texto !== '' && (uso !== 'ler' || quantoDiz(texto) > 0)
}

function comoDaNome(pedaco: Pedaco, caixa: Element, ela: Coisa, coisas: Coisa[], uso: Uso) {
  const nome = { texto: pedaco.texto, caminho: caminhoEm(caixa, pedaco.elemento) }
  // Em uma caixa que começa pelo valor, o nome vem depois dele.
  const comecaPeloValor = ['dinheiro', 'número'].includes(especieDe(pedacosDe(caixa)[0]?.texto ?? ''))
  const aoLado: Nome = { ...nome, lado: uso === 'ler' && comecaPeloValor ? 'antes' : 'depois' }
  const naCaixa = { ...nome, ...lugarEm(caixa, pedaco) }
  const repete = ehLinha(caixa, pedaco.elemento)
  const soEla = dentroDe(caixa, coisas).length === 1 && (repete || uso === 'clicar')
  const jeitos: Nome[] = [soEla ? naCaixa : aoLado, repete ? naCaixa : { ...nome, lado: 'na linha' }]
  return jeitos.find((jeito) => aQuemDaNome(pedaco, jeito, coisas).includes(ela))
}

/** "5 kg" e "Grande" dizem pouco sem o nome do produto, que pode estar sozinho acima ou em uma célula de várias linhas. */
const MEDIDA = /^\d[\d,]*\s?(?:\p{Ll}{1,2}|L)$/u
function grupoDe(linha: Element, ela: Coisa, coisas: Coisa[]): Nome[] {
  const caixa = paiDe(linha) ?? linha
  const acima = pedacosDe(caixa).filter(({ lugar }) => lugar < pagina().faixaDe(linha)[0])
  const sozinho = acima.findLast(
    ({ elemento, texto }) => especieDe(texto) === 'texto' && ocupaUmaLinha(elemento, caixa),
  )
  const mesclados = acima.filter(({ elemento }) => perto(elemento, '[rowspan]:not([rowspan="1"])'))
  return [...(sozinho ? [sozinho] : []), ...mesclados].flatMap((pedaco) => {
    const lado = pedaco === sozinho ? 'depois' : 'na linha'
    const nome: Nome = { texto: pedaco.texto, caminho: caminhoEm(caixa, pedaco.elemento), lado }
    const delas = comOsNomes(coisas, [nome])
    return delas.includes(ela) && delas.length < coisas.length ? nome : []
  })
}

/** Menos que um nome dizem uma hora e uma medida; menos ainda, um valor. */
export function quantoDiz(nome: string): number {
  if (especieDe(nome) === 'data' || MEDIDA.test(nome) || semDatas(nome) !== nome) return 1
  return especieDe(nome) === 'texto' && /\p{L}/u.test(semOQueMuda(nome)) ? 2 : 0
}
