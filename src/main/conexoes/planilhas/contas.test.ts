import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { montarXlsx } from '#apoio/planilhas'
import { buscarNaPlanilha } from './busca'
import type { Filtro } from './filtro'
import { leitorDeDias, leitorDeNumeros } from './medidas'

const computador = computadorDeTeste()
afterAll(computador.apagar)

const VENDAS = `Loja X
Data;Cliente;Produto;Valor;Entrega
30/11/2026;Ana;Bolo;R$ 1.234,50;01/12/2026
01/12/2026;Bia;Torta;10,10;05/12/2026
02/12/2026;Ana;Bolo;0,20;a combinar
31/12/2026;Caio;Bolo;(5,00);02/01/2027
01/01/2027;Ana;Torta;a ver;02/01/2027
Total;;;1.239,80;
Qtde de vendas: 5;;;1.239,80;
;;;1.239,80;`

async function perguntar(arquivo: string, conteudo: string | Buffer, filtro: Partial<Filtro>) {
  const caminho = join(computador.raiz, arquivo)
  writeFileSync(caminho, conteudo)
  const cadastro = { nome: 'vendas', descricao: '', arquivo: caminho, aba: '', colunasVisiveis: [] }
  const planilha = { ...cadastro, temCabecalho: true, tetoLinhas: 40, somenteGestor: false }
  const pedido = { procurar: '', coluna: '', igualA: '', linhas: 20, desde: 1, ...filtro }
  const uso = await buscarNaPlanilha(planilha, caminho, pedido)
  return uso.ok ? [...uso.tabela.linhas.map((linha) => linha.join(' ')), uso.tabela.aviso] : uso.recusa
}

const DEZEMBRO = { de: '2026-12-01', ate: '31/12/2026' }
const valor = { somar: 'valor', por: '' }

const perguntas: [pergunta: string, filtro: Partial<Filtro>, linhas: string[], aviso: string][] = [
  [
    'quanto vendemos?',
    { resumo: valor },
    ['5 1239,8'],
    'conta de 5 linha(s) da planilha. Fora da conta: 3 linha(s) de total. Fora da soma: 1 linha(s)',
  ],
  ['quanto em dezembro?', { coluna: 'data', faixa: DEZEMBRO, resumo: valor }, ['3 5,3'], 'conta de 3'],
  [
    'quanto a Ana gastou em dezembro?',
    { procurar: 'ana', coluna: 'Data', faixa: DEZEMBRO, resumo: valor },
    ['1 0,2'],
    'conta de 1',
  ],
  [
    'quanto por mês?',
    { resumo: { somar: 'Valor', por: 'Data' } },
    ['2026-11 1 1234,5', '2026-12 3 5,3', '2027-01 1 (nenhum número)'],
    'conta de 5',
  ],
  [
    'e por dia de dezembro?',
    { coluna: 'Data', faixa: DEZEMBRO, resumo: { somar: '', por: 'Data' } },
    ['2026-12-01 1', '2026-12-02 1', '2026-12-31 1'],
    'conta de 3',
  ],
  ['o que sai mais?', { resumo: { somar: '', por: 'produto' } }, ['Bolo 3', 'Torta 2'], 'conta de 5'],
  [
    'as vendas de mais de mil?',
    { coluna: 'Valor', faixa: { de: '1000', ate: '' } },
    ['30/11/2026 Ana Bolo R$ 1.234,50 01/12/2026'],
    'Só há esta. De fora: 1 linha(s)',
  ],
]
for (const [pergunta, filtro, linhas, aviso] of perguntas)
  test(pergunta, async () =>
    expect(await perguntar('vendas.csv', VENDAS, filtro)).toEqual([
      ...linhas,
      expect.stringContaining(aviso),
    ]),
  )

test('a conta que não dá para fazer é recusada, e não vale zero', async () => {
  const recusa = (filtro: Partial<Filtro>) => perguntar('vendas.csv', VENDAS, filtro)
  expect(await recusa({ resumo: { somar: 'Preço', por: '' } })).toContain('a coluna "Preço" não existe')
  expect(await recusa({ coluna: 'Data', faixa: { de: 'ontem', ate: '' } })).toContain(
    'precisam ser dois dias',
  )
  expect(await recusa({ coluna: 'Data', faixa: { de: '2028-01-01', ate: '' } })).toContain(
    'nenhuma linha com Data a partir de "2028-01-01"',
  )
})

test('o ponto do Excel separa os centavos, e ela fica sabendo quando dá para confundir', async () => {
  const linhas = ['<c t="str"><v>litro</v></c>', '<c><v>4.599</v></c>', '<c><v>1.001</v></c>']
  const bytes = await montarXlsx(linhas.map((celula) => `<row>${celula}</row>`).join(''))
  expect(await perguntar('litro.xlsx', bytes, {})).toContainEqual(expect.stringContaining('quatro e pouco'))
  expect(await perguntar('litro.xlsx', bytes, { resumo: { somar: 'litro', por: '' } })).toContain('2 5,6')
})

test.for<[coluna: string, doExcel: boolean, lidos: (number | undefined)[]]>([
  ['1.234|R$ 1.234,56|-10|10,00-', false, [1234, 1234.56, -10, -10]],
  ['1.500|2.000.000', false, [1500, 2_000_000]],
  ['1.234|10.5|1,234.50', false, [1.234, 10.5, 1234.5]],
  ['1.234|1.234,5|12345', true, [1.234, 1234.5, 12345]],
  ['|x|12%|1,2,3|11 9000', false, [undefined, undefined, undefined, 123, 119000]],
])('os números de uma coluna com %s', ([coluna, doExcel, lidos]) => {
  const celulas = coluna.split('|')
  expect(celulas.map(leitorDeNumeros(celulas, doExcel))).toEqual(lidos)
})

test.for<[coluna: string, lidos: (string | undefined)[]]>([
  [
    '05/12/2026|2026-12-05 18:00|5.12.26|ontem|40/12/2026',
    ['2026-12-05', '2026-12-05', '2026-12-05', undefined, undefined],
  ],
  ['12/05/2026|12/31/2026', ['2026-12-05', '2026-12-31']],
  ['12 de dezembro de 2026 10:30 hs.|2 sacos de cimento', ['2026-12-12', undefined]],
])('os dias de uma coluna com %s', ([coluna, lidos]) => {
  const celulas = coluna.split('|')
  expect(celulas.map(leitorDeDias(celulas))).toEqual(lidos)
})
