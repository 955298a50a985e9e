import type { OutraEscolha } from '#shared/na-pagina'
import { type AlvoDoPasso, comBarras } from '#shared/receitas'
import { diasAVista } from './calendarios'
import { nomeInterno, rotuloDe } from './campos'
import { ehAMesmaData, semCalendario } from './datas'
import {
  classesDe,
  clicavelEm,
  comecoDe,
  conteudoDe,
  ehCampo,
  TETO_DO_TEXTO,
  todos,
  vemAntes,
} from './elementos'
import { type Linha, temClasseEmComum } from './linhas'
import { lembrar } from './memoria'
import { chaveDe, ehSoNumero, semPreco } from './palavras'
import { pedacosDe, textoAVista } from './pedacos'
import { titulosAcimaDe } from './titulos'

/** Várias coisas das quais a página mostra uma como escolhida: as abas, as lojas, os alunos, os meses. */
type Grupo = {
  itens: Element[]
  opcoes: string[]
  /** Podem ser abas que só um script escuta, ou as etapas de um pedido, que mudam: um valor só as mostra. */
  soTextos?: boolean
  /** Está tudo marcado na página, como por um "Selecionar todos", e outra lista não é outra escolha. */
  ehTudo?: boolean
  /** Em uma página comprida, ver todos levaria segundos. */
  escolhidas: () => string[]
}

/** Um texto maior é o de uma notícia ou de um produto. */
const TETO_DO_NOME = 40
const DECLARAVEL = '[aria-selected], [aria-pressed], [aria-checked]'
const DECLARADO = ['selected', 'pressed', 'checked', 'current']
  .map((estado) => `[aria-${estado}]:not([aria-${estado}="false"], [aria-current="step"])`)
  .join()
const QUE_SE_ABRE = '[role="combobox"], [aria-haspopup], [aria-expanded="true"]'

/** Um valor é mostrado com o que estiver escolhido na própria linha, que por isso pode mudar; um botão, não. */
type Uso = 'ler' | 'mostrar' | 'clicar'

/** O que está escolhido para ele, na ordem da página. */
export const escolhidosPara = (elemento: Element, linha: Linha | undefined, uso: Uso): string[] =>
  escolhidosEm(gruposPara(elemento, linha, uso))

const escolhidosEm = (grupos: Grupo[]): string[] =>
  grupos.flatMap(({ escolhidas }) => escolhidas().filter(Boolean))

/** Uma data que o próprio site escolheu muda com os dias: para um botão, só a que anda junto com hoje. */
export function outraEscolha(
  { escolhidos = [], gravadoEm = '' }: AlvoDoPasso,
  [elemento, linha]: [Element, Linha | undefined],
  hoje: string,
  uso: Uso,
): OutraEscolha | undefined {
  const grupos = gruposPara(elemento, linha, uso)
  const deHoje = escolhidosEm(grupos)
  const ehAMesma = (antes: string, agora: string) =>
    chaveDe(antes) === chaveDe(agora) ||
    (chaveDe(semCalendario(antes)) === chaveDe(semCalendario(agora)) &&
      (uso === 'ler' || ehAMesmaData([antes, gravadoEm], [agora, hoje])))
  for (const antes of escolhidos) {
    if (deHoje.some((agora) => ehAMesma(antes, agora))) continue
    const grupo = grupos.find(({ opcoes }) => opcoes.some((opcao) => chaveDe(opcao) === chaveDe(antes)))
    if (grupo) return { antes, agora: grupo.escolhidas()[0] ?? '' }
    // Uma notícia ou uma promoção que saiu não é outra escolha; a única coisa que um seletor mostra, é.
    const agora = grupos
      .flatMap(({ opcoes, ehTudo, escolhidas }) =>
        (uso === 'clicar' && !ehTudo) || opcoes.length === 0 ? escolhidas() : [],
      )
      .find((nova) => nova && !escolhidos.some((outra) => ehAMesma(outra, nova)))
    if (agora) return { antes, agora }
  }
  return undefined
}

/** Os de cima e, do que se lê, também os da mesma seção. O que se repete em cada linha só vale para ela. */
function gruposPara(elemento: Element, linha: Linha | undefined, uso: Uso): Grupo[] {
  const [titulo] = titulosAcimaDe(elemento)
  return grupos().filter(({ itens, soTextos, ehRepetido }) => {
    const [onde] = itens
    if (soTextos && uso === 'ler') return false
    if (!onde || elemento.contains(onde) || itens.some((item) => item.contains(elemento))) return false
    if (linha?.elemento.contains(onde)) return uso !== 'ler' || !ehRepetido
    if (ehRepetido || linha?.irmas.some((irma) => irma.contains(onde))) return false
    return (
      vemAntes(onde, elemento) || (uso !== 'clicar' && titulosAcimaDe(onde)[0]?.titulo === titulo?.titulo)
    )
  })
}

