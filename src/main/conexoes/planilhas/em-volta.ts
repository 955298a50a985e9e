import { aosPoucos, comFolego } from '#main/base/aos-poucos'
import { tabelaDa, type Visao } from './colunas'
import { cheiasEm, type Duvidas, ehTitulo, ehTotal } from './duvidas'
import type { Achadas } from './filtro'
import { type Linha, textoDa } from './grade'
import { numeroDa } from './numeros'

export type EmVolta = {
  /** As que vêm logo depois de uma delas sem dizer de quem são. */
  abaixo: Linha[]
  /** O que só está escrito acima de uma delas, como "Cliente: 1001 - Mercado Sol". */
  titulos: Map<Linha, Linha[]>
}

/**
 * Em muito livro, o dia ou o nome só está na primeira linha de cada um, e vale para as de baixo. O que se repete é outra
 * coisa, como uma marca no que já foi pago; e um número maior que um dia, o código de cada linha.
 */
export async function completarComADeCima(visao: Visao): Promise<void> {
  const comecos = visao.linhas.map((linha) => textoDa(linha, 0).trim()).filter(Boolean)
  const temCodigo = comecos.some((comeco) => (numeroDa(comeco) ?? 0) > 31)
  if (temCodigo || comecos.length < 2 || new Set(comecos).size * 2 <= comecos.length) return
  visao.deCima = new Map()
  let acima: Linha = []
  await aosPoucos(visao.linhas, (linha) => {
    const [primeira = 0, ...outras] = cheiasEm(linha, tabelaDa(visao, 0))
    const temTexto = [primeira, ...outras].some((coluna) => numeroDa(linha[coluna] ?? '') === undefined)
    if (acima.length > 0 && primeira > 0 && outras.length > 0 && temTexto) {
      linha.splice(0, primeira, ...acima.slice(0, primeira))
      visao.deCima?.set(linha, primeira)
    }
    if (textoDa(linha, 0).trim()) acima = linha
    return []
  })
}

/** Muito relatório só escreve o nome na primeira linha de cada um, ou em uma linha acima das dele. */
export async function olharEmVolta(visao: Visao, achadas: Achadas, duvidas: Duvidas): Promise<EmVolta> {
  const { tabela, ondeCasa } = achadas
  const procuradas = new Set(achadas.linhas)
  const emVolta: EmVolta = { abaixo: [], titulos: new Map() }
  let nome = { coluna: -1, sozinho: false }
  let acima: Linha[] = []
  let seguidos = false
  for await (const linha of comFolego(visao.linhas)) {
    const escolhida = procuradas.has(linha)
    const cheias = cheiasEm(linha, tabela)
    const titulo = ehTitulo(linha, tabela, cheias)
    const total = ehTotal(duvidas.get(linha)) && !titulo
    // "Cliente:" em uma célula, e o nome dele em outra.
    const rotulo = textoDa(linha, cheias[0] ?? 0).endsWith(':')

    if (escolhida || total) {
      if (escolhida) emVolta.titulos.set(linha, acima)
      acima = []
    } else if (titulo || rotulo) acima = seguidos ? [...acima, linha] : [linha]
    seguidos = titulo || rotulo

    const semNome = nome.sozinho ? !titulo : (cheias[0] ?? -1) > nome.coluna
    if (nome.coluna >= 0 && semNome && !total) emVolta.abaixo.push(linha)
    else nome = { coluna: escolhida ? ondeCasa(linha) : -1, sozinho: titulo }
  }
  return emVolta
}
