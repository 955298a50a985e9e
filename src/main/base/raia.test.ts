import { expect, test } from 'vitest'
import { Raia } from './raia'

/** Uma tarefa que só termina quando o teste manda. */
function tarefa(nome: string, comecos: string[]) {
  let terminar = () => {}
  const fim = new Promise<void>((resolver) => {
    terminar = resolver
  })
  const rodar = async () => {
    comecos.push(nome)
    await fim
    return nome
  }
  return { rodar, terminar }
}

test('uma por vez, na ordem de chegada, e a falha de uma é só dela', async () => {
  const raia = new Raia(12)
  const comecos: string[] = []
  const [a, b, c] = [tarefa('a', comecos), tarefa('b', comecos), tarefa('c', comecos)]
  const primeira = raia.entrar(a.rodar)
  expect([comecos, raia.naFila, raia.ocupada]).toEqual([['a'], 0, true])

  const segunda = raia.entrar(async () => {
    await b.rodar()
    throw new Error('quebrou')
  })
  const terceira = raia.entrar(c.rodar)
  c.terminar()
  b.terminar()
  expect([comecos, raia.naFila]).toEqual([['a'], 2])

  a.terminar()
  expect(await primeira).toBe('a')
  await expect(segunda).rejects.toThrow('quebrou')
  expect(await terceira).toBe('c')
  expect(raia.ocupada).toBe(false)
  expect(comecos).toEqual(['a', 'b', 'c'])
})

test('enche com as que esperam, sem contar a que está rodando', async () => {
  const raia = new Raia(2)
  const { rodar, terminar } = tarefa('a', [])
  const todas = [raia.entrar(rodar), raia.entrar(async () => 'b')]
  expect(raia.cheia()).toBe(false)
  todas.push(raia.entrar(async () => 'c'))
  expect(raia.cheia()).toBe(true)
  terminar()
  await Promise.all(todas)
  expect(raia.cheia()).toBe(false)
})

test('quem recebe o resultado já encontra a raia livre, e a próxima tarefa começa na hora', async () => {
  const raia = new Raia(1)
  const comecos: string[] = []
  const depois = await raia
    .entrar(async () => 'a')
    .then(() => {
      const livre = !raia.ocupada
      const segunda = raia.entrar(async () => comecos.push('b'))
      return { livre, comecos: [...comecos], segunda }
    })
  expect(depois).toMatchObject({ livre: true, comecos: ['b'] })
  await depois.segunda
})
