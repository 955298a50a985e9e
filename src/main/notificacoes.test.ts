import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { configurarConexoes } from './agents/guarda/acesso'
import { computadorDeTeste, equipeNova } from './computador-de-teste'
import { type ConsultaPublica, registroSemConexoes } from './integrations/conexoes-publicas'
import { colonia, getRuntime } from './runtimes'
import { store } from './store/store'

const central = vi.hoisted(() => ({ avisos: [] as string[] }))
// A central do sistema operacional não existe em um teste sem janela.
vi.mock('./plataforma/avisos', () => ({
  avisosDisponiveis: () => true,
  criarAviso: ({ corpo }: { corpo: string }) => ({
    mostrar: () => central.avisos.push(corpo),
    fechar: () => {},
    aoFechar: () => {},
  }),
}))

const computador = computadorDeTeste()
beforeEach(() => {
  equipeNova(computador.raiz)
  store.setHired('ziva', true)
  store.setHired('tevo', true)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  configurarConexoes(registroSemConexoes)
  vi.restoreAllMocks()
})
afterAll(computador.apagar)

test('o que uma Obrela escreve nunca vai para a central de avisos do sistema', async () => {
  const escrito = 'Rita, 41 99999-0000'
  const consulta = { nome: escrito, somenteGestor: false } as ConsultaPublica
  configurarConexoes({
    ...registroSemConexoes,
    consultasDaObrela: (id) => (id === 'tevo' ? [consulta] : []),
  })
  colonia.avisarGestor('ziva', escrito, escrito)
  colonia.salvarOrdem('ziva', escrito)
  colonia.passarParaHumano?.('ziva', '5541999990000@c.us', escrito, 0)
  await colonia.guardarHistoricoDoGrupo?.('ziva', '120363000000000001@g.us', escrito, true)
  await colonia.falarCom('ziva', 'tevo', 'Quanto a Rita deve?')
  getRuntime('ziva').events.onNeedsApproval(escrito)
  expect(central.avisos).toHaveLength(6)
  expect(central.avisos.filter((aviso) => aviso.includes('Rita'))).toEqual([])
})
