import { existsSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import { pastaDeTeste } from '#apoio/pasta'
import { Store } from '#main/store/store'

const em = pastaDeTeste(Date.parse('2026-03-10T15:00:00Z'))
let store: Store
beforeEach(() => {
  store = new Store(em)
  store.gravarAgora()
})

test('o apelido é uma linha de 24 letras, e some quando é o próprio nome', () => {
  expect(store.setApelido('ziva', ' Dona \n  Zi ')?.apelido).toBe('Dona Zi')
  expect(store.setApelido('ziva', 'x'.repeat(30))?.apelido).toBe('x'.repeat(24))
  expect(store.setApelido('ziva', 'Ziva')?.apelido).toBeUndefined()
  expect(store.setApelido('ninguem', 'Zi')).toBeNull()
})

const DIAS: [dado: unknown, dias: number][] = [
  [0, 1],
  [1, 1],
  [2.5, 3],
  [30, 30],
  [45, 30],
  ['10', 7],
  [Number.NaN, 7],
]
test('a memória vai de 1 a 30 dias, e o que não é número vale 7', () => {
  for (const [dado, dias] of DIAS) expect(store.setMemoriaDias('ziva', dado)?.memoriaDias).toBe(dias)
})

test('a mesma pasta escrita de dois jeitos é uma só, com o modo da última', () => {
  const acesso = store.setAcesso('ziva', {
    web: true,
    pastas: [
      { caminho: 'C:\\Notas', modo: 'ler' },
      { caminho: '/srv', modo: 'ler' },
      { caminho: '  ', modo: 'ler' },
      { caminho: ' c:\\notas\\ ', modo: 'ler-escrever' },
    ],
  })
  expect(acesso?.acessoCliente).toEqual({
    web: true,
    pastas: [
      { caminho: 'c:\\notas\\', modo: 'ler-escrever' },
      { caminho: '/srv', modo: 'ler' },
    ],
  })
})

test('a apresentação vai para o disco na hora, e uma vez só', () => {
  store.marcarApresentada('ziva')
  expect(new Store(em).getAnt('ziva')?.apresentou).toBe(true)
  const gravacao = store.estadoDaGravacao()
  store.marcarApresentada('ziva')
  expect(store.estadoDaGravacao()).toBe(gravacao)
})

test('demitida, ela guarda as ordens para quando voltar; demitida de vez, sai da equipe', () => {
  store.setHired('ziva', true)
  store.setStatus('ziva', 'trabalhando')
  store.setInstrucoes('ziva', 'venda')
  expect(store.dispensar('ziva', true)).toMatchObject({
    hired: false,
    jaFoiDaEquipe: true,
    status: 'pausada',
    instrucoes: 'venda',
  })
  expect([store.dispensar('ziva', false)?.id, store.dispensar('ziva', false)]).toEqual(['ziva', null])
  expect(store.state.demitidas).toEqual(['ziva'])
})

test('de quem saiu respondendo a clientes fica a marca, até o gestor saber ou ela voltar', () => {
  const demitir = (id: string, instrucoes: string, responder: boolean) => {
    store.setHired(id, true)
    store.setInstrucoes(id, instrucoes)
    store.setAcesso(id, { numeros: [{ slot: 0, ler: true, responder }] })
    store.dispensar(id, true)
    store.gravarAgora()
    return new Store(em).getAnt(id)?.deixouClientes
  }
  expect([demitir('ziva', ' ', true), demitir('ziva', 'venda', false)]).toEqual([undefined, undefined])
  expect([demitir('ziva', 'venda', true), demitir('tevo', 'venda', true)]).toEqual([true, true])
  store.contarQueDeixouClientes('ziva')
  expect([store.getAnt('ziva'), store.setHired('tevo', true)].map((ant) => ant?.deixouClientes)).toEqual([
    undefined,
    undefined,
  ])
})

test('as pastas que o catálogo sugeria viram liberação uma vez, sem as proibidas', () => {
  const [ziva, tevo] = store.listAnts()
  const permissoes = { pastas: ['/srv/notas', ' ', '/'], escrever: true }
  const ants = [
    { ...ziva, hired: true, permissoes },
    { ...tevo, permissoes },
  ]
  writeFileSync(em('talvim-state.json'), JSON.stringify({ ants, leituraIniciada: true }))
  const reaberto = new Store(em)
  expect(reaberto.getAnt('ziva')?.acessoCliente).toEqual({
    pastas: [{ caminho: '/srv/notas', modo: 'ler-escrever' }],
  })
  expect(reaberto.getAnt('tevo')?.acessoCliente).toBeUndefined()
  reaberto.setHired('tevo', true)
  reaberto.gravarAgora()
  expect(new Store(em).getAnt('tevo')?.acessoCliente).toBeUndefined()
})

test('um acesso ilegível não libera o que o gestor talvez tivesse negado', () => {
  const [ziva] = store.listAnts()
  const acessoCliente = {
    web: 'não',
    numeros: 'nenhum',
    pastas: [{ caminho: '/srv/notas', modo: 'tudo' }, {}],
  }
  writeFileSync(em('talvim-state.json'), JSON.stringify({ ants: [{ ...ziva, acessoCliente, futuro: 1 }] }))
  expect(new Store(em).getAnt('ziva')).toMatchObject({
    acessoCliente: { web: false, numeros: [], pastas: [{ caminho: '/srv/notas', modo: 'ler' }] },
    futuro: 1,
  })
  expect(existsSync(em('talvim-state.json.corrompido'))).toBe(false)
})
