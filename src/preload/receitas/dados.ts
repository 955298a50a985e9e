import type { DadoDaLinha } from '#shared/receitas'
import { colunaDe } from './colunas'
import { dataQueDistingue } from './datas'
import { type Ancora, type Linha, linhasEmVolta, pedacosDe } from './linhas'
import { chaveDoNome, semValores } from './nomes'
import { ehOMesmoTrecho, trechosDe } from './trechos'
import { FORMAS, type Valor, valoresDe } from './valores'
import { titulosAcimaDe, vizinhoDe } from './vizinhos'

const DE_OUTRA_LISTA =
  /\b(pag|quitad|liquidad|cancelad|encerrad|estornad|arquivad|finalizad|concluid)[oa]s\b|\b(anteriores|historico)\b/

/** Com um dado que se procura, só interessa saber se este é ele. */
export function descreverDado(valor: Valor, procurado?: DadoDaLinha): DadoDaLinha {
  const { trecho, forma, rotulo } = valor
  const procurados = procurado && { nomes: procurado.linhas[0] ?? [], colunas: procurado.colunasDosNomes }
  const linhas = linhasEmVolta(ancoraDe(valor), procurados)
  const [linha] = linhas
  const [secao] = titulosAcimaDe(trecho.dono)
  if (!linha) {
    const nome = rotulo || vizinhoDe(trecho, [document.body])
    return { linhas: [[nome]], coluna: '', colunasDosNomes: [''], forma, vez: 1, de: 1, vizinho: '', secao }
  }
  const { partes, nomes, colunas } = linha
  const colunaERotulo = (outro: Valor) =>
    [colunaDe(outro.trecho.dono, partes), nomes.includes(outro.rotulo) ? '' : outro.rotulo]
      .filter(Boolean)
      .join(' ')
  const coluna = colunaERotulo(valor)
  const vizinho = coluna || partes.some((parte) => parte.matches('tr')) ? '' : vizinhoNaLinha(valor, linha)
  const iguais = valoresDe(partes, forma).filter(
    (outro) => colunaERotulo(outro) === coluna && (!vizinho || vizinhoNaLinha(outro, linha) === vizinho),
  )
  return {
    linhas: linhas.map((outra) => outra.nomes),
    coluna,
    colunasDosNomes: colunas,
    forma,
    vez: iguais.findIndex((outro) => ehOMesmo(outro, valor)) + 1,
    de: iguais.length,
    vizinho,
    secao,
  }
}

/** Mais de um, quando a página tem linhas que não se distinguem. */
export function acharDados(dado: DadoDaLinha, sobQualquerTitulo = false): Valor[] {
  const { tambem } = dado
  const formas = FORMAS.filter(
    (forma) => forma === dado.forma || (ehDeOutraVersao(dado) && forma === 'decimal'),
  )
  const achados = formas
    .flatMap((forma) => valoresDe([document.body], forma))
    .filter((valor) => ehEle(valor, dado))
    .filter(({ trecho }) => sobQualquerTitulo || estaNaSecao(titulosAcimaDe(trecho.dono), dado))
    .filter((valor) => !tambem || nomesEmVolta(valor).includes(chaveDoNome(tambem)))
  // Há página que mostra o mesmo preço de novo em uma barra que acompanha a leitura.
  return achados.filter(({ texto }, i) => achados.findIndex((outro) => outro.texto === texto) === i)
}

/** O que ainda há na página do dado que não se achou. */
export function porQueSumiu(dado: DadoDaLinha): 'sem-linha' | 'sem-valor' | 'outro-titulo' {
  if (acharDados(dado, true).length > 0) return 'outro-titulo'
  const escritos = trechosDe([document.body]).map(({ texto }) => chaveDoNome(semValores(texto)))
  const nomes = dado.linhas.flat().filter(Boolean).map(chaveDoNome)
  // Com uma seção em volta, a linha de mesmo nome pode ser de outra.
  const estaLa =
    dado.linhas.length === 1 && nomes.length > 0 && nomes.every((nome) => escritos.includes(nome))
  return estaLa ? 'sem-valor' : 'sem-linha'
}

/** Com o que a linha dele tem e as de mesmo nome não têm. */
export function distinguir(valor: Valor, dado: DadoDaLinha): DadoDaLinha {
  const outros = acharDados(dado).filter((achado) => !ehOMesmo(achado, valor))
  if (outros.length === 0) return dado
  const deles = outros.flatMap(nomesEmVolta)
  return { ...dado, tambem: nomesEmVolta(valor).find((nome) => !deles.includes(nome)) }
}

const ehOMesmo = (um: Valor, outro: Valor): boolean =>
  ehOMesmoTrecho(um.trecho, outro.trecho) && um.inicio === outro.inicio && um.fim === outro.fim

function ehEle(valor: Valor, dado: DadoDaLinha): boolean {
  const outro = descreverDado(valor, dado)
  return (
    comparavel(outro) === comparavel(dado) &&
    (ehDeOutraVersao(dado) || chaveDoNome(outro.vizinho ?? '') === chaveDoNome(dado.vizinho ?? ''))
  )
}

/** A mesma conta, quando paga, passa para outra lista. */
function estaNaSecao(titulos: string[], { secao, vizinho }: DadoDaLinha): boolean {
  if (secao && !titulos.includes(secao)) return false
  const maisPerto = secao ? titulos.slice(0, titulos.indexOf(secao)) : titulos
  return vizinho === undefined || !maisPerto.some((titulo) => DE_OUTRA_LISTA.test(titulo))
}

/** Antes, um preço sem a moeda tinha a mesma forma, e só contavam a linha e a coluna. */
const ehDeOutraVersao = ({ forma, vizinho }: DadoDaLinha): boolean =>
  forma === 'preço' && vizinho === undefined

const comparavel = ({ linhas, coluna, vez, de }: DadoDaLinha): string =>
  JSON.stringify([linhas.map((nomes) => nomes.map(semPreposicoes)), chaveDoNome(coluna), vez, de])

/** "Saldo da cantina" e "Saldo na cantina". */
const semPreposicoes = (nome: string): string => chaveDoNome(nome).replace(/ (d|n)[eoa]s?(?= )| em(?= )/g, '')

const ancoraDe = ({ trecho, forma, rotulo, comeco }: Valor): Ancora => ({
  dono: trecho.dono,
  proprio: trecho.nos.map(({ no }) => no),
  rotulo: comeco || rotulo,
  temOutro: (linha) => valoresDe([linha], forma).length > 0,
  nomeDaData: dataQueDistingue,
})

function vizinhoNaLinha({ trecho }: Valor, { partes, nomes }: Linha): string {
  const vizinho = vizinhoDe(trecho, partes)
  return nomes.includes(vizinho) ? '' : vizinho
}

function nomesEmVolta(valor: Valor): string[] {
  const ancora = ancoraDe(valor)
  const [linha] = linhasEmVolta(ancora)
  return pedacosDe(linha?.partes ?? [], ancora.proprio).flatMap(({ nome }) => chaveDoNome(nome) || [])
}
