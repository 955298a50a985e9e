import { setImmediate as umaVolta } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { criarCorrenteDeEntrega } from './corrente'

test('uma chave anda em ordem, mesmo depois de falhas, e não segura as outras', async () => {
  const falhas: unknown[] = []
  const comecaram: string[] = []
  const soltar = new Map<string, () => void>()
  const corrente = criarCorrenteDeEntrega((erro) => void falhas.push(erro))
  const demorado = (nome: string) => () => {
    comecaram.push(nome)
    return new Promise<void>((resolver) => soltar.set(nome, resolver))
  }
  const terminar = (nome: string) => {
    soltar.get(nome)?.()
    return umaVolta()
  }

  corrente.encadear('0|a', demorado('áudio'))
  corrente.encadear('0|a', () => {
    throw 'na hora'
  })
  corrente.encadear('0|a', () => Promise.reject('depois'))
  corrente.encadear('0|a', demorado('foto'))
  corrente.encadear('1|a', () => comecaram.push('outro número'))
  await umaVolta()
  expect(comecaram).toEqual(['áudio', 'outro número'])

  await terminar('áudio')
  expect(falhas).toEqual(['na hora', 'depois'])
  // Os elos que já acabaram não podem ter levado a chave.
  corrente.encadear('0|a', () => comecaram.push('texto'))
  await umaVolta()
  expect([comecaram.at(-1), corrente.emVoo()]).toEqual(['foto', 1])
  await terminar('foto')
  expect([comecaram.at(-1), corrente.emVoo()]).toEqual(['texto', 0])
})
