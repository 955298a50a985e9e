import type { DadoDaLinha } from '#shared/receitas'
import { chaveDoNome, semValores } from './nomes'
import { textoAVista } from './trechos'
import { titulosAcimaDe } from './vizinhos'

const FORMA = 'tabela'

/** Uma tabela inteira se reconhece pelos títulos das colunas: as linhas mudam todo dia. */
export function descreverTabela(tabela: HTMLTableElement): DadoDaLinha {
  const [secao] = titulosAcimaDe(tabela)
  return { linhas: [titulosDe(tabela)], coluna: '', colunasDosNomes: [], forma: FORMA, vez: 1, de: 1, secao }
}

export function acharTabelas({ linhas: [titulos = []], secao }: DadoDaLinha): Element[] {
  const tabelas = [...document.querySelectorAll('table')].filter((tabela) => tabela.checkVisibility())
  return tabelas.filter((tabela) => {
    const deHoje = titulosDe(tabela).map(chaveDoNome)
    const osMesmos = titulos.every((titulo) => deHoje.includes(chaveDoNome(titulo)))
    return osMesmos && (!secao || titulosAcimaDe(tabela).includes(secao))
  })
}

function titulosDe({ caption, rows }: HTMLTableElement): string[] {
  const doAlto = [...rows].find(({ cells }) => cells.length > 1)
  const titulos = [...(doAlto?.cells ?? [])].map((celula) => semValores(textoAVista(celula)))
  const temTitulos = doAlto?.querySelector('th') || titulos.every((titulo) => !/\d/.test(titulo))
  return [semValores(caption?.textContent ?? ''), ...(temTitulos ? titulos : [])].filter(Boolean)
}
