import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { comEntregas } from '#apoio/acessos'
import type { AcessoCliente, Ant } from '#shared/obrelas'
import { resolverAcesso } from './acesso'

afterEach(() => {
  vi.restoreAllMocks()
  comEntregas(() => [])
})

const acesso = (acessoCliente?: unknown, permissoes?: Ant['permissoes'], id = 'ana') =>
  resolverAcesso({
    id,
    ...(acessoCliente !== undefined && { acessoCliente: acessoCliente as AcessoCliente }),
    ...(permissoes && { permissoes }),
  })

test('sem nada liberado, vale o catálogo; a agenda e o histórico de grupo, nunca', () => {
  expect(acesso()).toMatchObject({
    numeros: [{ slot: 0, ler: true, responder: false }],
    whatsappLer: true,
    whatsappEnviar: false,
    falarComObrelas: true,
    web: true,
    agenda: false,
    historicoGrupo: false,
    pastasLeitura: [],
  })
  expect(acesso({ agenda: 'true', historicoGrupo: 1 })).toMatchObject({
    agenda: false,
    historicoGrupo: false,
  })
  expect(acesso({ web: false }, { web: true }).web).toBe(false)
  expect(acesso({}, { web: false }).web).toBe(false)
})

const numeros: [caso: string, acessoCliente: unknown, esperado: unknown[]][] = [
  [
    'sem a lista, só o principal',
    { whatsappLer: false, whatsappEnviar: true },
    [{ slot: 0, ler: false, responder: true }],
  ],
  ['a lista vazia é nenhum', { numeros: [], whatsappLer: true, whatsappEnviar: true }, []],
  [
    'responder inclui ler, e o que não é número sai',
    {
      numeros: [2, { slot: 1, responder: true }, { slot: -1, ler: true }, '3', null, { slot: 4, ler: 'sim' }],
    },
    [
      { slot: 2, ler: true, responder: false },
      { slot: 1, ler: true, responder: true },
      { slot: 4, ler: false, responder: false },
    ],
  ],
]
for (const [caso, acessoCliente, esperado] of numeros) {
  test(`números: ${caso}`, () => {
    const { numeros: dela, whatsappLer, whatsappEnviar } = acesso(acessoCliente)
    expect(dela).toEqual(esperado)
    expect(whatsappLer).toBe(dela.some((numero) => numero.ler))
    expect(whatsappEnviar).toBe(dela.some((numero) => numero.responder))
  })
}

test('pastas: a de entrega entra nas duas listas, a repetida fica uma vez, a proibida não entra', () => {
  const docs = join(tmpdir(), 'docs')
  const entrega = join(tmpdir(), 'entrega')
  comEntregas((id) => (id === 'ana' ? [`${docs}/`, entrega, '/', ' '] : []))
  const pastas = [
    { caminho: ` ${docs} `, modo: 'ler' },
    { caminho: '/', modo: 'ler-escrever' },
    { caminho: '', modo: 'ler-escrever' },
  ]
  expect(acesso({ pastas })).toMatchObject({
    pastasLeitura: [`${docs}/`, entrega],
    pastasEscrita: [`${docs}/`, entrega],
    pastasEntrega: [`${docs}/`, entrega],
  })
})

test('uma Obrela sem id não herda as pastas de ninguém, e a falha de quem monta as pastas não tira o resto', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const provedor = vi.fn((): string[] => {
    throw new Error('sem equipe')
  })
  comEntregas(provedor)
  expect(acesso({}, {}, '  ').pastasEntrega).toEqual([])
  expect(provedor).not.toHaveBeenCalled()
  const docs = join(tmpdir(), 'docs')
  expect(acesso({ pastas: [{ caminho: docs, modo: 'ler' }] })).toMatchObject({
    pastasLeitura: [docs],
    pastasEntrega: [],
  })
})
