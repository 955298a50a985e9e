import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { usarConta } from '#apoio/conta'
import { agentesDesteProcesso } from '#apoio/processos'
import { encerrarTrabalhos } from '#main/aplicativo/saida'
import { canaisDaConversa } from '#main/conversa/conversa'
import { contarPedidosInterrompidos } from '#main/conversa/pedidos-interrompidos'
import { canaisDasEntregas } from '#main/entregas/entregas'
import { store } from '#main/store/store'
import { iniciarServicoLocal, type ServicoLocal } from '../../../servico-local/servico'
import { canaisDaEquipe } from './equipe'
import { getRuntime } from './runtimes'

// A Ziva não está no catálogo do serviço local: com ele, demiti-la pediria uma confirmação.
vi.mock('#main/integrations/catalogo', () => ({ buscarCatalogo: async () => null }))

// O agente de verdade, da mensagem do gestor à resposta; só as falas do modelo são ditadas.
const computador = computadorDeTeste()
const daZiva = join(computador.documentos, 'Talvim', 'Ziva')
let servico: ServicoLocal

beforeAll(async () => {
  servico = await iniciarServicoLocal({ porta: 0, pasta: join(computador.raiz, 'servico') })
  usarConta(servico.endereco, servico.criarConta())
})
beforeEach(() => {
  equipeNova(computador.raiz)
  for (const id of ['ziva', 'tevo']) {
    store.setHired(id, true)
    canaisDaEquipe['ants:start'](id)
  }
})
afterAll(async () => {
  await servico.fechar()
  // A resposta não espera o processo do agente, que grava na pasta até sair.
  await vi.waitFor(() => expect(agentesDesteProcesso()).toEqual([]), 60_000)
  store.gravarAgora()
  computador.apagar()
})

const enviar = canaisDaConversa['chat:send']
const falas = (canal: string) => store.listMessages(canal).map(({ from, text }) => `${from.name}: ${text}`)
const esperarFalas = (canal: string, quantas: number) =>
  vi.waitFor(() => expect(falas(canal)).toHaveLength(quantas), { timeout: 60_000, interval: 50 })
const usar = (nome: string, entrada: Record<string, unknown>) => ({ ferramentas: [{ nome, entrada }] })

test('ela pergunta à colega, entrega o arquivo, e o gestor o acha na gaveta', async () => {
  const lista = join(daZiva, 'lista.md')
  servico.roteirizar('Monte a lista', [
    usar('mcp__talvim__falar_com_obrela', { obrela: 'tevo', mensagem: 'Quantos leads temos?' }),
    usar('Write', { file_path: lista, content: 'doze' }),
    { texto: 'Lista pronta.' },
  ])
  servico.roteirizar('Quantos leads temos?', [{ texto: 'Doze.' }])

  enviar('ziva', 'Monte a lista')
  await esperarFalas('ziva', 2)
  expect(falas('ziva')).toEqual(['Você: Monte a lista', 'Ziva: Lista pronta.'])
  expect(falas('grupo:tevo+ziva')).toEqual(['Ziva: Quantos leads temos?', 'Tevo: Doze.'])
  expect((await canaisDasEntregas['entregas:listar']('ziva')).arquivos).toMatchObject([
    { nome: 'lista.md', caminho: lista, origem: { obrela: 'Ziva', pedido: 'Monte a lista' } },
  ])
})

/** Responde quando o modelo já recebeu o que ela leu, e não diz mais nada. */
async function deixarNoMeio(pedido: string): Promise<void> {
  const nota = join(daZiva, 'nota.md')
  mkdirSync(daZiva, { recursive: true })
  writeFileSync(nota, 'dez')
  servico.roteirizar(pedido, [usar('Read', { file_path: nota }), { silencio: true }])
  enviar('ziva', pedido)
  await vi.waitFor(() => expect(servico.pedidos(pedido)).toHaveLength(2), { timeout: 60_000 })
}

test('demitida no meio de uma tarefa, ela para e não começa a seguinte', async () => {
  await deixarNoMeio('Some as notas')
  enviar('ziva', 'Agora os recibos')
  enviar('grupo:sula+ziva', 'Agora os recibos')
  await canaisDaEquipe['ants:dispensar']('ziva')
  await esperarFalas('ziva', 4)
  expect(falas('ziva').slice(2)).toEqual([
    'Ziva: Parei no meio desta tarefa, porque saí da equipe.',
    expect.stringContaining('Ziva não está mais na sua equipe'),
  ])
  await esperarFalas('grupo:sula+ziva', 3)
  expect(falas('grupo:sula+ziva')[2]).toBe('Ziva: Ziva não está mais na equipe e não pôde responder.')
  expect(servico.pedidos('Agora os recibos')).toEqual([])
})

async function interromper(): Promise<void> {
  canaisDaEquipe['ants:stop']('ziva')
  canaisDaEquipe['ants:interrupt']('ziva')
  await vi.waitFor(() => expect(getRuntime('ziva').estaTrabalhandoAgora()).toBe(false), { timeout: 60_000 })
}

test('se o aplicativo cai, na abertura ele diz uma vez quais pedidos ficaram no meio', async () => {
  await deixarNoMeio('Avise a Ana')
  enviar('ziva', 'Depois, o Beto')
  contarPedidosInterrompidos()
  contarPedidosInterrompidos()
  expect(falas('ziva').slice(2)).toEqual([
    expect.stringMatching(/^Talvim: O Talvim fechou antes.*«Avise a Ana» e «Depois, o Beto»/),
  ])
  await interromper()
})

test('fechado no meio de uma tarefa, o aplicativo deixa o aviso no disco, e na abertura não dá outro', async () => {
  await deixarNoMeio('Confira o caixa')
  enviar('ziva', 'Depois, o estoque')
  encerrarTrabalhos()
  const contado = falas('ziva')
  contarPedidosInterrompidos()
  expect(falas('ziva')).toEqual(contado)
  expect(readFileSync(store.file, 'utf8')).toMatch(
    /O app foi fechado enquanto eu trabalhava nesta tarefa.*antes de isto ficar pronto: «Depois, o estoque»\./s,
  )
  await interromper()
})

test('o pedido de aprovação fica no canal dela, fora da memória', async () => {
  const pedido = { assunto: 'apagar notas.md', mensagem: 'As de março saem.' }
  servico.roteirizar('Limpe a pasta', [usar('mcp__talvim__pedir_aprovacao', pedido), { texto: 'Aguardo.' }])
  enviar('ziva', 'Limpe a pasta')
  await esperarFalas('ziva', 3)
  expect(falas('ziva')[1]).toMatch(/^Ziva: .*sua aprovação.*apagar notas\.md — As de março saem\./s)
  expect(store.mensagensParaMemoria('ziva', 1, true)).toHaveLength(2)
})
