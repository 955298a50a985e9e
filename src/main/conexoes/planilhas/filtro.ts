import { type Folego, novoFolego } from '#main/base/aos-poucos'
import { digitosDoNumero, formasDoMesmoNumero } from '#main/base/chats'
import { destinoDeEnvio } from '#main/base/destinatario'
import type { Visao } from './colunas'
import { chaveDeComparacao } from './comparacao'
import type { Linha } from './grade'

export type Filtro = {
  /** Em qualquer célula visível; vazio não filtra. */
  procurar: string
  /** Vazia não filtra; senão, a célula dela tem de ser `igualA`. */
  coluna: string
  igualA: string
  /** `igualA` é um telefone, e a célula com ele conta do jeito que estiver escrita. */
  comoTelefone?: boolean
  /** Zero ou menos: o teto da própria planilha. */
  linhas: number
}

const ENTRE_TELEFONES = /[/;,|\n]| (?:e|ou) /i

type Filtradas = { ok: true; linhas: Linha[] } | { ok: false; recusa: string }

/** As primeiras `quantas` que casam. */
export async function filtrarLinhas(visao: Visao, filtro: Filtro, quantas: number): Promise<Filtradas> {
  const { coluna } = filtro
  const indice = visao.colunas.map(chaveDeComparacao).indexOf(chaveDeComparacao(coluna))
  const igualA = chaveDeComparacao(filtro.igualA)
  const procurar = chaveDeComparacao(filtro.procurar)
  if (coluna && indice < 0) return { ok: false, recusa: colunaQueNaoExiste(coluna, visao) }
  // Pela chave: um acento solto também é vazio, e traria toda linha com essa célula em branco.
  if (coluna && !igualA) return { ok: false, recusa: `você informou a coluna "${coluna}" e não o valor` }

  const formas = filtro.comoTelefone && formasDoMesmoNumero(filtro.igualA)
  const naCelula = (celula: string) =>
    formas ? temUmDosTelefones(celula, formas) : chaveDeComparacao(celula) === igualA
  const linhas: Linha[] = []
  const folego = novoFolego()
  for (const linha of visao.linhas) {
    if (folego.acabou()) await folego.tomar()
    if (coluna && !naCelula(linha.at(indice) ?? '')) continue
    if (procurar && !(await contem(linha, procurar, folego))) continue
    if (linhas.push(linha) === quantas) break
  }
  return { ok: true, linhas }
}

export function descreverBuscaVazia({ colunas, linhas }: Visao, filtro: Filtro): string {
  return `${oQueNaoHa(filtro)} (a planilha tem ${linhas.length} linha(s) e as colunas: ${colunas.join(', ')})`
}

/** Quem leu só um pedaço não pode dizer que a linha não está no arquivo. */
export function buscaVaziaEmUmPedaco(nome: string, { colunas, linhas }: Visao, filtro: Filtro): string {
  return `A planilha "${nome}" é maior do que eu consigo ler, então só procurei em uma PARTE dela (${linhas.length} linha(s), com as colunas: ${colunas.join(', ')}). Nessa parte: ${oQueNaoHa(filtro)}. O dado pode estar no que eu não li: NÃO diga que ele não existe. Use avisar_gestor pedindo que ele divida a planilha ou confira no arquivo.`
}

const colunaQueNaoExiste = (coluna: string, { colunas }: Visao): string =>
  `a coluna "${coluna}" não existe nesta planilha (as que você pode usar são: ${colunas.join(', ')})`

/** De dois telefones na célula, cada um conta sozinho: o que veio sem DDD não é de ninguém. */
const temUmDosTelefones = (celula: string, formas: string[]): boolean =>
  celula.split(ENTRE_TELEFONES).some((escrito) => formas.includes(telefoneEscrito(escrito)))

function telefoneEscrito(escrito: string): string {
  const numero = destinoDeEnvio(escrito)
  // O "+" diz que o país já está ali: "+55 99000-0001" não tem DDD, e não é de quem mora no DDD 55.
  if (escrito.includes('+')) return numero && digitosDoNumero(escrito).replace(/^550+/, '55')
  // Um CPF e um telefone com ramal têm a conta de dígitos de outro telefone, mas não acabam em quatro juntos.
  return numero && /\d{4}\D*$/.test(escrito) ? numero : ''
}

async function contem(linha: Linha, procurar: string, folego: Folego): Promise<boolean> {
  for (const texto of linha.values()) {
    if (texto && chaveDeComparacao(texto).includes(procurar)) return true
    if (folego.acabou()) await folego.tomar()
  }
  return false
}

function oQueNaoHa({ coluna, igualA, procurar }: Filtro): string {
  const partes = [
    coluna && `nenhuma linha com ${coluna} = "${igualA}"`,
    procurar && `nenhuma linha contendo "${procurar}"`,
  ]
  return partes.filter(Boolean).join(' e ') || 'ela não tem nenhuma linha de dado'
}
