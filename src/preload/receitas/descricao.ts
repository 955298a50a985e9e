import { type AlvoDoPasso, escolhasDoDia, PONTAS, type Ponta, type Qual } from '#shared/receitas'
import { diaEm } from './calendarios'
import { coisasComo, comoCoisa, ehCartao, oQueE, TEXTO, type Uso } from './coisas'
import { colunaDe } from './colunas'
import { comHoje, diaDaOpcao } from './datas'
import { clicavelEm, ehCampo, emVolta, filhosDe, paiDe, TITULOS } from './elementos'
import { altoDaPagina, escolhidosPara, oQueMudouNoAlto } from './escolhidos'
import { MEDIDA, type Titulo, vizinhancaDe } from './nomes'
import { type Coisa, type Faixa, type Pedaco, pagina, pedacosDe, textoAVista, todos } from './pagina'
import { chaveDe, especieDe, mesmasPalavras, mesmoTitulo, semPreco } from './palavras'

/** O que se diz de uma coisa, igual ao gravar, ao procurar e ao mostrar. */
type Dita = {
  coisa: Coisa
  titulos: Titulo[]
  coluna: string
  /** O de um calendário ou do alto da coluna. */
  dia: string | undefined
  /** O que está em volta, da menor caixa para a maior. */
  nomes: Pedaco[][]
}
type Linha = { elemento: Element; irmas: Element[] }
type Igual = (um: string, outro: string) => boolean

const LINHAS = 'li, tr, article, [role="row"], [role="listitem"]'
const ORDEM: Record<Ponta, number> = { primeira: 0, ultima: -1, penultima: -2 }

function dizer(oQue: string, uso: Uso, hoje: string): Dita[] {
  const coisas = coisasComo(oQue, uso)
  // Clicado ou preenchido, um campo é o mesmo campo.
  const saoBotoes = uso === 'clicar' && !coisas.every(({ elemento }) => ehCampo(elemento))
  const { nomes, titulos } = vizinhancaDe(coisas, saoBotoes)
  // Cada parte só quando se pergunta por ela: em uma tabela comprida, olhar em volta de todas demora.
  return coisas.map((coisa) => ({
    coisa,
    get titulos() {
      return trocar(this, 'titulos', titulos(coisa))
    },
    get coluna() {
      return trocar(this, 'coluna', colunaDe(coisa))
    },
    get dia() {
      return trocar(
        this,
        'dia',
        diaEm(coisa.elemento) ?? diaDaOpcao(saoBotoes && !this.coluna ? coisa.texto : this.coluna, hoje),
      )
    },
    get nomes() {
      const emVoltaDela = saoBotoes ? nomesDoClique(coisa, nomes(coisa), coisas) : nomes(coisa)
      return trocar(this, 'nomes', emVoltaDela)
    },
  }))
}

function trocar<T>(dita: object, parte: keyof Dita, value: T): T {
  Object.defineProperty(dita, parte, { value })
  return value
}

/** Um cartão, ou um de vários botões que só diferem em um número, tem o nome escrito nele. Os de um menu, não. */
function nomesDoClique({ elemento, texto }: Coisa, nomes: Pedaco[][], iguais: Coisa[]): Pedaco[][] {
  const [perto = [], ...longe] = nomes
  if (ehCartao(elemento)) return [pedacosDe(elemento), ...nomes]
  if (iguais.some((outra) => outra.texto !== texto)) return [[...pedacosDe(elemento), ...perto], ...longe]
  const ehVizinho = (pedaco: Pedaco) => clicavelEm(pedaco.elemento)?.localName === elemento.localName
  return iguais.length === 1 && perto.every(ehVizinho) ? [] : nomes
}

