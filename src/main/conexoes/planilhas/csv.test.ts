/*
 * Feeds small texts and byte buffers to lerSeparadoPorTexto and compares the rows, the truncation
 * mark or the refusal that come back. The table of cases covers decoding, the choice of separator,
 * quotes and the cleaning of cells, one file per case. The tests after it cover what a table can't
 * show: where a chunk ends, the ceilings on rows and columns, and the messages for files with no
 * rows.
 */
import iconv from 'iconv-lite'
import { expect, test } from 'vitest'
import { horaDe } from '#main/base/tempo'
import { diaLocal } from '#shared/dias'
import { lerSeparadoPorTexto } from './csv'
import { TETO_COLUNAS_LIDAS, TETO_LINHAS_LIDAS } from './grade'

/**
 * A string becomes UTF-8 bytes here, so another encoding needs a ready Buffer. With false, the
 * refusal that protects hidden columns stays out of these tests.
 */
const ler = (conteudo: string | Buffer) => lerSeparadoPorTexto(Buffer.from(conteudo), false)

/**
 * Worked out in the zone of the machine that runs the test, so the expected text holds in any
 * zone. 22:15:09 -0300 is 01:15:09Z, the same minute, and must give this same text.
 */
const NA_HORA_DAQUI = `${diaLocal(new Date('2026-12-28T01:15Z'))} ${horaDe(new Date('2026-12-28T01:15Z'))}`

/**
 * In the expected text "¦" parts cells and "¶" parts rows, so a real line break or separator there
 * belongs to a cell.
 */
const casos: [caso: string, conteudo: string | Buffer, linhas: string][] = [
  ['o Excel em português salva em windows-1252', Buffer.from('S\xe3o;\x80 \x93a\x94', 'latin1'), 'São¦€ “a”'],
  ...['cp850', 'cp860', 'macroman', 'utf-16le', 'utf-16be'].map((antiga): [string, Buffer, string] => [
    `um programa antigo salva em ${antiga}`,
    iconv.encode('João;Simões;JOSÉ;Fábio;café;avô', antiga, { addBOM: false }),
    'João¦Simões¦JOSÉ¦Fábio¦café¦avô',
  ]),
  ['a marca de UTF-8 não entra no nome da coluna', '\uFEFFnome;ação', 'nome¦ação'],
  ['o "Texto Unicode" do Excel', Buffer.from('\uFEFFnome\tação', 'utf16le'), 'nome¦ação'],
  ['vence o separador mais frequente', 'a;b;c,d,e,f', 'a;b;c¦d¦e¦f'],
  ['o que está em mais linhas', 'a;b\nx;P,M,G\ny;38,40,42', 'a¦b¶x¦P,M,G¶y¦38,40,42'],
  ['o empate é do ponto e vírgula', 'a;b,c\td', 'a¦b,c\td'],
  ['e depois da tabulação', 'a\tb,c', 'a¦b,c'],
  [
    'o título não tem separador, e não vota',
    'Clientes, em 2026\na;b\nx;1,5\ny;2,5',
    'Clientes, em 2026¶a¦b¶x¦1,5¶y¦2,5',
  ],
  ['a vírgula dos centavos não separa', 'preço\n49,90\n5,00', 'preço¶49,90¶5,00'],
  [
    'a dos textos também não',
    'nome;rua, nº, bairro\nAna;Lapa, 10, SP',
    'nome¦rua, nº, bairro¶Ana¦Lapa, 10, SP',
  ],
  ['um arquivo de vírgulas só com números', 'id,preço\n1,2\n3,4', 'id¦preço¶1¦2¶3¦4'],
  ['e sem os nomes das colunas', '10,20,30\n40,50,60', '10¦20¦30¶40¦50¦60'],
  ['barras', 'nome|fone\nAna|1', 'nome¦fone¶Ana¦1'],
  [
    'o telefone que um programa tomou por uma conta',
    'a;b\n41988000002.0;4.1988000002E10',
    'a¦b¶41988000002¦41988000002',
  ],
  [
    'a hora de outro fuso é a deste computador, e o dia sem hora não muda',
    'a;b;c;d\n2026-12-28T01:15:00.000Z;2026-12-27 22:15:09 -0300;2026-12-28T00:00:00.000Z;2026-12-28 10:00-12:00',
    `a¦b¦c¦d¶${NA_HORA_DAQUI}¦${NA_HORA_DAQUI}¦2026-12-28¦2026-12-28 10:00-12:00`,
  ],
  ['o que está entre aspas não vota', '"a,b,c";d', 'a,b,c¦d'],
  ['uma linha em branco no topo não vota', '\r\na;b', 'a¦b'],
  ['a linha que diz o separador não é a dos nomes', '\uFEFFsep=;\r\nnome;a,b,c', 'nome¦a,b,c'],
  ['separador, quebra e aspa dentro de aspas', 'a;b\n"x;\r\n""y""";z', 'a¦b¶x;\r\n"y"¦z'],
  ['a aspa no meio é uma letra, e a célula segue depois da que fecha', 'a;b\ntubo 2";"x"y', 'a¦b¶tubo 2"¦xy'],
  ['a aspa nunca fechada leva o resto', 'a;b\n"c;d\ne', 'a¦b¶c;d\ne'],
  ['as linhas vazias somem, e as curtas ficam curtas', 'a;b\r\n\r\n ; \r\nc\r\n"";d;', 'a¦b¶c¶¦d¦'],
]
for (const [caso, conteudo, esperadas] of casos)
  test(caso, async () => {
    const linhas = esperadas.split('¶').map((linha) => linha.split('¦'))
    // toEqual ignores a key that is undefined, so a "ressalva" with text, set when letters were
    // lost, would fail here.
    expect(await ler(conteudo)).toEqual({ ok: true, linhas, truncado: false })
  })