const grupos = (): (Grupo & { ehRepetido: boolean })[] =>
  lembrar('grupos', document.body, () => {
    const deTodaAPagina = [...deFormulario(), ...deBotoes()]
    const vezes = new Map<string, number>()
    const chaveDoGrupo = ({ opcoes }: Grupo) => opcoes.join('|')
    for (const grupo of deTodaAPagina)
      vezes.set(chaveDoGrupo(grupo), (vezes.get(chaveDoGrupo(grupo)) ?? 0) + 1)
    return deTodaAPagina
      .map((grupo) => ({
        ...grupo,
        ehRepetido: grupo.opcoes.length > 0 && vezes.get(chaveDoGrupo(grupo)) !== 1,
      }))
      .toSorted((um, outro) => (vemAntes(um.itens[0] as Element, outro.itens[0] as Element) ? -1 : 1))
  })

function deFormulario(): Grupo[] {
  const caixas = todos('[type="checkbox"]').filter((caixa) => caixa.checkVisibility())
  const tudo = caixas.length > 1 && caixas.every((caixa) => caixa.matches(':checked')) ? caixas : []
  return todos(`input, select, ${QUE_SE_ABRE}`).flatMap((onde) => {
    if (!onde.checkVisibility()) return []
    const itens = [onde]
    if (onde instanceof HTMLSelectElement) {
      // Dois filtros podem ter as mesmas opções; os de uma lista, linha por linha, não têm um rótulo cada um.
      const rotulos = [onde.ariaLabel ?? '', ...[...onde.labels].map(textoAVista)]
      const opcoes = [...[...onde.options].map(({ text }) => text), ...rotulos]
      return [{ itens, opcoes, escolhidas: () => [conteudoDe(onde)] }]
    }
    if (!onde.matches('input')) return [{ itens, opcoes: [], escolhidas: () => [nomeDe(onde)] }]
    // Há biblioteca que escreve o escolhido ao lado do campo, que fica vazio.
    const emVolta = onde.matches(QUE_SE_ABRE) && conteudoDe(onde) === '' && soComEle(onde).parentElement
    if (emVolta) return [{ itens, opcoes: [], escolhidas: () => [nomeDe(emVolta)] }]
    if (ehCampo(onde)) {
      const texto = conteudoDe(onde)
      return semCalendario(texto) === '…' ? [{ itens, opcoes: [], escolhidas: () => [texto] }] : []
    }
    const nome = nomeInterno(onde)
    const iguais = nome ? todos(`input[name="${CSS.escape(nome)}"]`) : [onde]
    const marcadas = iguais.filter((igual) => igual.matches(':checked'))
    if (iguais[0] !== onde) return []
    const opcoes = iguais.map(rotuloDe)
    return [{ itens: iguais, opcoes, ehTudo: tudo.includes(onde), escolhidas: () => marcadas.map(rotuloDe) }]
  })
}

/** Botões, links ou outros textos curtos, lado a lado, com um diferente dos outros. */
function deBotoes(): Grupo[] {
  const clicaveis = new Set<Element>()
  const textos = new Set<Element>()
  for (const { elemento } of pedacosDe(document.body)) {
    const clicavel = clicavelEm(elemento) ?? elemento.closest(DECLARAVEL)
    if (!clicavel) textos.add(soComEle(elemento))
    else if (!ehCampo(clicavel)) clicaveis.add(soComEle(clicavel))
  }
  const pais = new Set([...clicaveis, ...textos].flatMap(({ parentElement }) => parentElement ?? []))
  return [...pais].flatMap((onde) => {
    const comTexto = [...onde.children].filter((item) => textoAVista(item) !== '')
    const botoes = comTexto.filter((item) => clicaveis.has(item))
    const soTextos = botoes.length === 0 && comTexto.every((item) => textos.has(item)) && saoAbas(comTexto)
    const itens = soTextos ? comTexto : botoes
    const [primeiro] = itens
    const servem = itens.every(
      (item) => item.localName === primeiro?.localName && textoAVista(item).length <= TETO_DO_NOME,
    )
    if (itens.length < 2 || !servem) return []
    return [
      { itens, soTextos, opcoes: itens.map(nomeDe), escolhidas: () => escolhidosEntre(itens).map(nomeDe) },
    ]
  })
}

const saoAbas = (itens: Element[]): boolean =>
  (itens.every((item) => item.matches('li')) || temClasseEmComum(itens)) &&
  itens.every((item) => !/\d/.test(textoAVista(item)))

/** Um botão que leva a outra parte do site, e não o de uma conta: de dois, o destacado pode ser um "Sim". */
export const ehDeMenu = (botao: Element): boolean =>
  grupos().some(
    ({ itens, escolhidas }) =>
      itens.length > 2 && itens.some((item) => item.contains(botao)) && escolhidas().length > 0,
  )

/** A maior caixa em que só há ele. */
export function soComEle(elemento: Element): Element {
  const { parentElement: emVolta } = elemento
  const sozinho =
    emVolta && emVolta !== document.body && pedacosDe(emVolta).length === pedacosDe(elemento).length
  return sozinho ? soComEle(emVolta) : elemento
}

