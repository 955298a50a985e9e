import { expect, test } from 'vitest'
import { lerResposta, soAgradece } from './ler-resposta'

const ditos: Record<string, string[]> = {
  sim: [
    'pode mandar',
    'sim, pode',
    'S',
    'ok',
    'blz',
    'show, manda',
    'isso aí, manda',
    'tá certo, pode mandar',
    'com certeza',
    'pode mandar agora',
    'pode, valeu',
    '👍🏽👍🏽',
    '✅',
  ],
  nao: [
    'não',
    'nn',
    'não pode',
    'pode não',
    'pode cancelar',
    'deixa pra lá',
    'não precisa mandar',
    'acho melhor não',
    'agora não',
    'não, obrigado',
    'para',
    'manda nada',
    'negativo',
    '❌',
  ],
  'sim 1': ['sim 1', '1 sim', '1️⃣ 👍', 'sim, manda a 1'],
  'sim 1,3': ['sim 1 e 3', 'a 1 e a 3 pode'],
  'nao 2': ['não 2', '2 não manda', 'cancela a 2'],
  'sim todas': ['sim todas', 'TODAS 👍', 'manda tudo', 'pode mandar para todos'],
  'nao todas': ['nenhuma', 'não manda nenhuma'],
  'sim as 2': ['as duas pode', 'manda os dois', 'pode mandar as 2'],
  'nada 1': ['1', '1.', 'manda 1', 'ok, 1'],
  'ler 4': ['ler 4', 'Ler 4 por favor'],
  // As duas coisas: ele lê a pergunta de novo.
  'os-dois': ['sim e não', 'não, pode mandar', 'não esquece de mandar', 'ok, cancela'],
  'os-dois 1,2': ['sim 1, não 2'],
  // Tudo o mais é conversa com ela.
  '-': [
    'pode, mas às 11',
    'pode mandar?',
    'isso tá certo?',
    'fala que sim mas só à vista',
    'por que não manda',
    'manda pro Marcos',
    'pode só pra ela',
    'marcos sim, célia não',
    'sim, aceita cartão',
    'sim às 16h',
    'espera',
    'ainda não',
    'obrigado',
    'bom dia',
    'kkkk',
    'aham, vai nessa',
    'sim todas menos a 2',
  ],
}

function comoLida(escrito: string): string {
  const { diz = '-', numeros = [], todas, quantas } = lerResposta(escrito) ?? {}
  return [diz, numeros.join(), todas && 'todas', quantas && `as ${quantas}`].filter(Boolean).join(' ')
}

test.each(Object.entries(ditos))('%s', (esperado, escritos) => {
  expect(escritos.map((escrito) => [escrito, comoLida(escrito)])).toEqual(
    escritos.map((escrito) => [escrito, esperado]),
  )
})

test('um "obrigado" não corrige o que ele acabou de responder', () => {
  expect(['Obrigado!', 'valeu 👍', 'só pra ela'].map(soAgradece)).toEqual([true, false, false])
})
