import { colunaDe, mescladasSobre, naMesmaAltura } from './colunas'
import { assinaturaDe, vemAntes } from './elementos'
import { lembrar } from './memoria'
import { chaveDoNome, ehCodigo, ehPassageiro, semValores, temLetras, UNIDADES } from './nomes'
import { trechosDe } from './trechos'

/** Aquilo cuja linha se procura: um valor ou um botão. */
export type Ancora = {
  dono: Element
  /** O que é dele, e não dá nome à linha. */
  proprio: readonly Node[]
  /** O que está escrito junto dele: em "Açaí: R$ 18,90", é o nome da linha. */
  rotulo: string
  temOutro: (linha: Element) => boolean
  /** O nome que uma data dá à linha, se o trecho começa por uma. */
  nomeDaData: (trecho: { texto: string; dono: Element }) => string
}
export type Linha = {
  /** Mais de uma quando nada embrulha a linha: um `dt` e o `dd` dele, ou as células soltas de uma grade. */
  partes: Element[]
  nomes: string[]
  /** Os títulos das colunas em que eles estão; vazios quando não há cabeçalho. */
  colunas: string[]
}
type Nomes = Pick<Linha, 'nomes' | 'colunas'>
/** Um trecho que se vê separado dos outros: uma célula, um título, um selo. */
export type Pedaco = { texto: string; nome: string; dono: Element }

const MEDIDA = new RegExp(String.raw`\d\s*(${UNIDADES})\b`, 'i')

export const LINHAS = 'tr, li, article, [role="row"], [role="listitem"]'
const CELULAS = 'td, th, [role="cell"], [role="gridcell"]'
export const TITULOS = 'h1, h2, h3, h4, h5, h6, caption, legend'
const NOMES = `${TITULOS}, th, dt, [role="rowheader"]`
/** Bastam para saber o que toda linha tem. */
const TETO_DE_IRMAS = 10
const TETO_DE_COMPLEMENTOS = 5

/**
 * De dentro para fora: a linha dele, e as seções que têm outras como elas. Nenhuma, se ele não está em uma linha.
 * Com os nomes de uma linha que se procura, só interessa a que os tem.
 */
export function linhasEmVolta(ancora: Ancora, procurados?: Nomes): Linha[] {
  const { dono, proprio, rotulo } = ancora
  const linhas: Linha[] = []
  let deOutras: Element[] = []
  for (let nivel: Element | null = dono; nivel && nivel !== document.body; nivel = nivel.parentElement) {
    if (nivel.matches(CELULAS)) continue
    const fora = linhas.length > 0 ? deOutras : proprio
    const partes = linhas.length > 0 ? [nivel] : partesDaLinha(nivel, fora)
    const irmas = irmasDe(nivel, ancora)
    if (partes.length === 1 && irmas.length === 0 && !nivel.matches(LINHAS)) continue

    const pedacos = pedacosDe(partes, fora)
    if (linhas.length > 0) {
      const titulo = pedacos.find((pedaco) => pedaco.dono.closest(TITULOS))?.nome ?? tituloAntesDe(nivel)
      if (titulo && irmas.length > 0) linhas.push({ partes, nomes: [titulo], colunas: [] })
    } else {
      if (pedacos.length === 0 && !rotulo) continue
      const titulos = new Map(pedacos.map((pedaco) => [pedaco, colunaDe(pedaco.dono, partes)]))
      const coluna = colunaDe(dono, partes)
      const nomes =
        (procurados && reconhecer(titulos, procurados)) ??
        nomesDaLinha(pedacos, irmas, ancora, nivel.matches('tr') || coluna !== '', procurados?.nomes[0])
      const soOsDele = nomes.length === 0 && !coluna
      if (soOsDele && !rotulo) return []
      linhas.push({
        partes,
        nomes: soOsDele ? [rotulo] : nomes.map(({ nome }) => nome),
        colunas: soOsDele ? [''] : nomes.map((pedaco) => titulos.get(pedaco) ?? ''),
      })
    }
    // O que está em outra linha não dá nome à seção.
    const todas = nivel.matches('tr') ? nivel.closest('table') : nivel.parentElement
    deOutras = [...(todas?.children ?? [])].filter((vizinha) => !vizinha.matches(TITULOS))
  }
  return linhas
}

export const pedacosDe = (partes: readonly Element[], fora: readonly Node[]): Pedaco[] =>
  trechosDe(partes, fora).map(({ dono, texto }) => ({ dono, texto, nome: semValores(texto) }))

/** Com um cabeçalho, cada nome está na sua coluna, onde quer que ela esteja hoje. Sem um, não há o que responder. */
function reconhecer(titulos: Map<Pedaco, string>, { nomes, colunas }: Nomes): Pedaco[] | undefined {
  if (nomes.length === 0) return undefined
  const achados = nomes.map((nome, i) =>
    [...titulos].find(
      ([pedaco, titulo]) =>
        chaveDoNome(pedaco.nome) === chaveDoNome(nome) &&
        (!colunas[i] || chaveDoNome(titulo) === chaveDoNome(colunas[i])),
    ),
  )
  if (!achados.every((achado) => achado !== undefined)) return undefined
  return colunas.every(Boolean) ? achados.map(([pedaco]) => pedaco) : undefined
}