export function descrever(coisa: Coisa, usoDele: Uso, hoje: string): { alvo: AlvoDoPasso; serve: boolean } {
  const uso = usoDele === 'clicar' && ehCampo(coisa.elemento) ? 'digitar' : usoDele
  const oQue = oQueE(coisa, uso)
  const todas = dizer(oQue, uso, hoje)
  const ela = todas.find((outra) => outra.coisa.faixa[0] === coisa.faixa[0])
  if (!ela) return { alvo: { coisa: oQue }, serve: false }
  const daColuna = todas.filter(({ dia, coluna }) => dia === ela.dia && (dia || coluna === ela.coluna))
  const linha = linhaEm(ela, daColuna, uso)
  // O que está escrito na linha é o nome dela; os outros títulos são os da lista toda.
  const deFora = ela.titulos
    .filter(({ titulo }) => !linha?.elemento.contains(titulo))
    .map(({ texto }) => texto)
  const sob = (titulos: string[]) => daColuna.filter((outra) => estaSob(outra, titulos, hoje))
  // "Resumo de agosto" e "Resumo de julho": só o de hoje se distingue.
  const deHoje = deFora.map((titulo) => comHoje(titulo, hoje))
  const titulos = sob(deHoje).length < sob(deFora).length ? deHoje : deFora
  const opcoes = opcoesPara(ela, sob(titulos), linha, uso, hoje)
  const alvo: AlvoDoPasso = {
    coisa: oQue,
    titulos: lista(titulos),
    coluna: (!ela.dia && ela.coluna) || undefined,
    depois: oQue === TEXTO && !ela.coluna ? depoisDe(coisa) : undefined,
    qual: opcoes[0],
    opcoes: linha || ela.dia ? opcoes : undefined,
    escolhidos: lista(escolhidosPara(ela.coisa.elemento)),
    alto: lista(altoDaPagina()),
  }
  const [achada, outra] = achar(alvo, uso, hoje, todas).achadas
  return { alvo, serve: achada?.faixa[0] === coisa.faixa[0] && !outra }
}

/** As palavras seguintes: no dia em que o texto está vazio, não são elas o valor. */
function depoisDe({ texto, faixa }: Coisa): string | undefined {
  const seguinte = pagina().pedacos[faixa[1]]?.texto ?? ''
  return especieDe(seguinte) === 'texto' && !mesmoNome(seguinte, texto) ? seguinte : undefined
}

const lista = (textos: string[]): string[] | undefined => (textos.length > 0 ? textos : undefined)

type Achadas = { achadas: Coisa[]; faltou: string[] }

/** Exatamente uma coisa deve caber em tudo o que se gravou. */
export function achar(
  alvo: AlvoDoPasso,
  uso: Uso,
  hoje: string,
  todas = dizer(alvo.coisa, uso, hoje),
): Achadas {
  const { coisa, titulos = [], coluna = '', depois, qual, opcoes, alto = [] } = alvo
  const igual = opcoes ? mesmoNome : mesmasPalavras
  const mudou = todas.length === 0 && uso === 'clicar' ? oQueMudouNoAlto(coisa, alto) : undefined
  if (mudou) return { achadas: [comoCoisa(mudou)], faltou: [] }
  const sob = todas.filter((outra) => estaSob(outra, titulos, hoje))
  const dia = uso !== 'digitar' && qual && 'dia' in qual ? (qual.dia === 'hoje' ? hoje : qual.dia) : undefined
  const naColuna = sob.filter((outra) =>
    dia ? outra.dia?.endsWith(dia) : !coluna || mesmasPalavras(outra.coluna, coluna),
  )
  const ditas = !qual
    ? naColuna
    : 'ponta' in qual
      ? naPonta(naColuna, qual.ponta, qual)
      : naVez(comOsNomes(naColuna, qual.linha, igual, hoje), qual, igual)
  // "Norte ▾" só é o "Norte" quando não há um.
  const exatas = ditas.length > 1 ? ditas.filter((dita) => chaveDe(dita.coisa.texto) === chaveDe(coisa)) : []
  const achadas = (exatas.length === 1 ? exatas : ditas).flatMap((dita) =>
    depois && mesmoNome(dita.coisa.texto, depois) ? [] : dita.coisa,
  )
  const nomes = qual && 'linha' in qual ? (qual.linha ?? []) : []
  return { achadas, faltou: achadas.length > 0 ? [] : queFaltam([...titulos, ...nomes, coluna], hoje) }
}

function queFaltam(nomes: string[], hoje: string): string[] {
  const escritos = [...pagina().pedacos.map(({ texto }) => texto), ...todos(TITULOS).map(textoAVista)]
  const esta = (nome: string) =>
    escritos.some((texto) => mesmoNome(texto, nome) || mesmasPalavras(comHoje(texto, hoje), nome))
  return nomes.filter((nome) => nome && !esta(nome))
}

export function lugarDe(coisa: Coisa, hoje: string): string {
  const { titulos = [], escolhidos = [], ...alvo } = descrever(coisa, 'ler', hoje).alvo
  return [escolhidos.join(' · '), ...titulos.toReversed(), nomesDe(alvo).join(' · '), colunaDe(coisa)]
    .filter(Boolean)
    .join(' › ')
}

/** Os da linha, mesmo que ele tenha escolhido a primeira. */
export const nomesDe = ({ qual, opcoes = [] }: Pick<AlvoDoPasso, 'qual' | 'opcoes'>): string[] =>
  [qual, ...opcoes].flatMap((escolha) => (escolha && 'linha' in escolha ? [escolha.linha ?? []] : []))[0] ??
  []

