import { expect, test, vi } from 'vitest'
import { NA_TELA } from '#apoio/servidos'
import { novaColeta } from '#main/agents/runtime/coleta'
import type { AgenteEmVoo } from './agente'
import { type Leitor, lerFluxo } from './fluxo'

test('um uso de ferramenta sem id ou sem nome em texto não segura o vigia nem vira atividade', async () => {
  async function* falas() {
    const content = [
      { type: 'tool_use', id: 7, name: 'Read', input: {} },
      { type: 'tool_use', id: 'u1', name: null, input: {} },
    ]
    yield { type: 'assistant', message: { content } }
    yield { type: 'result', subtype: 'success', result: 'Pronto.' }
  }
  const agente = { conversa: Object.assign(falas(), { close() {} }) } as unknown as AgenteEmVoo
  const [segurar, onAtividade] = [vi.fn(), vi.fn()]
  const runtime = { ant: { id: 'ziva' }, events: { onAtividade } }
  const vigia = { segurar }
  const leitor = { runtime, coleta: novaColeta(NA_TELA), vigia, aoOuvirOAgente() {} } as unknown as Leitor
  expect(await lerFluxo(agente, leitor)).toEqual({ tipo: 'resposta', texto: 'Pronto.' })
  expect([segurar.mock.calls, onAtividade.mock.calls]).toEqual([[], []])
})
