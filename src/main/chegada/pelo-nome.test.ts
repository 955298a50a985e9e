import { expect, test } from 'vitest'
import { partesPorPessoa } from './pelo-nome'

const por = (id: string, nome: string) => ({ ant: { id }, nome })
const PERGUNTAS = [
  por('lia', 'Neusa'),
  por('lia', 'Hotel Central (+55 41 98800-0260)'),
  por('clara', 'MÁRCIO 🐶 Bala'),
  por('clara', 'Hotel Central'),
  por('lia', 'Irene Salão'),
  por('clara', 'Irene Souza'),
  por('clara', 'Zé'),
  por('clara', 'Hoje Pode'),
  por('clara', 'Relatório'),
]

test.each<[texto: string, ...partes: [texto: string, ...quem: string[]][]]>([
  ['a neusa só por 260', ['a neusa só por 260', 'lia']],
  ['a do marcio, mas só 5%', ['a do marcio, mas só 5%', 'clara']],
  ['Neuza 260', ['Neuza 260', 'lia']],
  ['pro bala faz 5%', ['pro bala faz 5%', 'clara']],
  ['o zé só amanhã', ['o zé só amanhã', 'clara']],
  ['a irene do salão é 5%', ['a irene do salão é 5%', 'lia']],
  ['a irene é 5%', ['a irene é 5%', 'lia', 'clara']],
  ['não! pra neusa era 5%. corrige com ela', ['não! pra neusa era 5%. corrige com ela', 'lia']],
  ['a neusa é R$ 2,50 e o márcio só 5%', ['a neusa é R$ 2,50', 'lia'], [' e o márcio só 5%', 'clara']],
  ['as duas do hotel pode. a neusa 5%', ['as duas do hotel pode.', 'lia', 'clara'], [' a neusa 5%', 'lia']],
  ['avisa a neusa e o márcio que fechamos', ['avisa a neusa e o márcio que fechamos', 'lia']],
  ['pode. avisa a neusa que chegou', ['pode.'], [' avisa a neusa que chegou', 'lia']],
  ['isso. e a neusa 3x não, só 2', ['isso.'], [' e a neusa 3x não, só 2', 'lia']],
  ['quinta. e o márcio 5%', ['quinta.'], [' e o márcio 5%', 'clara']],
  ['bom dia. e o márcio?', ['bom dia. e o márcio?', 'clara']],
  ['o zé não, acabou. as outras pode', ['o zé não, acabou.', 'clara'], [' as outras pode', 'lia', 'clara']],
  ['o resto pode', ['o resto pode', 'lia', 'clara']],
  ['Hoje fechamos às 15h, pode?'],
  ['manda o relatório de ontem'],
  ['quanto vendemos ontem?'],
])('%j', (texto, ...partes) => {
  const ditas = partesPorPessoa(texto, PERGUNTAS).map((parte) => [
    parte.texto,
    ...new Set(parte.quais.map(({ ant }) => ant.id)),
  ])
  expect(ditas).toEqual(partes)
})
