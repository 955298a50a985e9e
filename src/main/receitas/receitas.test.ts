import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { idDoNome } from '#main/base/lista-em-arquivo'
import { arquivoDoCliente, pastaDoCliente } from '#main/conta/conta'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import type { EntradaDeReceita } from '#shared/receitas'
import {
  acharReceita,
  amarrarCredencial,
  apagarReceita,
  apagarSenhasDeTeclado,
  listarReceitas,
  registrarResultado,
  salvarReceita,
} from './receitas'
import { canaisDasReceitas } from './tela'

const PRECO: EntradaDeReceita = {
  nome: ' Preço ',
  dominios: ['Loja.com', 'loja.com'],
  passos: [{ acao: 'rolar' }],
}
const arquivo = () => arquivoDoCliente('receitas.json')

let computador: ReturnType<typeof computadorDeTeste>
beforeEach(() => {
  computador = computadorDeTeste()
  mkdirSync(pastaDoCliente(), { recursive: true })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => computador.apagar())

const noventaENove = ['a', ...Array.from({ length: 98 }, (_, i) => `a-${i + 2}`)]
test.for<[nome: string, existentes: string[], id: string]>([
  ['Preço do Açaí!', [], 'preco-do-acai'],
  ['Preço do Açaí!', ['preco-do-acai'], 'preco-do-acai-2'],
  ['../?!', [], 'automacao'],
  [`${'a'.repeat(39)} b`, [], `${'a'.repeat(39)}-`],
  ['A', noventaENove.slice(0, -1), 'a-99'],
  ['A', noventaENove, 'a-1234'],
])('o id de "%s"', ([nome, existentes, id]) => expect(idDoNome(nome, 'automacao', existentes, 1234)).toBe(id))

test.for<[Partial<EntradaDeReceita>, string]>([
  [{ nome: ' ', passos: [] }, 'dê um nome à automação.'],
  [{ passos: [], dominios: [] }, 'a automação não tem passos.'],
  [{ dominios: [' '] }, 'a automação não tem domínio nenhum.'],
])('%j é recusada', ([mudanca, motivo]) => {
  expect([salvarReceita({ ...PRECO, ...mudanca }), listarReceitas()]).toEqual([{ ok: false, motivo }, []])
})

test('salvar de novo troca no mesmo lugar e mantém o que a entrada não traz', () => {
  const parametros = [{ nome: 'cidade', padrao: 'Belém' }]
  const ultima = { ok: true, em: 'ontem', dados: [], duracaoMs: 5 }
  salvarReceita({ ...PRECO, parametros }, 0)
  salvarReceita({ ...PRECO, nome: 'Rascunho' })
  registrarResultado('preco', ultima)
  expect([amarrarCredencial('preco', 'c1'), amarrarCredencial('outra', 'c1')]).toEqual([true, false])

  salvarReceita(
    { ...PRECO, id: 'preco', passos: [{ acao: 'digitar', segredo: true, valor: 'em claro' }] },
    1000,
  )
  expect(listarReceitas()).toEqual([
    {
      id: 'preco',
      nome: 'Preço',
      dominios: ['loja.com'],
      parametros,
      passos: [{ acao: 'digitar', segredo: true }],
      criadaEm: '1970-01-01T00:00:00.000Z',
      atualizadaEm: '1970-01-01T00:00:01.000Z',
      ultima,
      credencialId: 'c1',
    },
    expect.objectContaining({ id: 'rascunho' }),
  ])
  amarrarCredencial('preco', null)
  expect(acharReceita('preco')).not.toHaveProperty('credencialId')
  expect(apagarReceita('preco')).toMatchObject([{ id: 'rascunho' }])
})

test('o que o disco recusa é dito, e nada muda', () => {
  salvarReceita(PRECO)
  const antes = listarReceitas()
  mkdirSync(`${arquivo()}.tmp`)
  expect(salvarReceita({ ...PRECO, nome: 'Outra' })).toMatchObject({ ok: false })
  expect(() => apagarReceita('preco')).toThrow('não consegui gravar')
  expect(() => amarrarCredencial('preco', 'c1')).toThrow('não consegui gravar')
  expect(listarReceitas()).toEqual(antes)

  rmSync(arquivo())
  mkdirSync(arquivo())
  expect(listarReceitas).toThrow('não consegui ler')
})

test.for(['{"receitas": [{"id": "preco"', '{"receitas": {"id": "preco"}}'])(
  '%s é posto de lado',
  (estragado) => {
    writeFileSync(arquivo(), estragado)
    expect([listarReceitas(), apagarReceita('preco')]).toEqual([[], []])
    expect(salvarReceita(PRECO).ok).toBe(true)
    expect(readFileSync(`${arquivo()}.ilegivel`, 'utf8')).toBe(estragado)
  },
)

test('do arquivo, só fica o que tem id, nome e passos', () => {
  const boa = { id: 'a', nome: 'A', passos: [null] }
  writeFileSync(arquivo(), JSON.stringify({ receitas: [7, { ...boa, id: '' }, { ...boa, passos: {} }, boa] }))
  expect(listarReceitas()).toMatchObject([{ id: 'a', dominios: [], parametros: [], passos: [{ acao: '' }] }])
})

test('cada passo é lido em uma linha', () => {
  const tabela = { linha: 2, coluna: 3 }
  const passos = [
    { acao: 'abrir', url: 'https://loja.com/' },
    { acao: 'clicar', alvo: { texto: 'Entrar', id: 'b' } },
    { acao: 'digitar', alvo: { id: 'chave' }, segredo: true },
    { acao: 'escolher', alvo: { rotulo: 'Cidade', id: 'c' }, valor: 'Belém' },
    { acao: 'aguardar', alvo: { css: 'p' } },
    { acao: 'ler', alvo: { css: 'td', tabela } },
    { acao: 'voar' },
  ]
  expect(canaisDasReceitas['receitas:passosLegiveis'](passos)).toEqual([
    '1. Abrir https://loja.com/',
    '2. Clicar em "Entrar"',
    '3. Digitar a senha guardada em "chave"',
    '4. Selecionar "Belém" em "Cidade"',
    '5. Aguardar "p" aparecer',
    '6. Ler dado — de "linha 2, coluna 3"',
    '7. voar',
  ])
})

test('uma automação de antes continua na linha em que foi gravada', () => {
  const dado = { colunasDosNomes: [''], forma: 'preço', vez: 1, de: 1, secao: 'precos', coluna: 'Venda' }
  const alvos = [
    { texto: '9,00', dado: { ...dado, linhas: [['Açaí']], tambem: '5 kg' } },
    { texto: '5,43', dado: { ...dado, linhas: [['a data mais recente']] }, tabela: { linha: 9, coluna: 2 } },
    { texto: '7,00', dado: null, css: 'p' },
  ]
  const passos = [
    { acao: 'clicar', alvo: { texto: 'Ver', linha: ['Moinho', 'sp'], secao: '' } },
    ...alvos.map((alvo) => ({ acao: 'ler', nome: 'v', alvo })),
  ]
  writeFileSync(arquivo(), JSON.stringify({ receitas: [{ id: 'a', nome: 'A', passos }] }))
  expect(canaisDasReceitas['receitas:passosLegiveis'](acharReceita('a')?.passos ?? [])).toEqual([
    '1. Clicar em "Ver", na linha de «Moinho · sp»',
    '2. Ler v — de "9,00", na linha de «Açaí · 5 kg», coluna «Venda»',
    '3. Ler v — de "5,43", na última linha, coluna «Venda»',
    '4. Ler v — de "7,00"',
  ])
})

test('a senha já gravada tecla por tecla sai do disco e das cópias dele, e o resto fica', () => {
  const clicar = (texto: string) => ({ acao: 'clicar', alvo: { texto, css: '#teclado > button' } })
  const senha = ['7 ou 3', '9 ou 1', 'Limpar', '0 ou 5', '2 ou 8'].map(clicar)
  const banco = { id: 'banco', nome: 'Banco', dominios: ['b.com'], passos: [clicar('Entrar'), ...senha] }
  const paginas = { ...banco, id: 'paginas', passos: ['2', '3', '12'].map(clicar) }
  const gravado = JSON.stringify({ receitas: [banco, paginas] })
  const copias = [join(pastaDeDados(), 'receitas.json'), `${arquivo()}.ilegivel`]
  for (const caminho of [arquivo(), ...copias]) writeFileSync(caminho, gravado)

  expect([apagarSenhasDeTeclado(), apagarSenhasDeTeclado()]).toEqual([true, false])
  expect(listarReceitas().map(({ passos }) => passos.map(({ acao, alvo }) => alvo?.texto ?? acao))).toEqual([
    ['Entrar', 'teclado', 'Limpar'],
    ['2', '3', '12'],
  ])
  for (const caminho of [arquivo(), ...copias])
    expect(existsSync(caminho) && readFileSync(caminho, 'utf8')).not.toContain(' ou ')
})