const estaSob = ({ titulos }: Dita, gravados: string[], hoje: string): boolean =>
  gravados.every((gravado) =>
    titulos.some(({ texto }) => mesmoTitulo(texto, gravado) || mesmoTitulo(comHoje(texto, hoje), gravado)),
  )

/** Em uma lista, um número é parte do nome: "Parafuso 7 mm", "Pedido 1187". */
export const mesmoNome = (um: string, outro: string): boolean =>
  chaveDe(semPreco(um) || um) === chaveDe(semPreco(outro) || outro)

/** O nome mais perto tem de estar: sem ele, o último "Pagar" da página pagaria outro fornecedor. */
function comOsNomes(ditas: Dita[], nomes: string[] = [], igual: Igual, hoje: string): Dita[] {
  if (nomes.length === 0) return ditas
  const tem = (escritos: { texto: string }[], nome: string) =>
    escritos.some(({ texto }) => igual(texto, nome) || igual(comHoje(texto, hoje), nome))
  // Um título que está sobre todas não é o nome de nenhuma.
  const [primeira, ...outras] = ditas
  const deTodas = (outras.length > 0 ? (primeira?.titulos ?? []) : []).filter(({ titulo }) =>
    outras.every(({ titulos }) => titulos.some((outro) => outro.titulo === titulo)),
  )
  return ditas.filter((dita) => {
    const titulos = dita.titulos.slice(0, dita.titulos.length - deTodas.length)
    const perto = [...(dita.nomes[0] ?? []), ...titulos.slice(0, 1)]
    const todos = [...dita.nomes.flat(), ...titulos]
    return nomes.some((nome) => tem(perto, nome)) && nomes.every((nome) => tem(todos, nome))
  })
}

/** De duas na mesma linha, que nada distingue. Se agora são três, já não se sabe qual era. */
function naVez(ditas: Dita[], qual: Qual, igual: Igual = mesmoNome): Dita[] {
  const { vez } = qual
  if (!vez) return 'linha' in qual ? logoDepoisDe(qual.linha, ditas, igual) : ditas
  return ditas.length === vez.de ? ditas.slice(vez.numero - 1, vez.numero) : []
}

/** "Limite: 8.000 Saldo: 1.912": se todas vêm logo depois de um nome, é esse o de cada uma. */
function logoDepoisDe(nomes: string[] = [], ditas: Dita[], igual: Igual): Dita[] {
  const nomeDe = ({ coisa, nomes: emVoltaDela }: Dita) =>
    emVoltaDela.flat().find(({ lugar }) => lugar === coisa.faixa[0] - 1)?.texto ?? ''
  const delas = ditas.filter((dita) => nomes.some((nome) => igual(nomeDe(dita), nome)))
  return delas.length === 1 && ditas.every(nomeDe) ? delas : ditas
}

function naPonta(todas: Dita[], ponta: Ponta, { vez }: Pick<Qual, 'vez'>): Dita[] {
  const ditas = todas.filter(({ coisa }) => !coisa.elemento.closest('tfoot'))
  const faixas = ditas.map(({ coisa: { elemento, faixa } }) =>
    vez
      ? (emVolta(elemento)
          .map(pagina().faixaDe)
          .find((caixa) => dentroDe(caixa, ditas).length >= vez.de) ?? faixa)
      : faixa,
  )
  // A caixa que tem outras linhas dentro não é uma delas.
  const linhas = faixas.filter(
    ([de, ate], i) =>
      faixas.findIndex((outra) => outra[0] === de) === i &&
      !faixas.some((outra) => outra[0] >= de && outra[1] <= ate && outra[1] - outra[0] < ate - de),
  )
  const escolhida = linhas.at(ORDEM[ponta])
  return escolhida ? naVez(dentroDe(escolhida, ditas), { ponta, vez }) : []
}

const dentroDe = ([de, ate]: Faixa, ditas: Dita[]): Dita[] =>
  ditas.filter(({ coisa: { faixa } }) => faixa[0] >= de && faixa[0] < ate)

