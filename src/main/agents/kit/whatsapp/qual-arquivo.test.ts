import { expect, test } from 'vitest'
import { type ArquivoDaConversa, qualArquivoEleDisse } from './qual-arquivo'

const DE_ALGUEM = new Set(['ana', 'olga', 'marcio', 'josefa'])
const arquivo = (nome: string, vez: number, recente = false): ArquivoDaConversa => ({
  caminho: nome,
  nome,
  vez,
  recente,
})
const JASMIM = arquivo('Preços jasmim 2027.csv', 1)
const COROAS = arquivo('Tabela coroas.csv', 2)
const FOTO = arquivo('IMG_2031.jpg', 3)
const OLGA = arquivo('Orçamento Olga.pdf', 4)
const agora = (uma: ArquivoDaConversa) => ({ ...uma, vez: 9, recente: true, agora: true })
const haPouco = (uma: ArquivoDaConversa) => ({ ...uma, vez: 9, recente: true })

const um = (nome: ArquivoDaConversa) => ({ quais: [nome.nome], duvida: false })
const qual = (...nomes: ArquivoDaConversa[]) => ({ quais: nomes.map(({ nome }) => nome), duvida: true })
const NENHUM = { quais: [], duvida: false }

test.each<[pedido: string, depois: string, arquivos: ArquivoDaConversa[], quais: object]>([
  ['manda essa tabela pra dona josefa', '', [JASMIM], um(JASMIM)],
  ['manda ela pro márcio tb', '', [JASMIM], um(JASMIM)],
  ['manda ela pro márcio tb', '', [COROAS, FOTO, agora(JASMIM)], um(JASMIM)],
  ['manda isso pra ana', '', [COROAS, agora(JASMIM)], um(JASMIM)],
  ['manda de novo pro márcio', '', [COROAS, agora(JASMIM)], um(JASMIM)],
  ['manda a foto pra ana', '', [JASMIM, FOTO, OLGA], um(FOTO)],
  ['manda a tabela de coroas pra ana', '', [COROAS, agora(JASMIM)], um(COROAS)],
  ['manda a tabela nova pra olga', '', [JASMIM, OLGA], qual(JASMIM, OLGA)],
  ['manda essa tabela pra olga', '', [OLGA, agora(JASMIM)], um(JASMIM)],
  ['manda a tabela pra ana', '', [COROAS, JASMIM], um(COROAS)],
  ['manda a tabela pra ana', '', [COROAS, agora(JASMIM)], qual(COROAS, JASMIM)],
  ['manda a tabela pra ana', 'a de coroas', [COROAS, agora(JASMIM)], um(COROAS)],
  ['manda a tabela pra ana', 'jasmim, por favor', [COROAS, agora(JASMIM)], um(JASMIM)],
  ['manda a tabela pra ana', 'a segunda', [COROAS, agora(JASMIM)], um(JASMIM)],
  [
    'manda a tabela pra ana',
    'as duas',
    [COROAS, agora(JASMIM)],
    { quais: [COROAS.nome, JASMIM.nome], duvida: false },
  ],
  ['manda a tabela pra ana', 'quanto vendemos?', [COROAS, agora(JASMIM)], qual(COROAS, JASMIM)],
  ['manda a tabela pra ana', '', [OLGA, agora(JASMIM)], um(JASMIM)],
  ['manda a tabela pra ana', '', [OLGA, haPouco(JASMIM)], qual(OLGA, JASMIM)],
  ['manda a tabela pra ana', 'a outra, o orçamento', [OLGA, haPouco(JASMIM)], um(OLGA)],
  ['manda o arquivo pra todos', '', [JASMIM, FOTO], qual(JASMIM, FOTO)],
  // Pode ser um texto.
  ['manda isso pra ana', '', [JASMIM], qual(JASMIM)],
  ['manda isso pra ana', 'sim', [JASMIM], um(JASMIM)],
  ['manda isso pra ana', 'não', [JASMIM], NENHUM],
  ['manda isso pra ana', 'o que diz o preço de jasmim?', [JASMIM], qual(JASMIM)],
  ['manda o endereço pra ana', '', [agora(JASMIM)], NENHUM],
  ['responde a ana', '', [agora(JASMIM)], NENHUM],
  ['manda a foto pra ana', '', [agora(JASMIM)], NENHUM],
  ['', 'a de coroas', [COROAS], NENHUM],
])('%j, e depois %j', (pedido, depois, arquivos, quais) => {
  const dito = qualArquivoEleDisse({ pedido, depois, deAlguem: DE_ALGUEM }, arquivos)
  expect({ ...dito, quais: dito.quais.map(({ nome }) => nome) }).toEqual(quais)
})
