import { type AlvoDoPasso, escolhasDoDia, PONTAS, type Ponta, type Qual, type Vez } from '#shared/receitas'
import { diaEm } from './calendarios'
import { coisasComo, comoCoisa, oQueE, TEXTO, type Uso } from './coisas'
import { colunaDe } from './colunas'
import { comHoje, diaDaOpcao, oDia, semDatas } from './datas'
import { ehCampo, emVolta, filhosDe, paiDe, TITULOS } from './elementos'
import { altoDaPagina, escolhidosPara, oQueMudouNoAlto } from './escolhidos'
import { umaVez } from './memoria'
import { MEDIDA, mesmoFeitio, type Titulo, vizinhancaDe } from './nomes'
import { type Coisa, estaEm, type Pedaco, pagina, pedacosDe, textoAVista, todos } from './pagina'
import { ehOMesmo, especieDe, semContagens, semOQueMuda } from './palavras'

type Dita = ReturnType<typeof dizer>[number]
type Linha = { elemento: Element; irmas: Element[] }

/** Não é o que está ao lado que diz qual é. */
const COM_ROTULO = `a[href]:not([href$="#"]), option, label, input, select, textarea,
  [role="tab"], [role="radio"], [role="option"], [role="checkbox"], [role="switch"]`
const ORDEM: Record<Ponta, number> = { primeira: 0, ultima: -1, penultima: -2 }

/** O que se diz de cada coisa, igual ao gravar, ao procurar e ao mostrar. */
function dizer(oQue: string, uso: Uso) {
  const coisas = coisasComo(oQue, uso)
  // Clicado ou preenchido, um campo é o mesmo campo.
  const saoBotoes = uso === 'clicar' && !coisas.every(({ elemento }) => ehCampo(elemento))
  const diferem = new Set(coisas.map(({ texto }) => texto)).size > 1
  const vizinhanca = vizinhancaDe(coisas, saoBotoes)
  // Em uma tabela comprida, olhar em volta de todas demora.
  const titulos = umaVez(vizinhanca.titulos)
  const coluna = umaVez(colunaDe)
  // O de um calendário ou do alto da coluna.
  const dia = umaVez(
    (coisa: Coisa) =>
      diaEm(coisa.elemento) ?? diaDaOpcao(saoBotoes && !coluna(coisa) ? coisa.texto : coluna(coisa)),
  )
  // O que está escrito no botão que os vizinhos não repetem diz qual é ele.
  const nomes = umaVez((coisa: Coisa) => [
    ...(saoBotoes && diferem ? [pedacosDe(coisa.elemento)] : []),
    ...vizinhanca.nomes(coisa),
  ])
  return coisas.map((coisa) => ({
    coisa,
    titulos: () => titulos(coisa),
    coluna: () => coluna(coisa),
    dia: () => dia(coisa),
    nomes: () => nomes(coisa),
  }))
}

/** Onde ela está, com as palavras que a página mostra hoje, e o que a distingue das iguais. */
function situar(coisa: Coisa, uso: Uso) {
  const todas = dizer(oQueE(coisa, uso), uso)
  const ela = todas.find((outra) => outra.coisa.faixa[0] === coisa.faixa[0])
  if (!ela) return undefined
  const [dia, coluna] = [ela.dia(), ela.coluna()]
  const daColuna = todas.filter((outra) => outra.dia() === dia && (dia || outra.coluna() === coluna))
  const linha = linhaEm(ela, daColuna, uso)
  // O que está escrito na linha é o nome dela.
  const titulos = ela.titulos().filter(({ onde }) => !estaNa(linha, onde))
  const sob = titulos.map((titulo) => comoSeGrava(titulo, daColuna))
  const iguais = daColuna.filter((outra) => estaSob(outra, sob))
  return { todas, ela, titulos, sob, iguais, linha, ...distinguir(ela, iguais, linha, uso) }
}

/** O título que está sobre todas só diz que a página é a mesma; o que está sobre algumas diz quais são. */
const comoSeGrava = ({ titulo, texto }: Titulo, iguais: Dita[]): string =>
  iguais.every(({ titulos }) => titulos().some((outro) => outro.titulo === titulo))
    ? semOQueMuda(texto)
    : semContagens(comHoje(texto))