function opcoesPara(ela: Dita, iguais: Dita[], linha: Linha | undefined, uso: Uso, hoje: string): Qual[] {
  const daLinha = linha ? dentroDe(pagina().faixaDe(linha.elemento), iguais) : [ela]
  const igual = linha ? mesmoNome : mesmasPalavras
  const escolhidos: string[] = []
  let restam = iguais
  for (const nome of nomesPorOrdem(ela, linha, uso)) {
    if ((escolhidos.length > 0 || ela.dia) && restam.every((outra) => daLinha.includes(outra))) break
    escolhidos.push(nome)
    restam = naVez(comOsNomes(iguais, escolhidos, igual, hoje), { linha: escolhidos }, igual)
  }
  const nomes =
    restam.every((outra) => daLinha.includes(outra)) || !linha
      ? [{ linha: escolhidos, vez: vezDe(ela, restam) }]
      : []
  if (ela.dia) {
    const qual = { linha: lista(escolhidos), vez: vezDe(ela, restam) }
    const doMes = ela.coluna || ela.dia === hoje ? [] : [{ ...qual, dia: ela.dia.slice(-3) }]
    return [...doMes, ...escolhasDoDia(ela.dia, hoje, qual)]
  }
  if (!linha) return nomes
  const vez = vezDe(ela, daLinha)
  // Em uma lista de avisos, nada diz qual é o dele.
  const temNome = uso === 'clicar' || pedacosDe(linha.elemento).length > 1
  const pontas = PONTAS.filter(
    (ponta) =>
      linha.irmas.at(ORDEM[ponta]) === linha.elemento &&
      (ponta !== 'penultima' || (temNome && linha.irmas.length > 2)) &&
      naPonta(iguais, ponta, { vez })[0] === ela,
  ).map((ponta) => ({ ponta, vez }))
  if (!temNome) return pontas
  // Em uma lista por data, o que ele quer costuma ser o mais novo.
  const aPonta = uso === 'ler' && escolhidos.every(ehData)
  return aPonta ? [...pontas, ...nomes] : [...nomes, ...pontas]
}

const ehData = (nome: string): boolean => especieDe(nome) === 'data' && !/:/.test(nome)

function vezDe(ela: Dita, iguais: Dita[]): Qual['vez'] {
  return iguais.length > 1 ? { numero: iguais.indexOf(ela) + 1, de: iguais.length } : undefined
}

/** Uma linha e a caixa de um botão começam pelo nome; o de um valor solto está junto dele. "Ana" diz mais que "09:00". */
function nomesPorOrdem({ nomes, titulos }: Dita, linha: Linha | undefined, uso: Uso): string[] {
  const dela = titulos.flatMap(({ titulo, texto }) => (linha?.elemento.contains(titulo) ? texto : []))
  const emVoltaDela = nomes.flatMap((nivel) => {
    const ordem = linha || uso === 'clicar' ? nivel : nivel.toReversed()
    const porUltimo = (pedaco: Pedaco) =>
      dizPouco(pedaco.texto) || (linha !== undefined && ehSelo(pedaco, linha)) ? 1 : 0
    return ordem
      .filter(({ texto }) => texto)
      .toSorted((um, outro) => porUltimo(um) - porUltimo(outro))
      .map(({ texto }) => texto)
  })
  return [...dela, ...emVoltaDela]
}

/** Uma hora, uma medida, ou as iniciais em um retrato. */
const dizPouco = (nome: string): boolean => especieDe(nome) === 'data' || MEDIDA.test(nome) || nome.length < 3

/** "Oferta" só está em algumas linhas, e amanhã em outras; o nome, todas têm. */
function ehSelo({ elemento }: Pedaco, { elemento: dela, irmas }: Linha): boolean {
  const formaEm = (linha: Element, parte: Element) =>
    emVolta(parte, linha)
      .map(({ localName }) => localName)
      .join()
  const forma = formaEm(dela, elemento)
  return !irmas.every((irma) => pedacosDe(irma).some((pedaco) => formaEm(irma, pedaco.elemento) === forma))
}

/** De uma lista ou de uma tabela: as vizinhas iguais também têm uma coisa da mesma espécie. */
function linhaEm({ coisa }: Dita, iguais: Dita[], uso: Uso): Linha | undefined {
  const { faixaDe } = pagina()
  // Os horários de uma agenda são botões, e cada um é uma linha.
  const saoLinhas = uso === 'clicar' && iguais.some((outra) => outra.coisa.texto !== coisa.texto)
  for (const elemento of emVolta(coisa.elemento)) {
    const pai = paiDe(elemento)
    const [de, ate] = faixaDe(elemento)
    const soEla = ate - de === 1 && !saoLinhas && !elemento.matches(LINHAS)
    if (!pai || soEla) continue
    const irmas = [...filhosDe(pai)].filter(
      (outra): outra is Element =>
        outra instanceof Element &&
        outra.localName === elemento.localName &&
        dentroDe(faixaDe(outra), iguais).length > 0,
    )
    if (irmas.length > 1) return { elemento, irmas }
  }
  return undefined
}
