import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { novaMensagem } from '#main/store/conversas/nova-mensagem'
import { store } from '#main/store/store'
import { nomeProprio, O_GESTOR } from '#shared/mensagens'
import { arquivoDaOrdem, canaisDosAnexos, usarComClientes } from './anexos-dos-clientes'

const computador = computadorDeTeste()
beforeEach(() => equipeNova(computador.raiz))
afterAll(computador.apagar)

let hora = 1_700_000_000_000

/** A mensagem com que ele o anexou, e onde o arquivo ficou. */
function anexar(nome: string, channelId = 'ziva') {
  const caminho = join(computador.raiz, `${hora++}-${nome}`)
  writeFileSync(caminho, '')
  const { id } = store.appendMessage(novaMensagem({ channelId, from: O_GESTOR, text: '', anexos: [caminho] }))
  return { id, caminho }
}

test('a tabela anexada de novo toma o lugar da anterior, e sai com a mensagem', () => {
  const [antiga, fretes, nova] = [anexar('Preços.csv'), anexar('fretes.csv'), anexar('preços.csv')]
  for (const { caminho } of [antiga, fretes, nova]) usarComClientes('ziva', caminho, true)
  expect(store.anexosParaClientes('ziva')).toEqual([fretes.caminho, nova.caminho])
  store.deleteMessage(nova.id)
  expect(store.anexosParaClientes('ziva')).toEqual([fretes.caminho])
  usarComClientes('ziva', fretes.caminho, false)
  expect(store.anexosParaClientes('ziva')).toEqual([])
})

test('só o que ele anexou na conversa com ela pode servir aos clientes dela', () => {
  const deTevo = anexar('custos.csv', 'tevo')
  for (const caminho of [deTevo.caminho, '/etc/passwd']) usarComClientes('ziva', caminho, true)
  expect(store.anexosParaClientes('ziva')).toEqual([])
})

test('a lista traz o mais novo de cada nome, e também o antigo que ainda serve aos clientes', () => {
  const [antiga, , apagada] = [anexar('precos.csv'), anexar('precos.csv'), anexar('nota.pdf')]
  rmSync(apagada.caminho)
  const nomes = () => canaisDosAnexos['ants:anexos']('ziva').map(({ caminho }) => nomeProprio(caminho))
  expect(nomes()).toEqual(['precos.csv'])
  usarComClientes('ziva', antiga.caminho, true)
  expect(nomes()).toEqual(['precos.csv', 'precos.csv'])
})

test('a ordem que diz o nome inteiro de um anexo só conta onde marcá-lo', () => {
  const { caminho } = anexar('nova lista.csv')
  anexar('lista.csv')
  anexar('Estoque.xlsx')
  const ordem = 'Os preços estão em Nova Lista.csv'
  expect(arquivoDaOrdem('ziva', ordem)).toBe(
    'Para ela responder aos clientes com "nova lista.csv", marque "Usar com os clientes" no próprio arquivo, na conversa com ela ou em Minha Equipe › Ziva › Ordens permanentes.',
  )
  expect(arquivoDaOrdem('ziva', 'Siga o estoque.xlsx')).toMatch(/não consegue ler "Estoque\.xlsx".*CSV/)
  expect(store.anexosParaClientes('ziva')).toEqual([])
  usarComClientes('ziva', caminho, true)
  for (const outra of [ordem, 'Os preços estão na lista', 'Feche às 18h'])
    expect(arquivoDaOrdem('ziva', outra)).toBe('')
})