export function descrever(coisa: Coisa, usoDele: Uso): { alvo: AlvoDoPasso; serve: boolean } {
  const uso = usoDele === 'clicar' && ehCampo(coisa.elemento) ? 'digitar' : usoDele
  const oQue = oQueE(coisa, uso)
  const situada = situar(coisa, uso)
  if (!situada) return { alvo: { coisa: oQue }, serve: false }
  const { todas, ela, sob, iguais, nomes, outros, gravar } = situada
  const opcoes = opcoesPara(situada, uso)
  const alvo: AlvoDoPasso = {
    coisa: iguais.length > 1 ? semOQueMuda(oQue) : semDatas(oQue),
    titulos: sob,
    coluna: (!ela.dia() && ela.coluna()) || undefined,
    depois: oQue === TEXTO && !ela.coluna() ? depoisDe(coisa) : undefined,
    qual: opcoes ? opcoes[0] : { linha: nomes.map(gravar) },
    opcoes,
    perto: outros.map(gravar),
    escolhidos: escolhidosPara(coisa.elemento),
    alto: altoDaPagina(),
  }
  const [achada, outra] = achar(alvo, uso, todas).achadas
  return { alvo, serve: alvo.qual !== undefined && achada?.faixa[0] === coisa.faixa[0] && !outra }
}

/** As palavras seguintes: no dia em que o texto está vazio, não são elas o valor. */
function depoisDe({ texto, faixa }: Coisa): string | undefined {
  const seguinte = pagina().pedacos[faixa[1]]?.texto ?? ''
  return especieDe(seguinte) === 'texto' && !ehOMesmo(seguinte, texto) ? seguinte : undefined
}

/** Exatamente uma coisa deve caber em tudo o que se gravou. */
export function achar(alvo: AlvoDoPasso, uso: Uso, todas = dizer(alvo.coisa, uso)) {
  const { coisa, titulos = [], coluna = '', depois, qual = { linha: [] }, perto = [], alto = [] } = alvo
  const mudou = todas.length === 0 && uso === 'clicar' ? oQueMudouNoAlto(coisa, alto) : undefined
  if (mudou) return { achadas: [comoCoisa(mudou)], faltou: [] }
  const dia = uso !== 'digitar' && 'dia' in qual ? oDia(qual.dia) : undefined
  const naColuna = todas.filter(
    (outra) =>
      estaSob(outra, titulos) &&
      (dia ? outra.dia()?.endsWith(dia) : !coluna || ehOMesmo(coluna, outra.coluna())),
  )
  const nomes = 'linha' in qual ? (qual.linha ?? []) : []
  const ditas =
    'ponta' in qual
      ? naPonta(naColuna, qual.ponta, qual.vez, uso)
      : naVez(
          comOsNomes(naColuna, nomes).filter((dita) => ehOMesmo(coisa, oQueE(dita.coisa, uso))),
          qual.vez,
        )
  // "Norte ▾" só é o "Norte" quando não há um.
  const exatas = ditas.length > 1 ? ditas.filter((dita) => dita.coisa.texto === coisa) : []
  // Sem nome ao lado, vale o título mais perto: sob um que não havia, o botão é de outra coisa.
  const acima = alvo.opcoes || nomes.length > 0 ? '' : titulos[0]
  const achadas = (exatas.length === 1 ? exatas : pelasOutras(ditas, perto))
    .filter((dita) => !acima || ehOMesmo(acima, dita.titulos()[0]?.texto ?? ''))
    .flatMap((dita) => (depois && ehOMesmo(depois, dita.coisa.texto) ? [] : dita.coisa))
  return { achadas, faltou: achadas.length > 0 ? [] : queFaltam([...titulos, ...nomes, coluna]) }
}

/** Entre várias, é a que também tem as outras palavras gravadas. Uma que nenhuma tem podia ser a que dizia qual é. */
function pelasOutras(ditas: Dita[], palavras: string[]): Dita[] {
  let restam = ditas
  for (const palavra of palavras) if (restam.length > 1) restam = comOsNomes(restam, [palavra])
  return restam.length === 1 ? restam : ditas
}

function queFaltam(nomes: string[]): string[] {
  const escritos = [...pagina().pedacos.map(({ texto }) => texto), ...todos(TITULOS).map(textoAVista)]
  return nomes.filter((nome) => nome && !escritos.some((texto) => ehOMesmo(nome, texto)))
}

export function lugarDe(coisa: Coisa): string {
  const { titulos = [], nomes = [], linha } = situar(coisa, 'ler') ?? {}
  const acima = titulos.map(({ texto }) => texto).toReversed()
  // De outra embalagem, o preço é outro.
  const medidas = pedacosDe(linha?.elemento ?? coisa.elemento).filter(({ texto }) => MEDIDA.test(texto))
  const dela = [...new Set([...nomes, ...medidas.map(({ texto }) => texto)])].join(' · ')
  const onde = [escolhidosPara(coisa.elemento).join(' · '), ...acima, dela, colunaDe(coisa)]
  return onde.filter(Boolean).join(' › ') || textoAVista(linha?.elemento ?? coisa.elemento)
}

