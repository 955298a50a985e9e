import { limpar } from './elementos'
import { lembrar } from './memoria'
import { chaveDoNome, comoRotulo, UNIDADES } from './nomes'
import { type Trecho, trechosDe } from './trechos'

/** O que se pode ler em uma página: um número, com o sinal dele, ou um texto. */
export type Valor = {
  trecho: Trecho
  forma: Forma
  texto: string
  inicio: number
  fim: number
  /** O que há escrito junto dele, como "/cx", "no Pix" ou "Saldo"; vazio, se ele está só. */
  rotulo: string
  /** Em "Dólar: compra 5,43, venda 5,44", o "Dólar: compra" do segundo. */
  comeco: string
}
export const FORMAS = ['preço', 'decimal', 'variação', 'porcento', 'data', 'número', 'texto'] as const
export type Forma = (typeof FORMAS)[number]

const NUMERO =
  /\((?:R\$\s?)?\d[\d.,]*\)|(?:(?<![\p{L}\d])[-−–+]\s?)?(?:(?:R\$|US?\$|€|£|\$)\s?)?(?:[-−–+]\s?)?\d+(?:[.,/:]\d+)*(?:[-−](?![\p{L}\d]))?(?:\s?%)?(?:\s?(?:DB?|CR?)(?![\p{L}\d/]))?/gu
const MOEDA = /R\$|US?\$|€|£|\$/
const MOEDA_DE_FORA = /US?\$|€|£|(?<!R)\$/
const DATA_OU_HORA = /^\d{1,2}(\/\d{1,2}(\/\d{2,4})?|:\d{2}(:\d{2})?)$/
const COM_CASAS = /,\d+|\.\d{1,2}(?!\d)|\.\d{4}/
const UNIDADE = new RegExp(String.raw`^\s?(${UNIDADES}|x)\b`, 'i')
/** Em "Açaí - R$ 18,90" ele separa, e em "Saldo - R$ 80,00" é um menos: quem lê decide, com o nome à vista. */
const TRACO_DUVIDOSO = /^[-−–]\s/

const FRASE = /(?<=[.!?;])\s+/

const DE_ANTES = /(^|\s)(de|era|antes|antigo|original|normal)\s*:?$/
const DE_UMA_CONTA = /(\dx|partir|acima|abaixo|mais|juros|entrada|parcelas?) de\s*:?$/
const DE_AGORA = /(^|\s)(por|agora)(\s(apenas|so|somente))?\s*:?$/

const DEBITO_OU_CREDITO = /^(D|C|DB|CR|d[ée]bito|cr[ée]dito)$/i
const MENOS = /^[-−–]$/
const TETO_DE_CELULAS = 12

/** Os de uma forma, na ordem da página e sem o preço antigo de "de R$ 20,00 por R$ 15,00". */
export function valoresDe(partes: readonly Element[], forma: Forma): Valor[] {
  const [unica] = partes
  return unica && partes.length === 1
    ? lembrar(forma, unica, () => lerValores(partes, forma))
    : lerValores(partes, forma)
}

function lerValores(partes: readonly Element[], forma: Forma): Valor[] {
  const trechos = trechosDe(partes)
  if (forma === 'texto') return trechos.flatMap(textosDe)
  const doTipo = trechos.flatMap((trecho, i) => numerosDe(trecho, trechos, i, forma))
  return doTipo
    .filter(({ antes }, i) => !ehPrecoAntigo(antes, doTipo[i + 1]?.antes))
    .map(({ valor }) => valor)
}

function ehPrecoAntigo(antes: string, doSeguinte: string | undefined): boolean {
  if (doSeguinte === undefined || !DE_ANTES.test(antes) || DE_UMA_CONTA.test(antes)) return false
  return DE_AGORA.test(doSeguinte) || doSeguinte === ''
}

type Numero = { valor: Valor; antes: string }

