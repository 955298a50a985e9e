import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { montarEquipe, respostas } from '#apoio/equipe'
import { CANAIS_COM_ARGUMENTOS, pedidosTortos } from '#apoio/pedidos-tortos'
import { carregarConfiguracao } from '#main/conta/configuracao'
import { runtimes } from '#main/equipe/runtimes'
import { responderPedido } from '#main/plataforma/janela/pedidos'
import { canaisOrfaos } from '#main/store/conversas/ids-de-canal'
import { abrirStore, Store, store } from '#main/store/store'
import { comArgumentosConferidos, juntarTabelas } from '#main/tela/porta'
import type { Atendentes } from '#shared/canais'
import { registrarCanaisDaTela } from './canais-da-tela'

// Sem janela: o gestor diz sim a toda pergunta, fecha todo seletor, e nada se abre no sistema.
vi.mock('#main/plataforma/perguntas/perguntas', () => ({ perguntar: async () => 0 }))
vi.mock('#main/tela/seletor/seletores')
vi.mock('#main/plataforma/abrir')

const ESTADO = 'talvim-state.json'
const computador = computadorDeTeste()
let pasta: string

beforeAll(() => {
  for (const nivel of ['log', 'warn', 'error'] as const) vi.spyOn(console, nivel).mockReturnValue()
  vi.stubEnv('TALVIM_API_URL', 'http://127.0.0.1:9')
  carregarConfiguracao()
  registrarCanaisDaTela()
})
beforeEach(() => {
  const daConta = mkdtempSync(join(computador.raiz, 'conta-'))
  pasta = daConta
  runtimes.clear()
  montarEquipe(abrirStore((nome) => join(daConta, nome)))
})
afterAll(computador.apagar)

test.each(CANAIS_COM_ARGUMENTOS)(
  'nenhum argumento de %s guarda algo que a próxima abertura precise consertar',
  async (canal) => {
    const exemplos: Record<string, object> = {
      'ants:setAcesso': { ...store.getAnt('ziva')?.acessoCliente, web: true },
      'empresa:salvar': { ...store.getEmpresa() },
      'atendimento:salvar': store.getConfigAtendimento(),
      'piloto:salvar': store.getConfigPiloto(),
      'gestor:salvar': store.getContatoDoGestor(),
    }
    let anterior = ''
    for (const argumentos of pedidosTortos(canal, 'ziva', structuredClone(exemplos[canal]))) {
      const resposta = await responderPedido(canal, structuredClone(argumentos))
      const caso = JSON.stringify(argumentos)
      if ('erro' in resposta) expect(resposta.erro, caso).not.toMatch(/Cannot |is not /)
      const gravado = gravar(store, pasta)
      if (gravado === anterior) continue
      anterior = gravado
      expect(gravado, caso).not.toContain('[object Object]')
      expect(canaisOrfaos(JSON.parse(gravado)), caso).toEqual([])
      expect(ler(reaberto(gravado)), caso).toEqual(ler(gravado))
      respostas(store)
    }
  },
)

const SEMANA = { days: [1, 2], start: '08:00', end: '18:00', timezone: 'America/Sao_Paulo' }
const recusados: [caso: string, canal: string, ...argumentos: unknown[]][] = [
  ['o oitavo dia da semana', 'ants:setSchedule', 'ziva', { ...SEMANA, days: [7] }],
  ['uma hora que o relógio não tem', 'ants:setSchedule', 'ziva', { ...SEMANA, end: '24:00' }],
  ['uma hora que não se compara como texto', 'ants:setSchedule', 'ziva', { ...SEMANA, start: '8:00' }],
  ['um "false" em texto, que liberaria', 'ants:setAcesso', 'ziva', { whatsappEnviar: 'false' }],
  ['um nulo no lugar da empresa, que a apagaria', 'empresa:salvar', null],
]
test.each(recusados)('a porta recusa %s, e nada muda', async (_caso, canal, ...argumentos) => {
  const antes = gravar(store, pasta)
  expect(await responderPedido(canal, argumentos)).toEqual({ erro: expect.stringContaining('não serve') })
  expect(gravar(store, pasta)).toBe(antes)
})

const lidos: [canal: keyof Atendentes, pedidos: unknown[], recebidos: unknown[]][] = [
  ['whatsapp:qr', ['3', 'a mais'], [3]],
  ['whatsapp:qr', [], [0]],
  ['whatsapp:numeroRemover', [1.5], [-1]],
  ['ui:confirmar', [12, null], ['12', '']],
  ['seguranca:ligarNavegacao', ['true'], [false]],
  ['ants:setMemoria', ['ziva', '3'], ['ziva', 7]],
  ['ants:doGestorApagar', ['ziva'], ['ziva', null]],
  ['ants:doGestorApagar', ['ziva', 'um'], ['ziva', -1]],
  [
    'ants:setAcesso',
    ['ziva', { numeros: [8, 2, { slot: 1 }, { slot: -1 }], nova: 1 }],
    ['ziva', { numeros: [2, { slot: 1 }], nova: 1 }],
  ],
]
test.each(lidos)('%s com %j chega a quem atende como %j', (canal, pedidos, recebidos) => {
  const atendente = vi.fn()
  const conferido = comArgumentosConferidos({ [canal]: atendente })[canal] as (
    ...brutos: unknown[]
  ) => unknown
  conferido(...pedidos)
  expect(atendente.mock.calls).toEqual([recebidos])
})

test('um canal em duas tabelas não passa', () => {
  expect(() => juntarTabelas({ 'ants:list': () => [] }, { 'ants:list': () => [] })).toThrow('ants:list')
})

/** A hora em que um passe vence é refeita a cada abertura, pelos minutos que valem no atendimento. */
const ler = (gravado: string): unknown =>
  JSON.parse(gravado, (campo, valor) => (campo === 'devolveEm' ? undefined : valor))

function gravar(aberto: Store, onde: string): string {
  aberto.gravarAgora()
  return readFileSync(join(onde, ESTADO), 'utf8')
}

function reaberto(gravado: string): string {
  const copia = mkdtempSync(join(computador.raiz, 'copia-'))
  writeFileSync(join(copia, ESTADO), gravado)
  return gravar(new Store((nome) => join(copia, nome)), copia)
}
