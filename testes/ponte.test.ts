import { runInNewContext } from 'node:vm'
import { expect, test, vi } from 'vitest'
import { chamada } from '#main/plataforma/navegadores/scripts-das-paginas'
import { ENTRADA, SAIDA } from '#shared/scripts-das-paginas'
import { montarApi, type Ouvir, type Pedir } from '../src/preload/api'

type Metodo = (...argumentos: unknown[]) => unknown

const SEM_METODO = ['anexos:pasta', 'whatsapp:esquecerTerceiros']

test('cada método pede um canal só dele, e nenhum alcança os que não são das telas', () => {
  const { api, pedidos } = comPedidos()
  const { on, receitas, ...grupos } = api
  const { aoGravar, ...daReceita } = receitas
  const metodos = metodosDe({ ...grupos, daReceita })
  for (const metodo of metodos) metodo()

  const canais = pedidos.map(([canal]) => canal)
  expect(new Set(canais).size).toBe(metodos.length)
  expect(canais.filter((canal) => SEM_METODO.includes(canal))).toEqual([])
})

test('só os argumentos com padrão são preenchidos; os outros continuam ausentes', () => {
  const { api, pedidos } = comPedidos()
  void api.chat.send('ziva', 'oi')
  void api.whatsapp.qr()
  void api.whatsapp.status(3)
  void api.tarefas.agora('limpeza')
  void api.ui.confirmar('Apagar?')
  void api.gestor.salvar({} as never)
  // Um botão ligado direto ao método manda o clique.
  void (api.contas.sair as Metodo)({ type: 'click' })
  expect(pedidos).toEqual([
    ['chat:send', ['ziva', 'oi', [], []]],
    ['whatsapp:qr', [0]],
    ['whatsapp:status', [3]],
    ['tarefas:agora', ['limpeza', false]],
    ['ui:confirmar', ['Apagar?', '']],
    ['gestor:salvar', [{}]],
    ['contas:sair', []],
  ])
})

test('cada ouvinte sai sozinho, e o aviso sem carga chega sem argumento', async () => {
  const { api, avisar } = await naJanela()
  const [um, outro, semCarga] = [vi.fn(), vi.fn(), vi.fn()]
  const remover = api.on.notification(um)
  api.on.notification(um)
  api.on.notification(outro)
  api.on.antsChanged(semCarga)

  remover()
  remover()
  avisar({ evento: 'talvim:notification', carga: { title: 'Oi', body: '' } })
  avisar({ evento: 'talvim:antsChanged' })
  expect(um.mock.calls).toEqual([[{ title: 'Oi', body: '' }]])
  expect(outro).toHaveBeenCalledTimes(1)
  expect(semCarga.mock.calls).toEqual([[]])
})

function comPedidos() {
  const pedidos: [canal: string, argumentos: unknown[]][] = []
  const pedir: Pedir = async (canal, argumentos) => void pedidos.push([canal, argumentos])
  return { pedidos, api: montarApi(pedir, () => () => {}) }
}

function metodosDe(grupo: object): Metodo[] {
  return Object.values(grupo).flatMap((valor) => (typeof valor === 'function' ? valor : metodosDe(valor)))
}

/** As primitivas de verdade, como a janela as prepara. */
async function naJanela() {
  const origem = 'https://pagina.teste'
  const mundo: Record<string, unknown> = {
    [SAIDA]: () => {},
    location: { origin: origem },
    addEventListener: () => {},
  }
  mundo.window = mundo.top = mundo
  runInNewContext(await chamada('janela', 'ligarPedidos', origem), mundo)
  return {
    api: montarApi(mundo.__talvimPedir as Pedir, mundo.__talvimOuvir as Ouvir),
    avisar: (recado: object) => (mundo[ENTRADA] as (texto: string) => void)(JSON.stringify(recado)),
  }
}