const estaSob = ({ titulos }: Dita, gravados: string[]): boolean =>
  gravados.every((gravado) => titulos().some(({ texto }) => ehOMesmo(gravado, texto)))

/** O nome mais perto tem de estar: sem ele, o último "Pagar" da página pagaria outro fornecedor. */
function comOsNomes(ditas: Dita[], nomes: string[]): Dita[] {
  if (nomes.length === 0) return ditas
  const tem = (escritos: { texto: string }[], nome: string) =>
    escritos.some(({ texto }) => ehOMesmo(nome, texto))
  // Um título que está sobre todas não é o nome de nenhuma.
  const titulos = new Set(ditas.map((dita) => dita.titulos()[0]?.titulo))
  const dizem = titulos.size > 1 || ditas.length === 1
  return ditas.filter((dita) => {
    const [perto = [], ...longe] = dita.nomes()
    const maisPerto = [...perto, ...(dizem ? dita.titulos().slice(0, 1) : [])]
    const todos = [...maisPerto, ...longe.flat()]
    return nomes.some((nome) => tem(maisPerto, nome)) && nomes.every((nome) => tem(todos, nome))
  })
}

/** De duas que nada distingue. Se agora são três, já não se sabe qual era. */
function naVez(ditas: Dita[], vez: Vez | undefined): Dita[] {
  if (!vez) return ditas
  return ditas.length === vez.de ? ditas.slice(vez.numero - 1, vez.numero) : []
}

/** Acima do rodapé, que soma as outras. */
function naPonta(todas: Dita[], ponta: Ponta, vez: Vez | undefined, uso: Uso): Dita[] {
  const ditas = todas.filter(({ coisa }) => !coisa.elemento.closest('tfoot'))
  for (const dita of ponta === 'primeira' ? ditas : ditas.toReversed()) {
    const dela = ditas.length > 1 && linhaEm(dita, ditas, uso)?.irmas.at(ORDEM[ponta])
    if (dela) return naVez(dentroDe(dela, ditas), vez)
  }
  return ditas.slice(ORDEM[ponta]).slice(0, 1)
}

const estaNa = (linha: Linha | undefined, lugar: number): boolean =>
  linha !== undefined && estaEm(lugar, pagina().faixaDe(linha.elemento))

function dentroDe(caixa: Element, ditas: Dita[]): Dita[] {
  const faixa = pagina().faixaDe(caixa)
  return ditas.filter(({ coisa }) => estaEm(coisa.faixa[0], faixa))
}

/** De uma lista ou de uma tabela: as irmãs também têm uma das coisas ou, se só ela tem, são do mesmo feitio. */
function linhaEm({ coisa }: Dita, iguais: Dita[], uso: Uso): Linha | undefined {
  // Os horários de uma agenda são botões, e cada um é uma linha.
  const saoLinhas = uso === 'clicar' && iguais.some((outra) => outra.coisa.texto !== coisa.texto)
  for (const elemento of emVolta(coisa.elemento)) {
    if (pedacosDe(elemento).length === 1 && !saoLinhas) continue
    const irmas = [...filhosDe(paiDe(elemento) ?? elemento)].filter(
      (irma): irma is Element =>
        irma instanceof Element &&
        irma.localName === elemento.localName &&
        (iguais.length > 1
          ? dentroDe(irma, iguais).length > 0
          : irma === elemento || (mesmoFeitio(irma, elemento) && pedacosDe(irma).length > 1)),
    )
    if (irmas.length > 1) return { elemento, irmas }
  }
  return undefined
}

