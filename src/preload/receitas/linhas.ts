import {
  chaveDoNome,
  osDaForma,
  type Pedaco,
  pedacosDe,
  semValores,
  temLetras,
  textoQueVale,
} from './a-vista'
import { colunaDe, mescladasSobre, naMesmaAltura } from './colunas'
import { assinaturaDe } from './elementos'

export type Linha = {
  /** Mais de uma quando nada embrulha a linha: um `dt` e o `dd` dele, ou as células soltas de uma grade. */
  partes: Element[]
  nomes: string[]
  /** Os títulos das colunas em que eles estão; vazios quando não há cabeçalho. */
  colunas: string[]
}
type Nomes = Pick<Linha, 'nomes' | 'colunas'>

const MEDIDA = /\d\s*(kg|g|mg|l|lt|ml|m|cm|mm|un|und|unidades)\b/i
const DATA = /^\d{1,2}\/\d{1,2}(\/\d{2,4})?\b/
/** O que muda de um dia para o outro sem a linha ser outra. */
const PASSAGEIRO =
  /^(em |in)?(estoque|disponiv|esgotad|falta$|ativ[oa]$|nov[oa]$|oferta|promo|ultim|consulte)|\b(hoje|ontem|atualizad)|\d[:h]\d\d/

const LINHAS = 'tr, li, article, [role="row"], [role="listitem"]'
const CELULAS = 'td, th, [role="cell"], [role="gridcell"]'
const TITULOS = 'h1, h2, h3, h4, h5, h6, caption'
const NOMES = `${TITULOS}, th, dt, [role="rowheader"]`
/** Bastam para saber o que toda linha tem. */
const TETO_DE_IRMAS = 10
const TETO_DE_COMPLEMENTOS = 5

/**
 * De dentro para fora: a linha do dado, e as seções que têm outras como elas. Nenhuma, se ele não está em uma linha
 * ou se o que dá nome a ela é uma data ou um número. Com os nomes de uma linha que se procura, só interessa a que os tem.
 */
export function linhasEmVolta(elemento: Element, forma: string, procurados?: Nomes): Linha[] {
  const linhas: Linha[] = []
  let deOutras: Element[] = []
  for (let nivel: Element | null = elemento; nivel && nivel !== document.body; nivel = nivel.parentElement) {
    if (nivel.matches(CELULAS)) continue
    const fora = linhas.length > 0 ? deOutras : nivel === elemento && trazONome(elemento) ? [] : [elemento]
    const partes = linhas.length > 0 ? [nivel] : partesDaLinha(nivel, fora)
    const irmas = irmasDe(nivel, forma)
    if (partes.length === 1 && irmas.length === 0 && !nivel.matches(LINHAS)) continue

    const pedacos = pedacosDe(partes, fora)
    if (linhas.length > 0) {
      const titulo = pedacos.find(({ dono }) => dono.closest(TITULOS))?.nome ?? tituloAntesDe(nivel)
      if (titulo && irmas.length > 0) linhas.push({ partes, nomes: [titulo], colunas: [] })
    } else {
      if (pedacos.length === 0) continue
      const titulos = new Map(pedacos.map((pedaco) => [pedaco, colunaDe(pedaco.dono, partes)]))
      const emTabela = nivel.matches('tr') || colunaDe(elemento, partes) !== ''
      const nomes =
        (procurados && reconhecer(titulos, procurados)) ??
        nomesDaLinha(pedacos, irmas, elemento, emTabela, procurados?.nomes[0])
      if (nomes.length === 0) return []
      linhas.push({
        partes,
        nomes: nomes.map(({ nome }) => nome),
        colunas: nomes.map((pedaco) => titulos.get(pedaco) ?? ''),
      })
    }
    // O que está em outra linha não dá nome à seção.
    const todas = nivel.matches('tr') ? nivel.closest('table') : nivel.parentElement
    deOutras = [...(todas?.children ?? [])].filter((vizinha) => !vizinha.matches(TITULOS))
  }
  return linhas
}

/** Como "Açaí: R$ 18,90", em um elemento só. */
function trazONome(elemento: Element): boolean {
  const texto = textoQueVale(elemento)
  const nome = semValores(texto)
  return nome !== texto && /^\p{L}{2}/u.test(nome)
}

