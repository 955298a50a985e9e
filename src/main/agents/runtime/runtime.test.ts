import { expect, test, vi } from 'vitest'
import { coloniaDeTeste } from '#apoio/colonia'
import type { ActionLog, HillMessage } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { AntRuntime } from './runtime'

const ant = { id: 'ziva', name: 'Ziva', apelido: ' Zi ' } as Ant

function novaObrela() {
  const registros: ActionLog[] = []
  const ditas: HillMessage[] = []
  const obrela = new AntRuntime(
    ant,
    {
      onLog: (registro) => void registros.push(registro),
      onMessage: (mensagem) => void ditas.push(mensagem),
      onAtividade: () => {},
      onNeedsApproval: () => {},
      aoPassarParaHumano: () => false,
    },
    coloniaDeTeste(),
  )
  return { obrela, ditas, resumos: () => registros.map(({ summary }) => summary) }
}

test('o expediente só conta quando muda', () => {
  const { obrela, resumos } = novaObrela()
  obrela.stop()
  obrela.start()
  obrela.start()
  obrela.stop()
  expect(resumos()).toEqual(['Zi iniciou o expediente.', 'Zi encerrou o expediente.'])
})

test('interromper alcança todas as execuções, e encerra a que não atende', async () => {
  const { obrela, resumos } = novaObrela()
  obrela.interrupt('gestor')
  const atende = { interrupt: vi.fn(async () => {}), abortar: vi.fn() }
  const naoAtende = { interrupt: vi.fn(() => Promise.reject(new Error('calado'))), abortar: vi.fn() }
  obrela.ativos.add(atende).add(naoAtende)
  obrela.interrupt('gestor')
  await vi.waitFor(() => expect(naoAtende.abortar).toHaveBeenCalledOnce())
  expect(atende.interrupt).toHaveBeenCalledOnce()
  expect(atende.abortar).not.toHaveBeenCalled()
  expect(resumos()).toEqual(['Tarefa interrompida pelo gestor.'])
})

test('a fala só leva as marcas que tem', () => {
  const { obrela, ditas } = novaObrela()
  obrela.say('oi', { semMemoria: false, arquivos: [] })
  obrela.say('li', { semMemoria: true, conteudoDeAudio: [] })
  const base = { id: expect.any(String), channelId: 'ziva', createdAt: expect.any(String) }
  const from = { kind: 'ant', id: 'ziva', name: 'Zi' }
  expect(ditas).toStrictEqual([
    { ...base, from, text: 'oi' },
    { ...base, from, text: 'li', semMemoria: true, conteudoDeAudio: [] },
  ])
})
