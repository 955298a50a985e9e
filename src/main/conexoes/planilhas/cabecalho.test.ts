/*
 * Checks how column names are told apart from what surrounds them in a sheet: titles, totals,
 * groups and repeated page headers. The table of cases and the test without names call
 * separarTabela, which yields the header and the data rows. The tests on two-level and duplicate
 * names go through somenteColunasVisiveis, since the final names appear there.
 */
import { expect, test } from 'vitest'
import { separarTabela } from './cabecalho'
import { somenteColunasVisiveis } from './colunas'

/**
 * 'a;b¶c' becomes [['a', 'b'], ['c']]: rows may differ in length, as in a real sheet, and each
 * cell is text.
 */
const gradeDe = (texto: string) => texto.split('¶').map((linha) => linha.split(';'))

const DADOS = '000123;Ana;Lapa;10,00¶000124;Bia;Penha;20,00'

/** O nome da primeira coluna, e quantas linhas de dado sobram. */
const casos: [caso: string, grade: string, coluna: string, linhas: number][] = [
  ['sem nada em cima', `Código;Nome;Cidade;Saldo¶${DADOS}`, 'Código', 2],
  ['um título', `RELAÇÃO DE CLIENTES¶Código;Nome;Cidade;Saldo¶${DADOS}`, 'Código', 2],
  [
    'título, CNPJ e data de emissão',
    `Loja X Ltda;;;¶CNPJ: 11.222.333/0001-44;;Emissão: 28/12/2026;¶Código;Nome;Cidade;Saldo¶${DADOS}`,
    'Código',
    2,
  ],
  ['os grupos por cima dos nomes', `Cliente;;Endereço;¶Código;Nome;Cidade;Saldo¶${DADOS}`, 'Código', 2],
  ['os anos nos nomes', 'Produto;Venda 2025;Venda 2026¶Saia;sim;não¶Meia;não;não', 'Produto', 2],
  ['os totais logo acima', `TOTAL;2;;30,00¶Código;Nome;Cidade;Saldo¶${DADOS}`, 'Código', 2],
  [
    'um título, os totais e as médias',
    `LOJA¶Total;;40;1.250,00¶Média;;20;625,00¶Dia;Quem;Pix;Total¶1;Ana;15;600¶2;Bia;25;650`,
    'Dia',
    2,
  ],
  ['os dias do mês são colunas', 'ESCALA¶Nome;1;2;3;4¶Ana;M;T;F;M', 'Nome', 1],
  ['os anos também', 'Faturamento¶Loja;2025;2026¶Lapa;10,5;11', 'Loja', 1],
  ['um nome que falta', 'Nome;;Fone¶Ana;vip;11 9000¶Bia;;11 8000', 'Nome', 2],
  ['nomes com dois pontos', 'Nome:;Cidade:¶Ana;Lapa¶Bia;Penha', 'Nome:', 2],
  ['dois pontos em um nome só', 'Nome;Tel.:;Cidade¶Ana;(41) 98800-0203;Lapa¶Bia;;Sé', 'Nome', 2],
  ['só legendas, como os dados da loja', 'Loja:;da Ana¶Rua:;Augusta¶Site:;ana.com', 'Loja:', 2],
  ['dados quase vazios', 'Nome;Fone;Obs;CPF¶Ana¶Bia¶Caio;1', 'Nome', 3],
  ['uma coluna só', 'Nome¶Ana¶Bia', 'Nome', 2],
  ['só os nomes', 'LISTA¶Nome;Fone;Cidade', 'Nome', 0],
  [
    'o relatório repete o alto em cada página',
    `Loja X, pág. 1¶Código;Nome;Cidade;Saldo¶${DADOS}¶Loja X, pág. 2¶Código;Nome;Cidade;Saldo¶000125;Caio;Lapa;3`,
    'Código',
    3,
  ],
]
test.for(casos)('os nomes das colunas: %s', async ([, texto, coluna, linhas]) => {
  // Compares just the first name and the row count. In the repeated-page case, two rows from DADOS
  // plus one from the second page make 3, so the second title and header must not count as data.
  expect(await separarTabela(gradeDe(texto))).toMatchObject({
    cabecalho: { 0: coluna },
    linhas: { length: linhas },
  })
})

test('o nome de baixo, em nomes de dois andares, é o que vale, e o de cima diz de qual deles é', async () => {
  // 'Até 50 kg' spans two columns and gives way to Capital and Interior; Região and Prazo have
  // nothing below them and keep the upper name.
  const grade = gradeDe('FRETES¶Região;Até 50 kg;;Prazo¶;Capital;Interior;¶PR;10;12;2 dias')
  expect(
    await somenteColunasVisiveis({ linhas: grade }, { temCabecalho: true, colunasVisiveis: [] }),
  ).toMatchObject({
    colunas: ['Região', 'Capital', 'Interior', 'Prazo'],
    linhas: [['PR', '10', '12', '2 dias']],
  })
})

test('sem os nomes das colunas, a primeira pessoa da lista também é achada', async () => {
  const lista = gradeDe('Ana;11 98765-4321;10¶Bia;11 98765-4322;20')
  // With no header, linhas must be the whole list; taking Ana's row as names would hide her from
  // searches.
  expect(await separarTabela(lista)).toMatchObject({ cabecalho: undefined, linhas: lista })
  // Dates in the first row don't make it data: here they name the months.
  const porMes = gradeDe('Conta;01/11/2026;01/12/2026¶Luz;10,50;12,50')
  expect(await separarTabela(porMes)).toMatchObject({ cabecalho: porMes[0] })
})

test('duas colunas de nome igual se separam pelo grupo acima delas, ou pela letra', async () => {
  // Janeiro covers C and D, Fevereiro covers E to H. The second Deve under Fevereiro sits in H, so
  // the group isn't enough and the letter is added. Columns A and G are blank and disappear, which
  // leaves six values.
  const grade = gradeDe(';Nome;Janeiro;;Fevereiro;;;¶;Nome;Pago;Deve;Pago;Deve;;Deve¶;Ana;1;2;3;4;;5')
  expect(
    await somenteColunasVisiveis({ linhas: grade }, { temCabecalho: true, colunasVisiveis: [] }),
  ).toMatchObject({
    colunas: [
      'Nome',
      'Pago (Janeiro)',
      'Deve (Janeiro)',
      'Pago (Fevereiro)',
      'Deve (Fevereiro)',
      'Deve (Fevereiro) (H)',
    ],
    linhas: [['Ana', '1', '2', '3', '4', '5']],
    titulo: 'Nome Janeiro Fevereiro',
  })
  // CLIENTES is a title and not a group, so it stays out of the names; the first Fone is left
  // alone and the second takes its letter, C.
  const comTitulo = gradeDe('CLIENTES¶Nome;Fone;Fone¶Ana;1;2')
  expect(
    await somenteColunasVisiveis({ linhas: comTitulo }, { temCabecalho: true, colunasVisiveis: [] }),
  ).toMatchObject({
    colunas: ['Nome', 'Fone', 'Fone (C)'],
    titulo: 'CLIENTES',
  })
})