/** O mais perto e, do resto, só o que falta para sobrar ela. */
function distinguir(ela: Dita, iguais: Dita[], linha: Linha | undefined, uso: Uso) {
  // Em volta do que é o único, e fora de uma lista, muito muda sem que ele seja outro.
  const gravar = linha || iguais.length > 1 ? String : semOQueMuda
  const escritos = nomesPorOrdem(ela, linha)
  // "Pix" diz o que é; "Pagar", não diz a quem.
  const bastaPorSi =
    ela.dia() !== undefined ||
    (ela.coisa.elemento.matches(COM_ROTULO) && !oQueE(ela.coisa, uso).startsWith('('))
  const escolhidos: string[] = []
  // "2 L" não diz de quê.
  const semNome = () => escolhidos.every((nome) => MEDIDA.test(nome))
  let restam = iguais
  for (const nome of escritos) {
    if (restam.length === 1 && (!semNome() || bastaPorSi)) break
    const comEle = comOsNomes(iguais, [...escolhidos, nome].map(gravar))
    const basta = comEle.length < restam.length || (semNome() && /\p{L}/u.test(gravar(nome)))
    if (comEle.length === 0 || !basta) continue
    escolhidos.push(nome)
    restam = comEle
  }
  const daLinha = ela.nomes().flatMap((nivel) => nivel.filter(({ lugar }) => estaNa(linha, lugar)))
  // Se só a linha dela tem a coisa, nada mostra o que a distingue: vale tudo o que está escrito nela, menos os valores.
  const valem = daLinha.filter(
    ({ texto: nome }) =>
      (uso === 'clicar' && MEDIDA.test(nome)) ||
      (iguais.length === 1 && !['dinheiro', 'data'].includes(especieDe(nome))),
  )
  const nomes = [...new Set([...escolhidos, ...valem.map(({ texto: nome }) => nome)])]
  const outros = escritos.filter((nome) => !nomes.includes(nome) && quantoDiz(nome) > 1)
  return { nomes, outros, gravar, restam }
}

/** O que ele pode querer do que está em uma lista, em um calendário ou de que só o lugar diz qual é. */
function opcoesPara(
  { ela, iguais, linha, nomes, restam }: NonNullable<ReturnType<typeof situar>>,
  uso: Uso,
): Qual[] | undefined {
  const vez = vezDe(ela, restam)
  const dia = ela.dia()
  if (dia) return escolhasDoDia(dia, oDia('hoje'), { linha: nomes, vez }, ela.coluna() === '')
  if (!linha && !vez) return undefined
  const peloNome =
    restam.length < iguais.length || !vez || (!linha && uso !== 'ler') ? [{ linha: nomes, vez }] : []
  const dela = linha?.elemento ?? ela.coisa.elemento
  const irmas = linha?.irmas ?? iguais.map(({ coisa }) => coisa.elemento)
  const naLinha = vezDe(ela, dentroDe(dela, iguais))
  const pontas = PONTAS.filter(
    (ponta) =>
      irmas.at(ORDEM[ponta]) === dela &&
      (ponta !== 'penultima' || (pedacosDe(dela).length > 1 && irmas.length > 2)) &&
      naPonta(iguais, ponta, naLinha, uso)[0] === ela,
  ).map((ponta) => ({ ponta, vez: naLinha }))
  // Em uma lista por data, o que ele quer costuma ser o mais novo.
  const aPonta = uso === 'ler' && nomes.every((nome) => especieDe(nome) === 'data' && !/:/.test(nome))
  return aPonta ? [...pontas, ...peloNome] : [...peloNome, ...pontas]
}

function vezDe(ela: Dita, iguais: Dita[]): Vez | undefined {
  return iguais.length > 1 ? { numero: iguais.indexOf(ela) + 1, de: iguais.length } : undefined
}

/** "Ana" diz mais que "09:00". */
function nomesPorOrdem({ nomes, titulos }: Dita, linha: Linha | undefined): string[] {
  const dela = titulos().flatMap(({ onde, texto }) => (estaNa(linha, onde) ? texto : []))
  const selos = linha ? selosDa(linha) : []
  const diz = (pedaco: Pedaco) => quantoDiz(pedaco.texto) - (selos.includes(pedaco) ? 3 : 0)
  const emVoltaDela = nomes().flatMap((nivel) =>
    nivel.toSorted((um, outro) => diz(outro) - diz(um)).flatMap(({ texto }) => texto || []),
  )
  return [...dela, ...emVoltaDela]
}

/** "Oferta" só está em algumas linhas, e amanhã em outras; o nome, todas têm. */
function selosDa({ elemento, irmas }: Linha): Pedaco[] {
  const formaEm = (linha: Element) => (pedaco: Pedaco) =>
    String(emVolta(pedaco.elemento, linha).map(({ localName }) => localName))
  const formas = irmas.map((irma) => new Set(pedacosDe(irma).map(formaEm(irma))))
  return pedacosDe(elemento).filter((pedaco) => !formas.every((dela) => dela.has(formaEm(elemento)(pedaco))))
}

/** Menos que um nome dizem uma hora e uma medida; menos ainda, um valor. */
const quantoDiz = (nome: string): number =>
  especieDe(nome) === 'data' || MEDIDA.test(nome) ? 1 : especieDe(nome) === 'texto' ? 2 : 0