test('o fim de um pedaço pode cair em qualquer byte: no meio de uma letra ou de uma aspa dobrada', async () => {
  const linha = '"ç;""\n";é\r\n'
  // The row has 13 bytes, and 3,000 of them pass the 32,768 of one chunk. Each extra "a" moves the
  // cut by one byte, so 13 shifts try every position: with 3 it falls inside "ç", and with 13
  // between the two doubled quotes.
  for (let recuo = 1; recuo <= Buffer.byteLength(linha); recuo++) {
    const primeira = ['a'.repeat(recuo), 'b']
    expect(await ler(`${primeira.join(';')}\n${linha.repeat(3_000)}`)).toEqual({
      ok: true,
      linhas: [primeira, ...Array(3_000).fill(['ç;"\n', 'é'])],
      truncado: false,
    })
  }
})

test('só as linhas com conteúdo contam para o teto', async () => {
  // Reaching the ceiling already marks the grid as truncated, so one row below it is the most that
  // comes back whole.
  const [cabem, demais] = [TETO_LINHAS_LIDAS - 1, TETO_LINHAS_LIDAS + 1]
  expect(await ler('a;b\n;\n'.repeat(cabem))).toMatchObject({ linhas: { length: cabem }, truncado: false })
  expect(await ler('a;b\n'.repeat(demais))).toMatchObject({
    linhas: { length: TETO_LINHAS_LIDAS },
    truncado: true,
  })
})

test('uma linha sem fim para no teto de colunas', async () =>
  expect(await ler('a;'.repeat(TETO_COLUNAS_LIDAS + 1))).toMatchObject({
    linhas: [{ length: TETO_COLUNAS_LIDAS }],
    truncado: true,
  }))

test('o arquivo sem nada diz o que lhe falta', async () => {
  expect(await ler('')).toEqual({ ok: false, recusa: 'o arquivo está vazio' })
  expect(await ler('\uFEFF \r\n')).toEqual({ ok: false, recusa: 'o arquivo está vazio' })
  for (const trocado of ['<TABLE><tr><td>nome', Buffer.from('d0cf11e0a1b11ae100', 'hex')])
    expect(await ler(trocado)).toMatchObject({ recusa: expect.stringContaining('com o nome trocado') })
  // There is text here, but no cell with content, so the message differs from that of an empty
  // file.
  expect(await ler(';;\n;')).toEqual({ ok: false, recusa: 'o arquivo não tem nenhuma linha com conteúdo' })
})