/** Sem a contagem que muda ao lado do nome; de um dia do calendário, a data dele. */
function nomeDe(item: Element): string {
  const dia = diasAVista().find(({ celula }) => celula === item || item.contains(celula))
  if (dia) return comBarras(dia.data)
  const textos = pedacosDe(item).map(({ texto }) => texto)
  const inteiro = textos.join(' ')
  const semNumeros = textos.filter((texto) => !ehSoNumero(texto)).join(' ')
  const nome = semCalendario(inteiro) === inteiro && semNumeros ? semNumeros : inteiro
  return comecoDe(semPreco(nome) || nome, TETO_DO_TEXTO)
}

/** Os que a página declara ou, sem isso, os que não se parecem com a maioria. */
function escolhidosEntre(itens: Element[]): Element[] {
  const declarados = itens.filter((item) => item.matches(DECLARADO) || item.querySelector(DECLARADO))
  if (declarados.length > 0) return declarados
  for (const ver of APARENCIAS) {
    const vistos = itens.map(ver)
    const daMaioria = vistos.find((um) => vistos.filter((outro) => outro === um).length > itens.length / 2)
    if (daMaioria === undefined) continue
    const outros = itens.filter((_item, i) => vistos[i] !== daMaioria)
    if (outros.length > 0) return outros
  }
  return itens.length === 2 ? oMaisForte(itens as [Element, Element]) : []
}

const marcasDe = (parte: Element): string[] => [
  ...classesDe(parte),
  ...['aria-current', 'aria-selected'].map((nome) => nome + parte.getAttribute(nome)),
]

const partesDe = (item: Element): Element[] => [item, ...item.querySelectorAll('*')]

/** Como ele se vê e, em uma página sem estilos, as classes dele. */
export const APARENCIAS = [
  (item: Element): string => {
    const estilos = partesDe(item).map((parte) => {
      const estilo = getComputedStyle(parte)
      const { color, backgroundColor, fontWeight, borderWidth, borderColor, opacity, boxShadow } = estilo
      const borda = /[1-9]/.test(borderWidth) && borderWidth + borderColor
      return [color, backgroundColor, fontWeight, borda, opacity, boxShadow].join()
    })
    return [...new Set(estilos)].toSorted().join('|')
  },
  (item: Element): string => [...new Set(partesDe(item).flatMap(marcasDe))].toSorted().join(' '),
]

/** De dois, o que tem uma classe a mais ou o que mais se destaca do fundo. */
function oMaisForte([um, outro]: [Element, Element]): Element[] {
  const [classes, outras] = [um, outro].map((item) => new Set(partesDe(item).flatMap(classesDe)))
  if (!classes || !outras) return []
  if (classes.size !== outras.size) {
    const [maior, menor] = classes.size > outras.size ? [classes, outras] : [outras, classes]
    if ([...menor].every((classe) => maior.has(classe))) return [maior === classes ? um : outro]
  }
  const [forcas, outrasForcas] = [forcaDe(um), forcaDe(outro)]
  const i = forcas.findIndex((forca, qual) => forca !== outrasForcas[qual])
  return i < 0 ? [] : [(forcas[i] ?? 0) > (outrasForcas[i] ?? 0) ? um : outro]
}

/** O peso da letra, o fundo, a borda e a cor, cada um como se afasta do que há atrás. */
function forcaDe(item: Element): number[] {
  const fundo = corDe(fundoAtrasDe(item.parentElement))
  const estilos = partesDe(item).map((parte) => getComputedStyle(parte))
  const maior = (medir: (estilo: CSSStyleDeclaration) => number) => Math.max(...estilos.map(medir))
  const longe = (cor: string) => {
    const [r = 0, g = 0, b = 0, a = 0] = corDe(cor).map((valor, i) =>
      Math.abs(valor - (i < 3 ? (fundo[i] ?? 0) : 0)),
    )
    return ((r + g + b) * a) / 255
  }
  return [
    maior(({ fontWeight }) => Number(fontWeight)),
    maior(({ backgroundColor }) => longe(backgroundColor)),
    maior(
      ({ borderBottomWidth, borderBottomColor }) =>
        Number.parseFloat(borderBottomWidth) && longe(borderBottomColor),
    ),
    maior(({ color, opacity }) => longe(color) * Number(opacity)),
  ]
}

function fundoAtrasDe(elemento: Element | null): string {
  const cor = elemento ? getComputedStyle(elemento).backgroundColor : 'white'
  return corDe(cor)[3] === 0 ? fundoAtrasDe(elemento?.parentElement ?? null) : cor
}

/** A folha de estilo pode escrevê-la de muitos jeitos; pintada, são sempre quatro números. */
function corDe(cor: string): number[] {
  const tela = new OffscreenCanvas(1, 1).getContext('2d')
  if (!tela) return []
  tela.fillStyle = cor
  tela.fillRect(0, 0, 1, 1)
  return [...tela.getImageData(0, 0, 1, 1).data]
}
