import { mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { montarKit } from '#apoio/kit'
import { listarComoNoOneDrive } from '#apoio/onedrive'
import { estaMaquina } from '#main/caminhos/maquina'
import { getRuntime } from '#main/equipe/runtimes'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import { store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import type { Ant } from '#shared/obrelas'
import { canaisDasEntregas } from './entregas'
import {
  garantirPastasDeEntrega,
  garantirPastasDoCanal,
  nomeDaPastaDaObrela,
  nomeDePasta,
  pastaDoCanal,
} from './pastas-de-entrega'

const computador = computadorDeTeste()
const daZiva = join(computador.documentos, 'Talvim', 'Ziva')
// O OneDrive levou Documentos, devolveu-a e ficou com o que estava nela.
const oneDrive = join(computador.raiz, 'OneDrive')
const daZivaNoOneDrive = join(oneDrive, 'Talvim', 'Ziva')
mkdirSync(pastaDeDados())
writeFileSync(join(pastaDeDados(), 'pastas-do-gestor.json'), JSON.stringify([{ documentos: oneDrive }]))
const listar = canaisDasEntregas['entregas:listar']
const abrir = canaisDasEntregas['entregas:abrir']

beforeEach(() => equipeNova(computador.raiz))
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})
afterAll(computador.apagar)

function criar(caminho: string, idadeEmMinutos = 0): string {
  mkdirSync(dirname(caminho), { recursive: true })
  writeFileSync(caminho, 'x')
  const em = new Date(Date.now() - idadeEmMinutos * 60_000)
  utimesSync(caminho, em, em)
  return caminho
}

const mensagem = (dados: Partial<HillMessage>): HillMessage => ({
  id: crypto.randomUUID(),
  channelId: 'ziva',
  from: { kind: 'ant', id: 'ziva', name: 'Ziva' },
  text: 'Pronto',
  createdAt: new Date().toISOString(),
  ...dados,
})
const entregue = (caminho: string) => ({ caminho, nome: 'x', operacao: 'criado' }) as const

const nomes: [texto: string, pasta: string][] = [
  ['Vendas/Sul: 2026', 'Vendas-Sul- 2026'],
  ['..', 'sem-nome'],
  ['  Ana \t Rosa. . ', 'Ana Rosa'],
  ['a'.repeat(70), 'a'.repeat(60)],
  [`${'a'.repeat(59)} b`, 'a'.repeat(59)],
]
for (const [texto, pasta] of nomes) {
  test(`a pasta de "${texto}" é "${pasta}"`, () => expect(nomeDePasta(texto)).toBe(pasta))
}

test('onde o próprio aplicativo ou um servidor toma a pasta de costume, as entregas têm outra', async () => {
  const { reservas, discosDeRede, ambiente } = estaMaquina
  onTestFinished(() => void Object.assign(estaMaquina, { reservas, discosDeRede, ambiente }))
  const entregar = async () => {
    expect(await garantirPastasDeEntrega('ziva')).toBe(true)
    return pastaDoCanal('ziva')
  }
  const programa = [join(computador.documentos, 'talvim')]
  Object.assign(estaMaquina, { reservas: undefined, ambiente: () => ({ ...ambiente(), programa }) })
  expect(await entregar()).toBe(join(computador.documentos, 'Entregas do Talvim', 'Ziva'))

  vi.stubEnv('HOME', computador.raiz)
  estaMaquina.discosDeRede = [computador.documentos]
  expect(await entregar()).toBe(join(computador.raiz, 'Entregas do Talvim', 'Ziva'))
})

test('duas de um mesmo nome, ou uma chamada Grupos, levam o id na pasta', () => {
  const obrela = (id: string, name: string) => ({ id, name }) as Ant
  const equipe = [obrela('ana', 'Ana'), obrela('ana-2', 'ANA'), obrela('g', 'Grupos'), obrela('rui', '')]
  expect(equipe.map((ant) => nomeDaPastaDaObrela(ant, equipe))).toEqual([
    'Ana (ana)',
    'ANA (ana-2)',
    'Grupos (g)',
    'rui',
  ])
})

test('a mensagem de uma Obrela só leva arquivos da pasta do canal dela', () => {
  const dela = criar(join(daZiva, 'nota.pdf'))
  const deOutra = join(computador.documentos, 'Talvim', 'Ziva2', 'nota.pdf')
  const { events } = getRuntime('ziva')
  events.onMessage(mensagem({ arquivos: [entregue(dela), entregue(deOutra)] }))
  events.onMessage(mensagem({ arquivos: [entregue(deOutra)] }))
  const [primeira, segunda] = store.listMessages('ziva')
  expect(primeira?.arquivos).toEqual([entregue(dela)])
  expect(segunda).not.toHaveProperty('arquivos')
})

test('a gaveta mostra os 200 mais novos, e de qual pedido veio cada um', async () => {
  expect(await listar('ziva')).toMatchObject({ arquivos: expect.any(Array), truncado: false })
  for (let i = 0; i < 201; i++) criar(join(daZiva, `${i}.txt`), i + 1)
  const nota = criar(join(daZiva, 'nota.pdf'))
  store.appendMessage(
    mensagem({ from: { kind: 'gestor', id: 'gestor', name: 'Você' }, text: 'Faça\n a   nota' }),
  )
  store.appendMessage(mensagem({ id: 'm1', arquivos: [entregue(nota)] }))

  const { arquivos, truncado, erro } = await listar('ziva')
  expect([arquivos.length, truncado, erro]).toEqual([200, true, undefined])
  expect(arquivos[0]).toMatchObject({
    nome: 'nota.pdf',
    bytes: 1,
    origem: { mensagemId: 'm1', obrela: 'Ziva', pedido: 'Faça a nota' },
  })
  expect(arquivos.slice(1, 3).map((arquivo) => [arquivo.nome, arquivo.origem])).toEqual([
    ['0.txt', undefined],
    ['1.txt', undefined],
  ])
})

