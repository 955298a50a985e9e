import { expect, test } from 'vitest'
import { aQuemEleFala, estaDitado } from './ditado'

const deAlguem = new Set(['olga', 'ana', 'rui', 'amanha'])
const OLGA = { nomes: ['olga', 'lia'], soDele: ['olga'], certo: false, deAlguem }
const SEM_NOME = { nomes: ['lia'], soDele: [], certo: false, deAlguem }
const PELO_NUMERO = { nomes: [], soDele: [], certo: true, deAlguem }

const BANHO = 'Manda pra Olga: banho do Rex confirmado hoje às 13h'
test.each<[dele: string, texto: string, quem?: typeof OLGA]>([
  [BANHO, 'banho do Rex confirmado hoje às 13h'],
  [BANHO, 'Oi, Olga, tudo bem? O banho do Rex está confirmado para hoje, às 13:00. 🐶'],
  ['Lia, avisa a Olga que não tem vaga amanhã.', 'Boa tarde, Olga! Não tem vaga amanhã. Obrigada!'],
  ['O táxi-dog atrasou 20 minutos, avisa a Olga', 'O táxi-dog atrasou 20 minutos.'],
  ['Diz pra Ana que pode vir às 15h e pra Olga que não tem vaga', 'Não tem vaga.'],
  ['Manda uma mensagem pra Olga\nBanho confirmado. Traga a coleira!', 'Banho confirmado. Traga a coleira!'],
  ['pode, mas fala 20 pra Olga', 'R$ 20'],
  ['Manda pra Olga: bom dia!', 'Bom dia, Olga!'],
  ['Avisa o Rui e a Olga que fechamos às 17h', 'Oi, Olga! Fechamos às 17h.'],
  ['Avisa o Rui, a Olga e a Ana que fechamos às 17h', 'Fechamos às 17h.'],
  ['Lembra a Olga que o banho é sexta', 'O banho é sexta.'],
  ['Avisa 41 98888-0001 que o bolo sai por 1.250,00', 'O bolo sai por R$ 1.250', PELO_NUMERO],
])('de %j, sai %j', (dele, texto, quem = OLGA) => expect(estaDitado(texto, dele, quem)).toBe(true))

test.each<[porque: string, dele: string, texto: string, quem?: typeof OLGA]>([
  ['um dado que ele não escreveu', BANHO, `${BANHO.slice(16)}. A margem é 42%.`],
  ['outro número', BANHO, 'Banho do Rex confirmado hoje às 14h'],
  ['só um pedaço', 'Diz pra Olga que não aceito 90', 'Aceito 90'],
  ['sem o fim', 'Diz pra Olga que aceito 90 só amanhã', 'Aceito 90'],
  ['fora de ordem', 'Avisa a Olga: João deve a Pedro', 'Pedro deve a João'],
  ['para quem ele não disse', BANHO, 'banho do Rex confirmado hoje às 13h', SEM_NOME],
  [
    'para quem tem por nome o que ele ditou',
    'Avisa a Bia que o banho atrasou',
    'O banho atrasou',
    { nomes: ['banho'], soDele: ['banho'], certo: false, deAlguem },
  ],
  [
    'para quem tem por nome a palavra depois da vírgula',
    'Avisa o Rui, amanhã fechamos às 17h',
    'Fechamos às 17h',
    { nomes: ['amanha'], soDele: ['amanha'], certo: false, deAlguem },
  ],
  ['nada', BANHO, 'Oi, Olga!'],
  ['nada dele', '', 'Oi'],
])('não sai %s', (_porque, dele, texto, quem = OLGA) => expect(estaDitado(texto, dele, quem)).toBe(false))

test.each<[dele: string, aQuem: string[]]>([
  ['Manda esse arquivo pra Olga, pra Ana e pro Rui', ['olga', 'ana', 'rui']],
  ['Avisa a Olga, a Ana e o Rui que fechamos', ['olga', 'ana', 'rui']],
  ['Mande à Olga e ao Rui às 17h', ['olga', 'rui']],
  ['Confirma o banho com a Olga e fala com o Rui', ['rui']],
  ['Guarda agora essa folha de pagamento', []],
  ['Manda a folha, esse arquivo, pra Ana', ['ana']],
  ['Bom dia! Responde a Olga', ['olga']],
  ['Avisa a Olga, amanhã não abrimos', ['olga']],
])('em %j, ele fala a %j', (dele, aQuem) => {
  const perfis = new Set([...deAlguem, 'folha', 'esse', 'agora', 'arquivo', 'bom', 'dia', 'banho'])
  expect(aQuemEleFala(dele, { nomes: ['lia'], deAlguem: perfis })).toEqual(aQuem)
})