function numerosDe(trecho: Trecho, trechos: Trecho[], lugar: number, forma: Forma): Numero[] {
  const { texto } = trecho
  if (!/\d/.test(texto)) return []
  const achados = [...texto.matchAll(NUMERO)]
    .map(({ 0: numero, index }) => ({ numero, inicio: index, fim: index + numero.length }))
    .filter(({ numero, fim }) => formaDe(numero, texto, fim) === forma)
  return achados.map(({ numero, inicio, fim }, i) => {
    const seguinte = achados[i + 1]
    const antes = entre(trecho, achados[i - 1]?.fim ?? 0, inicio, 'seguinte')
    const depois = entre(trecho, fim, seguinte?.inicio ?? texto.length, 'anterior')
    // Em "Saldo: 10,00 A receber: 20,00", o que vem depois é do seguinte.
    const [daFrase, aSeguir] = [antes.split(FRASE).at(-1) ?? '', depois.split(FRASE)[0] ?? '']
    const rotulos = seguinte && /:\s*$/.test(antes) ? [daFrase] : [daFrase, aSeguir]
    const duvidoso = TRACO_DUVIDOSO.test(numero) && /[\p{L}\d)]\s*$/u.test(antes)
    const valor: Valor = {
      trecho,
      forma,
      texto: duvidoso ? limpar(antes + numero) : comSinalAoLado(numero, trecho, trechos, lugar),
      inicio,
      fim,
      rotulo: [MOEDA_DE_FORA.exec(numero)?.[0] ?? '', ...rotulos.map(comoRotulo)].filter(Boolean).join(' … '),
      comeco: i > 0 ? comoRotulo(texto.slice(0, achados[0]?.inicio).replace(/\bde\s*$/i, '')) : '',
    }
    const deFora = i === 0 && !limpar(antes) ? (trechos[lugar - 1]?.texto ?? '') : antes
    return { valor, antes: /\d/.test(deFora) && deFora !== antes ? '' : chaveDoNome(deFora) }
  })
}

/** O texto entre dois números é dos dois, menos quando está no mesmo elemento que um só deles. */
function entre({ texto, nos }: Trecho, inicio: number, fim: number, de: 'anterior' | 'seguinte'): string {
  const doAnterior = inicio > 0 ? nos.findLast((no) => no.inicio < inicio) : undefined
  const doSeguinte = fim < texto.length ? nos.findLast((no) => no.inicio <= fim) : undefined
  if (!doAnterior || !doSeguinte || doAnterior === doSeguinte) return texto.slice(inicio, fim)
  const fimDoAnterior = nos[nos.indexOf(doAnterior) + 1]?.inicio ?? fim
  const [comeca, acaba] =
    de === 'anterior' ? [inicio, Math.max(inicio, doSeguinte.inicio)] : [Math.min(fimDoAnterior, fim), fim]
  return texto.slice(comeca, acaba)
}

function formaDe(numero: string, texto: string, fim: number): Forma {
  if (numero.endsWith('%')) return 'porcento'
  if (DATA_OU_HORA.test(numero)) return 'data'
  if (MOEDA.test(numero)) return 'preço'
  // O quanto uma cotação subiu fica ao lado dela.
  if (numero.startsWith('+') || (/^[-−–]/.test(numero) && texto.includes('%'))) return 'variação'
  return COM_CASAS.test(numero) && !UNIDADE.test(texto.slice(fim)) ? 'decimal' : 'número'
}

/** O "D" de uma coluna ao lado, ou um menos que ficou em outra caixa. */
function comSinalAoLado(numero: string, trecho: Trecho, trechos: Trecho[], lugar: number): string {
  const linha = trecho.dono.closest('tr') ?? trecho.dono.parentElement
  if (!linha || /[-−–+(DC]/.test(numero)) return limpar(numero)
  const [antes, depois] = [trechos[lugar - 1], trechos[lugar + 1]]
  const daLinha = (outro: Trecho | undefined): outro is Trecho =>
    outro !== undefined && linha.contains(outro.dono) && !outro.dono.closest('button, a')
  // Em uma célula só dele, um traço quer dizer que não há nada ali.
  const menos = daLinha(antes) && MENOS.test(antes.texto) && !antes.dono.matches('td, th') ? '-' : ''
  const porPerto = trechos.slice(Math.max(0, lugar - TETO_DE_CELULAS), lugar + TETO_DE_CELULAS)
  const marcas = porPerto.filter((outro) => DEBITO_OU_CREDITO.test(outro.texto) && daLinha(outro))
  const marca = marcas.length === 1 ? marcas[0] : marcas.find((outro) => outro === depois)
  return limpar(`${menos}${numero} ${marca?.texto ?? ''}`)
}

/** O trecho inteiro, ou o que vem depois de "Situação:" ou de outro elemento na mesma linha. */
function textosDe(trecho: Trecho): Valor[] {
  const { texto, nos, dono } = trecho
  const aPartirDe = (inicio: number, fim: number, rotulo: string): Valor => ({
    trecho,
    forma: 'texto',
    texto: limpar(texto.slice(inicio, fim)),
    inicio,
    fim,
    rotulo: comoRotulo(rotulo),
    comeco: '',
  })
  const [comRotulo, rotulo = ''] = /^([^:]{2,40}):\s+(?=\S)/.exec(texto) ?? []
  if (comRotulo) return [aPartirDe(comRotulo.length, texto.length, rotulo)]
  const pedacos = nos.flatMap(({ no, inicio }, i) => {
    const anterior = nos[i - 1]
    if (!anterior || no.parentElement === dono) return []
    return [aPartirDe(inicio, nos[i + 1]?.inicio ?? texto.length, texto.slice(anterior.inicio, inicio))]
  })
  return [aPartirDe(0, texto.length, ''), ...pedacos]
}
