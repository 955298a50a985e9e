import { type AlvoDoPasso, escolhasDoDia, PONTAS, type Ponta, type Vez } from '#shared/receitas'
import { diaEm } from './calendarios'
import { coisasComo, comoCoisa, oQueE, TEXTO } from './coisas'
import { colunaDe } from './colunas'
import { comHoje, diaDaOpcao, oDia, semDatas } from './datas'
import { ehCampo, emVolta, TITULOS } from './elementos'
import { altoDaPagina, escolhidosPara, oQueMudouNoAlto } from './escolhidos'
import { caminhoNaLinha, dentroDe, linhaEm } from './linhas'
import { comOsNomes, daNome, nomear } from './nomes'
import { type Coisa, estaEm, pagina, pedacosDe, textoAVista, todos, type Uso } from './pagina'
import { ehOMesmo, semContagens, semOQueMuda } from './palavras'
import { escritoNoTitulo, titulosDe } from './titulos'

const ORDEM: Record<Ponta, number> = { primeira: 0, ultima: -1, penultima: -2 }

/** O de um calendário ou do alto da coluna. */
const diaDe = (coisa: Coisa, uso: Uso): string | undefined =>
  diaEm(coisa.elemento) ?? diaDaOpcao(uso === 'clicar' && !colunaDe(coisa) ? coisa.texto : colunaDe(coisa))

/** De um texto, que não tem espécie, o lugar na linha. */
const caminhoDe = (coisa: Coisa, oQue: string): string | undefined =>
  oQue === TEXTO && !colunaDe(coisa) ? caminhoNaLinha(coisa.elemento) : undefined

/** Onde ela está, com as palavras que a página mostra hoje. */
function situar(coisa: Coisa, uso: Uso) {
  const oQue = oQueE(coisa, uso)
  const todas = coisasComo(oQue, uso)
  const ela = todas.find(({ faixa }) => faixa[0] === coisa.faixa[0])
  if (!ela) return undefined
  const [dia, coluna, caminho] = [diaDe(ela, uso), colunaDe(ela), caminhoDe(ela, oQue)]
  const daColuna = todas.filter(
    (outra) =>
      diaDe(outra, uso) === dia && (dia || colunaDe(outra) === coluna) && caminhoDe(outra, oQue) === caminho,
  )
  // O que está escrito na linha é o nome dela.
  const linha = linhaEm(ela, daColuna, uso)
  const titulos = titulosDe(ela).filter((titulo) => !linha || !emVolta(titulo).includes(linha.elemento))
  const sob = titulos.map((titulo) => comoSeGrava(titulo, daColuna))
  const sobEles = daColuna.filter((outra) => estaSob(outra, sob))
  const nomeada = nomear(ela, sobEles, uso)
  const ehUnica = !nomeada.linha && sobEles.length === 1
  return { todas, ela, titulos, sob, ehUnica, ...nomeada, iguais: comOsNomes(sobEles, nomeada.rotulos) }
}

/** O título que está sobre todas só diz que a página é a mesma; o que está sobre algumas diz quais são. */
const comoSeGrava = (titulo: Element, iguais: Coisa[]): string =>
  iguais.every((outra) => titulosDe(outra).includes(titulo))
    ? semOQueMuda(escritoNoTitulo(titulo))
    : semContagens(comHoje(escritoNoTitulo(titulo)))

export function descrever(coisa: Coisa, usoDele: Uso): { alvo: AlvoDoPasso; serve: boolean } {
  const uso = usoDele === 'clicar' && ehCampo(coisa.elemento) ? 'digitar' : usoDele
  const oQue = oQueE(coisa, uso)
  const situada = situar(coisa, uso)
  if (!situada) return { alvo: { coisa: oQue }, serve: false }
  const { todas, ela, sob, ehUnica, iguais, rotulos } = situada
  const alvo: AlvoDoPasso = {
    coisa: iguais.length > 1 ? semOQueMuda(oQue) : semDatas(oQue),
    titulos: sob,
    coluna: (!diaDe(ela, uso) && colunaDe(ela)) || undefined,
    caminho: caminhoDe(ela, oQue),
    // Em volta do que é o único, muito muda sem que ele seja outro.
    rotulos: rotulos.map((nome) => (ehUnica ? { ...nome, texto: semOQueMuda(nome.texto) } : nome)),
    ...escolherPara(situada, uso),
    escolhidos: escolhidosPara(coisa.elemento),
    ...altoDaPagina(),
  }
  const [achada, outra] = achar(alvo, uso, todas).achadas
  return { alvo, serve: achada?.faixa[0] === coisa.faixa[0] && !outra }
}

