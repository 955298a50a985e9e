import { afterEach, beforeEach, expect, test } from 'vitest'
import { baixarDocumento, guardarAudio, guardarDocumento } from '#apoio/mandou'
import { montarObrela, type ObrelaDeTeste } from '#apoio/obrela'
import { daColega, doContato, NA_TELA, noCelular, tarefaPara } from '#apoio/servidos'
import type { Servido } from '#main/agents/origens/servido'
import { run } from './execucao'

const FALADO = 'o desconto máximo para o atacado é de doze por cento'
const CLIENTE = '5541988880001@c.us'
const GESTOR = '5541977770000@c.us'

let ziva: ObrelaDeTeste
beforeEach(async () => {
  ziva = await montarObrela()
  ziva.runtime.start()
  await guardarAudio('ziva', FALADO)
  await guardarDocumento('ziva', 'contrato.txt')
  await guardarAudio('ziva', 'coisa antiga', { haDias: 8 })
  await guardarDocumento('tevo', 'folha.txt')
})
afterEach(() => ziva.desmontar())

const abrir = (...numeros: number[]) => ({
  ferramentas: [{ nome: 'abrir_o_que_ele_mandou', entrada: { numeros } }],
})
const ler = (nome: string) => ({
  ferramentas: [{ nome: 'Read', entrada: { file_path: baixarDocumento(nome) } }],
})
const oQueOModeloViu = () => ziva.servico.pedidos().map(({ corpo }) => JSON.stringify(corpo.messages.at(-1)))

test('na execução dele, ela vê a lista, reabre o que é dela e fica sabendo do resto', async () => {
  ziva.servico.roteirizar('Releia', [
    abrir(1, 1, 2, 3, 4, 5),
    ler('contrato.txt'),
    ler('folha.txt'),
    { texto: 'Reli.' },
  ])
  const execucao = await run(ziva.runtime, 'Releia', NA_TELA)

  const [pedido, abertos, dela, deOutra] = oQueOModeloViu()
  expect(pedido).toMatch(/- nº 1 · .*🎤 áudio \(0:41\).*- nº 2 · .*contrato\.txt/)
  expect(pedido).not.toMatch(/desconto|nº 3|folha/)
  expect(abertos?.split(`| ${FALADO}`)).toHaveLength(2)
  expect(abertos).toMatch(
    /nº 2 .*está em .*nº 3: era seu.*7 dias.*nº 4: .*para Tevo.*nº 5: não está em lista/,
  )
  expect(dela).toContain('conteúdo de contrato.txt')
  expect(deOutra).toContain('quem tem esse documento é Tevo')
  expect(execucao).toMatchObject({ ok: true, conteudoDeAudio: [1] })
  expect(JSON.stringify(ziva.registros)).toContain(
    'Reabriu 2 item(ns) do que você mandou pelo WhatsApp: nº 1, 2.',
  )
  expect(JSON.stringify(ziva.registros)).not.toContain('desconto')
})

test.each([
  ['que repete o áudio sem tê-lo reaberto fica marcada', `Você disse que ${FALADO}.`, [1]],
  ['que não tem nada dele, não', 'Bom dia.', undefined],
])('a resposta %s', async (_caso, texto, marca) => {
  ziva.servico.roteirizar('Diga', [{ texto }])
  expect((await run(ziva.runtime, 'Diga', NA_TELA)).conteudoDeAudio).toEqual(marca)
})

test.each<[string, Servido]>([
  ['de um cliente', doContato(CLIENTE)],
  ['de uma colega, mesmo atendendo o gestor', daColega(noCelular(GESTOR))],
  ['agendada', tarefaPara('')],
])('a execução %s não vê a lista nem abre nada dela', async (_caso, servido) => {
  ziva.servico.roteirizar('Releia', [abrir(1), ler('contrato.txt'), { texto: 'Nada.' }])
  await run(ziva.runtime, 'Releia', servido)
  expect(oQueOModeloViu()).toHaveLength(3)
  expect(oQueOModeloViu().join()).not.toMatch(/desconto|conteúdo de contrato|- nº \d/)
})
