import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { idDoNome } from '#main/base/lista-em-arquivo'
import { arquivoDoCliente, pastaDoCliente } from '#main/conta/conta'
import { type EntradaDeReceita, type Nome, type PassoDaReceita, ultimoAperto } from '#shared/receitas'
import {
  acharReceita,
  amarrarCredencial,
  apagarReceita,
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
  const CAFE: Nome = { texto: 'Café', caminho: 'h3', vez: { numero: 1, de: 1 } }
  const passos = [
    { acao: 'abrir', url: 'https://loja.com/' },
    { acao: 'clicar', alvo: { coisa: 'Entrar' } },
    { acao: 'digitar', alvo: { coisa: '(senha)' }, segredo: true },
    { acao: 'escolher', alvo: { coisa: 'Cidade' }, valor: 'Belém' },
    { acao: 'aguardar', alvo: { coisa: 'Total' } },
    {
      acao: 'ler',
      alvo: { coisa: '(dinheiro)', rotulos: [{ texto: 'Saldo', caminho: 'dt', lado: 'depois' }] },
      nome: 'saldo',
    },
    {
      acao: 'clicar',
      alvo: { coisa: '(figura 1x)', qual: { linha: [CAFE] }, opcoes: [{ linha: [CAFE] }] },
    },
    { acao: 'clicar', alvo: { coisa: '(dia)', qual: { dia: '-20' } } },
    { acao: 'voar' },
  ]
  expect(canaisDasReceitas['receitas:passosLegiveis'](passos)).toEqual([
    '1. Abrir https://loja.com/',
    '2. Clicar em "Entrar"',
    '3. Digitar a senha guardada',
    '4. Selecionar "Belém" em "Cidade"',
    '5. Aguardar "Total" aparecer',
    '6. Ler saldo — o valor, junto de «Saldo»',
    '7. Clicar em uma figura, na linha de «Café»',
    '8. Clicar no dia 20 do mês',
    '9. voar',
  ])
})

test.for<[caso: string, ultimo: PassoDaReceita, esperado: string | undefined]>([
  ['um botão', { acao: 'clicar', alvo: { coisa: 'Enviar pedido' } }, '«Enviar pedido»'],
  ['um texto comprido', { acao: 'clicar', alvo: { coisa: 'Aceito os termos '.repeat(9) } }, 'o passo 2'],
  ['uma figura', { acao: 'clicar', alvo: { coisa: '(figura 1x)' } }, 'o passo 2'],
  ['um Enter', { acao: 'digitar', alvo: { coisa: 'Recado' }, enter: true }, 'o passo 2'],
  ['nada: ela só lê', { acao: 'ler', alvo: { coisa: 'Total' } }, undefined],
])('o último aperto é %s', ([, ultimo, esperado]) => {
  const passos = [{ acao: 'abrir' }, ultimo, { acao: 'ler', alvo: { coisa: 'Pedido' } }]
  expect(ultimoAperto(passos)?.nome).toBe(esperado)
})

test('de uma senha clicada tecla por tecla só se salva que havia um teclado', () => {
  const clicar = (texto: string) => ({ acao: 'clicar', alvo: { coisa: texto } })
  const senha = ['7 ou 3', '9 ou 1', 'Limpar', '0 ou 5', '2 ou 8'].map(clicar)
  const figuras = [4, 1, 4, 3, 2].map((i) => ({ acao: 'clicar', alvo: { coisa: `(figura ${i})` } }))
  const salvos = (passos: PassoDaReceita[]) => {
    salvarReceita({ ...PRECO, id: 'banco', passos: [clicar('Entrar'), ...passos] })
    return acharReceita('banco')?.passos.map(({ acao, alvo }) => alvo?.coisa ?? acao)
  }
  expect(salvos(senha)).toEqual(['Entrar', 'teclado', 'Limpar'])
  expect(salvos(figuras)).toEqual(['Entrar', 'teclado'])
  expect(salvos(['2', '3', '12'].map(clicar))).toEqual(['Entrar', '2', '3', '12'])
})