test('a gaveta mostra também o que o OneDrive guarda', async () => {
  criar(join(daZiva, 'no-onedrive.pdf'), -1)
  // O Word aberto e o próprio Windows deixam estes, que ninguém entregou.
  for (const nome of ['~$onedrive.docx', '.~lock.no.csv#', 'desktop.ini']) criar(join(daZiva, nome), -2)
  listarComoNoOneDrive()
  const deAntes = criar(join(daZivaNoOneDrive, 'de-antes.pdf'), -3)
  store.appendMessage(mensagem({ id: 'm2', arquivos: [entregue(join(daZiva, 'de-antes.pdf'))] }))
  expect((await listar('ziva')).arquivos.slice(0, 2)).toMatchObject([
    { caminho: deAntes, origem: { mensagemId: 'm2' } },
    { nome: 'no-onedrive.pdf' },
  ])
})

test('ela alcança o que a gaveta mostra, e o caderno que ficou no OneDrive continua um só', async () => {
  const { usar } = montarKit()
  const deAntes = criar(join(daZivaNoOneDrive, 'pedidos.csv'))
  expect(await usar('procurar_arquivo', { pasta: daZivaNoOneDrive, padrao: 'pedidos*' })).toContain(deAntes)
  const anotado = await usar('anotar_no_arquivo', { arquivo: join(daZiva, 'pedidos.csv'), texto: 'Rita' })
  expect(anotado).toBe(`Anotado em ${deAntes}.`)
  // As ordens dele ainda citam o lugar antigo de um que voltou.
  const voltou = criar(join(daZiva, 'fiado.csv'))
  const citado = join(daZivaNoOneDrive, 'fiado.csv')
  expect(await usar('anotar_no_arquivo', { arquivo: citado, texto: 'Rui' })).toBe(`Anotado em ${voltou}.`)
})

test('um clique só abre documento da pasta da conversa', async () => {
  const caminhoDoSistema = process.env.PATH
  // Quem passou por todas as conferências para só aqui, e um computador ocupado demora a dizer que falhou.
  writeFileSync(join(computador.raiz, 'xdg-open'), '#!/bin/sh\n/bin/sleep 2.5\nexit 3\n', { mode: 0o755 })
  process.env.PATH = computador.raiz
  criar(join(daZivaNoOneDrive, 'levada.pdf'))
  const casos: [canal: string, caminho: string, erro: string][] = [
    ['ninguem', join(daZiva, 'nota.pdf'), 'Não sei de quem é esta conversa.'],
    ['ziva', join(daZiva, 'nota.pdf.exe'), 'Não abro este tipo de arquivo daqui (.exe)'],
    ['ziva', join(daZiva, 'v1.2', 'nota'), 'Não abro este tipo de arquivo daqui (sem extensão)'],
    ['ziva', join(daZiva, '..', 'Tevo', 'nota.pdf'), 'Esse arquivo não é desta conversa.'],
    ['tevo', join(daZiva, 'nota.pdf'), 'Esse arquivo não é desta conversa.'],
    ['ziva', join(daZiva, 'movida.pdf'), 'O arquivo "movida.pdf" não está mais na pasta'],
    ['ziva', `${daZivaNoOneDrive}/../Tevo/nota.pdf`, 'Esse arquivo não é desta conversa.'],
    ['ziva', join(daZivaNoOneDrive, 'movida.pdf'), 'O arquivo "movida.pdf" não está mais na pasta'],
    ['ziva', criar(join(daZiva, 'nota.PDF')), 'O computador não abriu este arquivo.'],
    ['ziva', join(daZivaNoOneDrive, 'nota.PDF'), 'O computador não abriu este arquivo.'],
    // Entregue antes de o OneDrive levar Documentos, ou enquanto ela estava lá.
    ['ziva', join(daZiva, 'levada.pdf'), 'O computador não abriu este arquivo.'],
    ['ziva', join(daZivaNoOneDrive, 'levada.pdf'), 'O computador não abriu este arquivo.'],
    ['tevo', join(daZivaNoOneDrive, 'levada.pdf'), 'Esse arquivo não é desta conversa.'],
  ]
  for (const [canal, caminho, erro] of casos) {
    expect(await abrir(canal, caminho), caminho).toEqual({ ok: false, erro: expect.stringContaining(erro) })
  }
  process.env.PATH = caminhoDoSistema
})

test('o gestor escreve no grupo e as pastas de todas ficam prontas', async () => {
  const canal = 'grupo:sula+tevo'
  store.appendMessage(mensagem({ channelId: canal }))
  await garantirPastasDoCanal(canal)
  for (const id of ['sula', 'tevo', canal]) {
    expect(await listar(id)).toEqual({ pasta: pastaDoCanal(id), arquivos: [], truncado: false })
  }
  expect(pastaDoCanal(canal)).toBe(join(computador.documentos, 'Talvim', 'Grupos', 'Sula + Tevo'))
})