/** Com um cabeçalho, cada nome está na sua coluna, onde quer que ela esteja hoje. Sem um, não há o que responder. */
function reconhecer(titulos: Map<Pedaco, string>, { nomes, colunas }: Nomes): Pedaco[] | undefined {
  const achados = nomes.map((nome, i) =>
    [...titulos].find(
      ([pedaco, titulo]) =>
        chaveDoNome(pedaco.nome) === chaveDoNome(nome) &&
        (!colunas[i] || chaveDoNome(titulo) === chaveDoNome(colunas[i])),
    ),
  )
  if (!achados.every((achado) => achado !== undefined)) return []
  return colunas.every(Boolean) ? achados.map(([pedaco]) => pedaco) : undefined
}

function nomesDaLinha(
  pedacos: Pedaco[],
  irmas: Element[],
  elemento: Element,
  emTabela: boolean,
  procurado = '',
): Pedaco[] {
  const dasIrmas = irmas.map((irma) => pedacosDe([irma]))
  const data = pedacos[0]?.texto ?? ''
  if (DATA.test(data) && dasIrmas.some(([outro]) => outro?.texto !== data)) return []

  const comLetras = pedacos.filter(
    ({ nome, texto }) => temLetras(nome) && !PASSAGEIRO.test(chaveDoNome(texto)),
  )
  // Um selo de "Oferta" só está em algumas linhas, e um botão de "Comprar" é igual em todas.
  const distingue = ({ nome, dono }: Pedaco) => {
    const iguais = dasIrmas.map((outros) =>
      outros.find((outro) => temLetras(outro.nome) && assinaturaDe(outro.dono) === assinaturaDe(dono)),
    )
    const varia = iguais.some((igual) => igual?.nome !== nome) || chaveDoNome(nome) === chaveDoNome(procurado)
    return varia && iguais.every((igual) => igual)
  }
  const principal =
    comLetras.find(({ dono }) => dono.closest(NOMES)) ?? comLetras.find(distingue) ?? comLetras[0]
  if (!principal) return []
  const completam = comLetras.filter(
    ({ nome, dono }) =>
      dono !== principal.dono &&
      dono.compareDocumentPosition(elemento) & Node.DOCUMENT_POSITION_FOLLOWING &&
      (emTabela || MEDIDA.test(nome)),
  )
  return [principal, ...completam.slice(0, TETO_DE_COMPLEMENTOS)]
}

function partesDaLinha(nivel: Element, fora: Element[]): Element[] {
  if (nivel.matches('tr')) return [nivel, ...mescladasSobre(nivel), ...tituloDoGrupo(nivel)]
  const pai = nivel.parentElement
  if (!pai || pedacosDe([nivel], fora).length > 0) return [nivel]
  const vizinhos = [...pai.children]
  if (nivel.matches('dd')) {
    const aqui = vizinhos.indexOf(nivel)
    const termo = vizinhos.findLastIndex((vizinho, i) => i < aqui && vizinho.matches('dt'))
    const proximo = vizinhos.findIndex((vizinho, i) => i > aqui && vizinho.matches('dt'))
    return vizinhos.slice(Math.max(termo, 0), proximo < 0 ? undefined : proximo)
  }
  return getComputedStyle(pai).display.endsWith('grid') ? naMesmaAltura(nivel) : [nivel]
}

/** Em muita tabela, o nome do produto ocupa uma linha, e os preços dele vêm nas de baixo. */
function tituloDoGrupo(linha: Element): Element[] {
  const titulos = [...(linha.parentElement?.querySelectorAll(':scope > tr > [colspan]:only-child') ?? [])]
  // Um só é o da tabela inteira, e costuma trazer o dia ou o mês.
  if (titulos.length < 2 || titulos.some((titulo) => linha.contains(titulo))) return []
  const acima = titulos.findLast(
    (titulo) => titulo.compareDocumentPosition(linha) & Node.DOCUMENT_POSITION_FOLLOWING,
  )
  return acima ? [acima] : []
}

/** As que se parecem com ela e têm um dado da mesma forma. */
function irmasDe(nivel: Element, forma: string): Element[] {
  const irmas: Element[] = []
  const classes = [...nivel.classList]
  for (const outra of nivel.parentElement?.children ?? []) {
    if (irmas.length === TETO_DE_IRMAS) break
    const parecida =
      outra !== nivel &&
      outra.localName === nivel.localName &&
      (classes.length === 0 || classes.some((classe) => outra.classList.contains(classe)))
    if (parecida && osDaForma(outra, forma).length > 0) irmas.push(outra)
  }
  return irmas
}

function tituloAntesDe(nivel: Element): string | undefined {
  for (let antes = nivel.previousElementSibling; antes; antes = antes.previousElementSibling)
    if (antes.matches(TITULOS)) return semValores(antes.textContent)
  return undefined
}
