import { expect, test } from 'vitest'
import { comAnotacao, linhasEscritas, textoPuro } from './texto'

const TRACO = '_'.repeat(80)
const SALA = `<div>${TRACO}</div><div><a href="https://teams.microsoft.com/l/meetup-join/sala">Ingressar na reunião</a></div>`
const doOutlook = (corpo: string, comSala = false) => ({
  conteudo: `<html><head><style>p {margin:0}</style></head>\r\n<body lang="PT">${corpo}</body></html>`,
  html: true,
  comSala,
  versao: '1',
})
const endereco = textoPuro('Rua das Flores, 12\nCarteirinha 0042-7')
const noOutlook = doOutlook('<p>Rua das <b>Flores</b>,\r\n 12</p><p>Carteirinha&nbsp;0042-7</p>')

test.each([
  ['no texto puro', endereco, 'Levar o exame', '', 'Rua das Flores, 12\nCarteirinha 0042-7\nLevar o exame'],
  ['em um compromisso sem texto', textoPuro(''), 'Levar o exame', '', 'Levar o exame'],
  ['o que já está escrito, de novo', endereco, 'carteirinha 0042-7.', '', endereco.conteudo],
  ['no que o Google guardou com etiquetas', textoPuro('A<br>B'), 'C & D\nE', '', 'A<br>B<br>C &amp; D<br>E'],
  ['apagar a última linha', endereco, '', 'Carteirinha 0042-7', 'Rua das Flores, 12'],
  ['trocar uma linha', endereco, 'Rua Nova, 3', 'Rua das Flores, 12', 'Rua Nova, 3\nCarteirinha 0042-7'],
  ['meia linha não se tira', endereco, '', 'Flores', undefined],
  [
    'no Outlook',
    noOutlook,
    'Exame <novo>',
    '',
    doOutlook('<p>Rua das <b>Flores</b>,\r\n 12</p><p>Carteirinha&nbsp;0042-7<br>Exame &lt;novo&gt;</p>')
      .conteudo,
  ],
  [
    'trocar uma linha no Outlook',
    noOutlook,
    'Rua Nova, 3',
    'Rua das Flores, 12',
    doOutlook('<p>Rua Nova, 3<b></b></p><p>Carteirinha&nbsp;0042-7</p>').conteudo,
  ],
  ['em um corpo vazio do Outlook', doOutlook(''), 'Exame', '', doOutlook('Exame').conteudo],
  [
    'antes da entrada da sala',
    doOutlook(SALA, true),
    'Exame',
    '',
    doOutlook(`Exame<br>${SALA}`, true).conteudo,
  ],
  ['a entrada da sala não se tira', doOutlook(SALA, true), '', 'Ingressar na reunião', undefined],
  ['nem quando não se sabe onde ela começa', doOutlook('<p>Entrar</p>', true), '', 'Entrar', undefined],
])('anotar: %s', (_caso, texto, acrescentar, tirar, esperado) => {
  expect(comAnotacao(texto, { acrescentar, tirar })?.conteudo).toBe(esperado)
})

test('a Obrela lê as linhas como a pessoa as vê, sem a entrada da sala', () => {
  expect(linhasEscritas(noOutlook)).toEqual(['Rua das Flores, 12', 'Carteirinha 0042-7'])
  expect(linhasEscritas(doOutlook(`<!-- a --><p>Pauta</p>${SALA}`, true))).toEqual(['Pauta'])
})

test('um convite feito para travar a leitura é lido na hora', () => {
  const comeco = performance.now()
  for (const pedaco of ['<!--', '<head', '<a ', '&#1', '<br '])
    linhasEscritas(doOutlook(pedaco.repeat(50_000)))
  expect(performance.now() - comeco).toBeLessThan(4_000)
})
