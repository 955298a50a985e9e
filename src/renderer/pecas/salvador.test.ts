import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pendentes, salvarPendentes } from './pendentes'
import { type RegrasDoSalvamento, Salvador } from './salvador'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  pendentes.clear()
})

const passar = (tempo = 0) => vi.advanceTimersByTimeAsync(tempo)

/** Um salvador de "a" cujos envios só terminam quando o teste manda. */
function montar(regras: Partial<RegrasDoSalvamento<string, string>> = {}) {
  const enviados: string[] = []
  const emViagem: { responder: (resposta: string) => void; falhar: (erro: Error) => void }[] = []
  const salvar = (valor: string) =>
    new Promise<string>((responder, falhar) => {
      enviados.push(valor)
      emViagem.push({ responder, falhar })
    })
  async function responder(resposta = ''): Promise<void> {
    emViagem.shift()?.responder(resposta)
    await passar()
  }
  async function falhar(): Promise<void> {
    emViagem.shift()?.falhar(new Error('disco cheio'))
    await passar()
  }
  return { salvador: new Salvador('a', { salvar, ...regras }), enviados, responder, falhar }
}

test('salva uma vez por pausa, e nada quando o texto volta a ser o que estava', async () => {
  const { salvador, enviados, responder } = montar({ assinar: (texto) => texto.trim() })
  salvador.mudar('ab')
  await passar(799)
  salvador.mudar('abc')
  await passar(799)
  expect([enviados, salvador.rascunho.andamento]).toEqual([[], 'salvando'])
  await passar(1)
  await responder()

  salvador.mudar('abcd')
  salvador.mudar('abc ')
  await passar(800)
  expect([enviados, salvador.rascunho]).toEqual([['abc'], { valor: 'abc ', andamento: 'salvo' }])
})

for (const [caso, depois] of [
  ['texto novo', 'abc'],
  ['a volta ao texto de antes', 'a'],
] as const) {
  test(`a resposta de um envio não dá por salvo o que veio depois dele: ${caso}`, async () => {
    const { salvador, enviados, responder } = montar({ oQueFicou: (resposta) => resposta })
    salvador.mudar('ab')
    await passar(800)
    salvador.mudar(depois)
    await passar(800)
    expect(enviados).toEqual(['ab'])

    await responder('AB')
    expect([enviados, salvador.rascunho]).toEqual([['ab', depois], { valor: depois, andamento: 'salvando' }])
    await responder('ficou')
    expect(salvador.rascunho).toEqual({ valor: 'ficou', andamento: 'salvo' })
  })
}

test('a falha fica dita, e ele insiste cada vez mais devagar até conseguir', async () => {
  const { salvador, enviados, responder, falhar } = montar()
  salvador.mudar('ab')
  await passar(800)
  await falhar()
  await passar(2_000)
  await falhar()
  await passar(3_999)
  expect([enviados.length, salvador.rascunho.andamento]).toEqual([2, 'insistindo'])
  await passar(1)
  await responder()
  expect([enviados.length, salvador.rascunho.andamento, pendentes.size]).toEqual([3, 'salvo', 0])
})

test('o que muda por fora só entra quando nada espera ser salvo', async () => {
  const { salvador, enviados } = montar()
  salvador.adotar('dela')
  salvador.mudar('dela e meu')
  salvador.adotar('outra dela')
  // O que está na tela já não é o que está gravado.
  salvador.mudar('dela')
  await passar(800)
  expect(enviados).toEqual(['dela'])
})

test('o que só se salva ao terminar nunca vai pela metade', async () => {
  const { salvador, enviados, responder } = montar({ soAoTerminar: true })
  salvador.mudar('41 9999')
  await passar(60_000)
  for (const numero of ['41 99999-0000', '41 98888-0000']) {
    salvador.mudar(numero)
    void salvador.salvarAgora()
  }
  salvador.mudar('41 97')
  await responder()
  await responder()
  await passar(60_000)
  expect([enviados, salvador.rascunho.andamento]).toEqual([['41 99999-0000', '41 98888-0000'], 'escrevendo'])
})

test('quando a página acaba, o mais novo sai no mesmo instante, mesmo com outro a caminho', () => {
  const { salvador, enviados } = montar()
  for (const texto of ['ab', 'abc']) {
    salvador.mudar(texto)
    salvador.despejar()
  }
  expect(enviados).toEqual(['ab', 'abc'])
})

test('quem vai sair fica sabendo se salvou, e não espera para sempre', async () => {
  const { salvador, responder, falhar } = montar()
  const desfechos: boolean[] = []
  for (const terminar of [responder, falhar, () => passar(5_000)]) {
    salvador.mudar(`texto ${desfechos.length}`)
    const salvos = salvarPendentes()
    await terminar()
    desfechos.push(await salvos)
  }
  expect(desfechos).toEqual([true, false, false])
})