/** Exatamente uma coisa deve caber em tudo o que se gravou. */
export function achar(alvo: AlvoDoPasso, uso: Uso, todas = coisasComo(alvo.coisa, uso)) {
  const { coisa, titulos = [], coluna = '', caminho, rotulos = [], qual = { linha: [] }, alto = [] } = alvo
  const mudou = todas.length === 0 && uso === 'clicar' ? oQueMudouNoAlto(coisa, alto) : undefined
  if (mudou) return { achadas: [comoCoisa(mudou)], faltou: [], unico: false }
  const dia = uso !== 'digitar' && 'dia' in qual ? oDia(qual.dia) : undefined
  const naColuna = todas.filter(
    (outra) =>
      estaSob(outra, titulos) &&
      (!caminho || caminhoDe(outra, coisa) === caminho) &&
      (dia ? diaDe(outra, uso)?.endsWith(dia) : !coluna || ehOMesmo(coluna, colunaDe(outra))),
  )
  const comRotulos = comOsNomes(naColuna, rotulos)
  const nomes = 'linha' in qual ? (qual.linha ?? []) : []
  const ditas =
    'ponta' in qual
      ? naPonta(comRotulos, qual.ponta, qual.vez, uso)
      : naVez(
          comOsNomes(comRotulos, nomes).filter((dita) => ehOMesmo(coisa, oQueE(dita, uso))),
          qual.vez,
        )
  // "Norte ▾" só é o "Norte" quando não há um.
  const exatas = ditas.length > 1 ? ditas.filter((dita) => dita.texto === coisa) : []
  // Sem nome ao lado, vale o título mais perto: sob um que não havia, o botão é de outra coisa.
  const acima = alvo.opcoes || rotulos.length > 0 ? '' : titulos[0]
  const achadas = (exatas.length === 1 ? exatas : ditas).filter(
    (dita) => !acima || ehOMesmo(acima, titulosDe(dita).map(escritoNoTitulo)[0] ?? ''),
  )
  const palavras = [...titulos, ...[...rotulos, ...nomes].map(({ texto }) => texto), coluna]
  // O botão está lá, e só mudou o que há ao lado.
  const unico = uso === 'clicar' && !alvo.opcoes && todas.length === 1
  return { achadas, unico, faltou: achadas.length > 0 ? [] : queFaltam(palavras) }
}

function queFaltam(nomes: string[]): string[] {
  const escritos = [...pagina().pedacos.map(({ texto }) => texto), ...todos(TITULOS).map(textoAVista)]
  return nomes.filter((nome) => nome && !escritos.some((texto) => ehOMesmo(nome, texto)))
}

/** Os títulos e as palavras da linha: quem a escolheu pelo lugar vê qual é a de hoje. */
export function lugarDe(coisa: Coisa, uso: Uso): string {
  const { ela, titulos = [], linha, grupo = [], rotulos = [] } = situar(coisa, uso) ?? {}
  const daLinha = linha && (!(ela && diaDe(ela, uso)) || colunaDe(ela)) ? pedacosDe(linha.elemento) : []
  const escritos = daLinha.filter(
    (pedaco) => !estaEm(pedaco.lugar, coisa.faixa) && daNome(pedaco, coisa, 'ler'),
  )
  const dela = [...escritos, ...grupo, ...(linha ? [] : rotulos)].map(({ texto }) => texto)
  const acima = titulos.map(escritoNoTitulo).toReversed()
  const onde = [escolhidosPara(coisa.elemento).join(' · '), ...acima, dela.join(' · '), colunaDe(coisa)]
  return onde.filter(Boolean).join(' › ')
}

const estaSob = (coisa: Coisa, gravados: string[]): boolean =>
  gravados.every((gravado) => titulosDe(coisa).some((titulo) => ehOMesmo(gravado, escritoNoTitulo(titulo))))

/** De duas que nada distingue. Se agora são três, já não se sabe qual era. */
const naVez = (ditas: Coisa[], vez: Vez | undefined): Coisa[] =>
  vez ? ditas.filter((_, i) => i + 1 === vez.numero && ditas.length === vez.de) : ditas

/** Acima do rodapé, que soma as outras. */
function naPonta(todas: Coisa[], ponta: Ponta, vez: Vez | undefined, uso: Uso): Coisa[] {
  const ditas = todas.filter(({ elemento }) => !elemento.closest('tfoot'))
  for (const dita of ponta === 'primeira' ? ditas : ditas.toReversed()) {
    const dela = ditas.length > 1 && linhaEm(dita, ditas, uso)?.irmas.at(ORDEM[ponta])
    if (dela) return naVez(dentroDe(dela, ditas), vez)
  }
  return vez ? naVez(ditas, vez) : ditas.slice(ORDEM[ponta]).slice(0, 1)
}

/** O que ele pode querer do que está em uma lista, em um calendário ou de que só o lugar diz qual é, e o palpite. */
function escolherPara(
  { ela, iguais, linha, rotulos, nomes }: NonNullable<ReturnType<typeof situar>>,
  uso: Uso,
): Pick<AlvoDoPasso, 'qual' | 'opcoes'> {
  const dia = diaDe(ela, uso)
  const naLinha = vezDe(ela, linha ? dentroDe(linha.elemento, iguais) : iguais)
  const peloNome = (linha: typeof rotulos) => ({ linha, vez: vezDe(ela, comOsNomes(iguais, linha)) })
  if (dia) {
    const opcoes = escolhasDoDia(dia, oDia('hoje'), peloNome(nomes[0] ?? []), colunaDe(ela) === '')
    return { qual: opcoes[0], opcoes }
  }
  if (!linha && !naLinha) return {}
  const dela = linha?.elemento ?? ela.elemento
  const irmas = linha?.irmas ?? iguais.map(({ elemento }) => elemento)
  const vez = linha && naLinha
  const pontas = PONTAS.filter(
    (ponta) =>
      irmas.at(ORDEM[ponta]) === dela &&
      (ponta !== 'penultima' || (pedacosDe(dela).length > 1 && irmas.length > 2)) &&
      naPonta(iguais, ponta, vez, uso)[0] === ela,
  ).map((ponta) => ({ ponta, vez }))
  const soPelaVez = !linha && uso !== 'ler' && nomes.length === 0
  const opcoes = soPelaVez ? [peloNome([])] : [...nomes.map(peloNome), ...pontas]
  // Em uma lista por data, o que ele quer costuma ser o mais novo.
  const temNome = uso !== 'ler' || nomes.some(([nome]) => nome && semDatas(nome.texto) === nome.texto)
  return { qual: temNome ? opcoes[0] : (pontas[0] ?? opcoes[0]), opcoes }
}

const vezDe = (ela: Coisa, iguais: Coisa[]): Vez | undefined =>
  iguais.length > 1 ? { numero: iguais.indexOf(ela) + 1, de: iguais.length } : undefined