function nomesDaLinha(
  pedacos: Pedaco[],
  irmas: Element[],
  { dono, nomeDaData }: Ancora,
  emTabela: boolean,
  procurado = '',
): Pedaco[] {
  const dasIrmas = irmas.map((irma) => pedacosDe([irma], []))
  const comLetras = pedacos.filter((pedaco) => temLetras(pedaco.nome) && !pedaco.dono.closest('button'))
  const firmes = [
    comLetras.filter(({ nome, texto }) => !ehPassageiro(texto) && !ehCodigo(nome)),
    comLetras.filter(({ texto }) => !ehPassageiro(texto)),
  ].find(({ length }) => length > 0)
  // De um pedido, o número fica e a situação muda. Depois do nome, um número é só uma conta.
  const [primeiro] = pedacos
  const temCodigo = primeiro && ehCodigo(primeiro.texto) && !nomeDaData(primeiro)
  if (!firmes && emTabela && comLetras.length > 0 && temCodigo) return [{ ...primeiro, nome: primeiro.texto }]
  const candidatos = firmes ?? comLetras
  // Um selo de "Oferta" só está em algumas linhas, e um botão de "Comprar" é igual em todas.
  const distingue = (pedaco: Pedaco) => {
    const iguais = dasIrmas.map((outros) =>
      outros.find((outro) => temLetras(outro.nome) && assinaturaDe(outro.dono) === assinaturaDe(pedaco.dono)),
    )
    const varia =
      iguais.some((igual) => igual?.nome !== pedaco.nome) ||
      chaveDoNome(pedaco.nome) === chaveDoNome(procurado)
    return varia && iguais.every((igual) => igual)
  }
  const principal =
    candidatos.find((pedaco) => pedaco.dono.closest(NOMES)) ?? candidatos.find(distingue) ?? candidatos[0]
  if (!principal) return semNome(pedacos, nomeDaData)
  const completam = candidatos.filter(
    ({ nome, dono: outro }) =>
      outro !== principal.dono && vemAntes(outro, dono) && (emTabela || MEDIDA.test(nome)),
  )
  return [principal, ...completam.slice(0, TETO_DE_COMPLEMENTOS)]
}

/** A linha de um extrato ou de uma cotação só tem a data; a de um pedido, só o número dele. */
function semNome(pedacos: Pedaco[], nomeDaData: Ancora['nomeDaData']): Pedaco[] {
  const daData = pedacos.find(nomeDaData)
  if (daData) return [{ ...daData, nome: nomeDaData(daData) }]
  const codigo = pedacos.find(({ texto }) => ehCodigo(texto))
  return codigo ? [{ ...codigo, nome: codigo.texto }] : []
}

export function partesDaLinha(nivel: Element, fora: readonly Node[]): Element[] {
  if (nivel.matches('tr')) return [nivel, ...mescladasSobre(nivel), ...tituloDoGrupo(nivel)]
  const pai = nivel.parentElement
  if (!pai || trechosDe([nivel], fora).length > 0) return [nivel]
  const vizinhos = [...pai.children]
  if (nivel.matches('dd')) {
    const aqui = vizinhos.indexOf(nivel)
    const termo = vizinhos.findLastIndex((vizinho, i) => i < aqui && vizinho.matches('dt'))
    const proximo = vizinhos.findIndex((vizinho, i) => i > aqui && vizinho.matches('dt'))
    return vizinhos.slice(Math.max(termo, 0), proximo < 0 ? undefined : proximo)
  }
  const { display, flexWrap } = getComputedStyle(pai)
  const emGrade = display.endsWith('grid') || (display.endsWith('flex') && flexWrap !== 'nowrap')
  return emGrade ? naMesmaAltura(nivel) : [nivel]
}

/** Em muita tabela, o nome do produto ocupa uma linha, e os preços dele vêm nas de baixo. */
function tituloDoGrupo(linha: Element): Element[] {
  const grupo = linha.parentElement
  const titulos = grupo
    ? lembrar('títulos dos grupos', grupo, () => [
        ...grupo.querySelectorAll(':scope > tr > [colspan]:only-child'),
      ])
    : []
  // Um só é o da tabela inteira, e costuma trazer o dia ou o mês.
  if (titulos.length < 2 || titulos.some((titulo) => linha.contains(titulo))) return []
  const acima = titulos.findLast((titulo) => vemAntes(titulo, linha))
  return acima ? [acima] : []
}

/** As que se parecem com ela e têm um igual a ele. */
export function irmasDe(nivel: Element, { temOutro }: Ancora): Element[] {
  const irmas: Element[] = []
  for (const outra of nivel.parentElement?.children ?? []) {
    if (irmas.length === TETO_DE_IRMAS) break
    if (outra !== nivel && parecidos(nivel, outra) && temOutro(outra)) irmas.push(outra)
  }
  return irmas
}

export function parecidos(um: Element, outro: Element): boolean {
  const classes = [...um.classList]
  const comum = classes.length === 0 || classes.some((classe) => outro.classList.contains(classe))
  return comum && um.localName === outro.localName
}

function tituloAntesDe(nivel: Element): string | undefined {
  for (let antes = nivel.previousElementSibling; antes; antes = antes.previousElementSibling)
    if (antes.matches(TITULOS)) return semValores(antes.textContent)
  return undefined
}
