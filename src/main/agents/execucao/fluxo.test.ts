import { expect, test, vi } from 'vitest'
import { pastaDeTeste } from '#apoio/pasta'
import { NA_TELA } from '#apoio/servidos'
import { PREFIXO_MCP } from '#main/agents/guarda/concessoes'
import { novaColeta } from '#main/agents/runtime/coleta'
import { abrirStore } from '#main/store/store'
import type { AgenteEmVoo } from './agente'
import { frasedoQueFaz } from './atividade'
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

test('o gestor lê com que colega ela fala pelo nome, e não pelo id', () => {
  abrirStore(pastaDeTeste())
  const falando = (obrela: string) => frasedoQueFaz(`${PREFIXO_MCP}falar_com_obrela`, { obrela })
  expect([falando('tevo'), falando('Tevo')]).toEqual(['falando com Tevo', 'falando com Tevo'])
})
