import type { DadoDaLinha } from '#shared/receitas'
import { chaveDoNome, formaDe, osDaForma, pedacosDe, rotuloDoPreco } from './a-vista'
import { colunaDe } from './colunas'
import { linhasEmVolta } from './linhas'

/** Com um dado que se procura, só interessa saber se este é ele. */
export function descreverDado(elemento: Element, procurado?: DadoDaLinha): DadoDaLinha | null {
  const forma = formaDe(elemento)
  const procurados = procurado && { nomes: procurado.linhas[0] ?? [], colunas: procurado.colunasDosNomes }
  const linhas = linhasEmVolta(elemento, forma, procurados)
  const [linha] = linhas
  if (!linha) return null
  const { partes, colunas } = linha
  const colunaERotulo = (preco: Element) =>
    [colunaDe(preco, partes), rotuloDoPreco(preco, forma)].filter(Boolean).join(' ')
  const coluna = colunaERotulo(elemento)
  const iguais = partes
    .flatMap((parte) => osDaForma(parte, forma))
    .filter((outro) => colunaERotulo(outro) === coluna)
  return {
    linhas: linhas.map(({ nomes }) => nomes),
    coluna,
    colunasDosNomes: colunas,
    forma,
    vez: iguais.indexOf(elemento) + 1,
    de: iguais.length,
  }
}

/** Mais de um, quando a página tem linhas que não se distinguem. */
export function acharDados(dado: DadoDaLinha): Element[] {
  const { tambem } = dado
  return osDaForma(document.body, dado.forma).filter((elemento) => {
    const outro = descreverDado(elemento, dado)
    const ehEle = outro && comparavel(outro) === comparavel(dado)
    return ehEle && (!tambem || nomesEmVolta(elemento).includes(chaveDoNome(tambem)))
  })
}

/** Com o que a linha dele tem e as de mesmo nome não têm. */
export function distinguir(elemento: Element, dado: DadoDaLinha): DadoDaLinha {
  const outros = acharDados(dado).filter((achado) => achado !== elemento)
  if (outros.length === 0) return dado
  const deles = outros.flatMap(nomesEmVolta)
  return { ...dado, tambem: nomesEmVolta(elemento).find((nome) => !deles.includes(nome)) }
}

const comparavel = ({ linhas, coluna, forma, vez, de }: DadoDaLinha): string =>
  JSON.stringify([linhas.map((nomes) => nomes.map(chaveDoNome)), chaveDoNome(coluna), forma, vez, de])

function nomesEmVolta(elemento: Element): string[] {
  const [linha] = linhasEmVolta(elemento, formaDe(elemento))
  return pedacosDe(linha?.partes ?? [], [elemento]).flatMap(({ nome }) => chaveDoNome(nome) || [])
}
