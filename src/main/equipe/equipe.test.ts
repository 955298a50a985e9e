import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { comConexoes, linhaDeBanco, linhaDeConsulta } from '#apoio/conexoes'
import { QUEM_CHAMA } from '#apoio/servidos'
import * as apresentacao from '#main/agents/entradas/apresentacao'
import { lembrarAudioNaTabela } from '#main/agents/memoria/audios-do-gestor'
import { remember } from '#main/agents/memoria/conversas'
import { levarTudoParaOutroId } from '#main/aplicativo/troca-de-id'
import { estaMaquina } from '#main/caminhos/maquina'
import { catalogo as conexoes } from '#main/conexoes/registro/catalogo'
import { arquivoDoCliente } from '#main/conta/conta'
import { store } from '#main/store/store'
import * as janela from '#main/tela/janela-principal'
import { pararDeVigiar, vigiarGrupo } from '#main/whatsapp/historico-grupo/indice'
import type { PastaLiberada } from '#shared/obrelas'
import { canaisDaEquipe } from './equipe'
import { colonia, excecaoManual, getRuntime, runtimes } from './runtimes'

const computador = computadorDeTeste()
const aondeLeva = estaMaquina.aondeLeva

beforeEach(() => {
  equipeNova(computador.raiz)
  store.setHired('ziva', true)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  estaMaquina.aondeLeva = aondeLeva
  vi.restoreAllMocks()
})
afterAll(computador.apagar)

const pasta = (nome: string, modo: PastaLiberada['modo'] = 'ler'): PastaLiberada => ({
  caminho: join(computador.documentos, nome),
  modo,
})
const liberar = (...pastas: PastaLiberada[]) => canaisDaEquipe['ants:setAcesso']('ziva', { pastas })
const liberadas = () => store.getAnt('ziva')?.acessoCliente?.pastas

test('quem é demitida para o que está fazendo, e o runtime antigo não volta', async () => {
  canaisDaEquipe['ants:start']('ziva')
  const antigo = getRuntime('ziva')
  const interrupt = vi.fn(async () => {})
  antigo.ativos.add({ interrupt, abortar: () => {} })

  remember(
    antigo.conversas,
    { chatId: '5541999990000@c.us', slot: 0 },
    { tipo: 'nota', texto: 'A Rita quer dois bolos' },
  )
  const avisos = vi.spyOn(janela, 'avisarTela')
  const equipe = await canaisDaEquipe['ants:dispensar']('ziva')
  expect(interrupt).toHaveBeenCalledOnce()
  expect(antigo.isRunning()).toBe(false)
  expect(equipe.find((ant) => ant.id === 'ziva')).toMatchObject({ hired: false, status: 'pausada' })
  expect(excecaoManual.has('ziva')).toBe(false)

  // O que ela lembra dos clientes fica para quando for contratada de novo, e o aviso de que saiu não.
  canaisDaEquipe['ants:hire']('ziva')
  const noticias = avisos.mock.calls.flatMap(([canal, noticia]) =>
    canal === 'talvim:notification' ? [noticia] : [],
  )
  expect(noticias).toMatchObject([
    { title: 'Sua equipe: Ziva' },
    { title: 'Sua equipe: Ziva', passageira: true },
  ])
  const nova = getRuntime('ziva')
  expect([nova === antigo, nova.ativos.size, nova.conversas]).toEqual([false, 0, antigo.conversas])
})

test('os áudios do gestor saem da memória da demitida, e só da dela', async () => {
  const [ziva, tevo] = [getRuntime('ziva'), getRuntime('tevo')]
  for (const runtime of [ziva, tevo]) lembrarAudioNaTabela(runtime, { em: '', slot: 0, texto: 'Pague a luz' })
  await canaisDaEquipe['ants:dispensar']('ziva')
  expect([ziva.tabelaDoGestor.length, tevo.tabelaDoGestor.length]).toEqual([0, 1])
})

test('um salvamento preso no disco não desfaz a revogação que veio depois', async () => {
  estaMaquina.aondeLeva = async (caminho) => {
    await new Promise((resolver) => setTimeout(resolver, 50))
    return caminho
  }
  const lento = liberar(pasta('contratos', 'ler-escrever'))
  await Promise.all([lento, liberar()])
  expect(liberadas()).toEqual([])
})

test('ao disco só vai a pasta nova ou ampliada; a recusada fica como estava, e a proibida sai', async () => {
  const proibida = { caminho: join(computador.documentos, '.ssh'), modo: 'ler' } as const
  store.setAcesso('ziva', { pastas: [pasta('notas'), pasta('fotos'), proibida] })
  const consultadas: string[] = []
  estaMaquina.aondeLeva = async (caminho) => {
    consultadas.push(caminho)
    throw new Error('disco com defeito')
  }
  await liberar(pasta('notas', 'ler-escrever'), pasta('fotos'), pasta('nova'), proibida)
  expect(liberadas()).toEqual([pasta('notas'), pasta('fotos')])
  expect(consultadas).toEqual([pasta('notas').caminho, pasta('nova').caminho])
})

test('o runtime trabalha com o registro novo, e uma Obrela desconhecida não muda nada', async () => {
  const runtime = getRuntime('ziva')
  runtime.atualizarAnt({ ...runtime.ant })
  canaisDaEquipe['ants:setApelido']('ziva', 'Zi')
  expect(runtime.ant.apelido).toBe('Zi')
  expect(canaisDaEquipe['ants:setApelido']('ninguem', 'Zi')).toBeNull()
  expect(await canaisDaEquipe['ants:setAcesso']('ninguem', {})).toBeNull()
  expect(() => canaisDaEquipe['ants:start']('ninguem')).toThrow('Obrela não encontrada: ninguem')
})

test('ela se apresenta uma vez só, e só quando a empresa já tem perfil', () => {
  canaisDaEquipe['ants:start']('ziva')
  expect(store.getAnt('ziva')?.apresentou).toBeUndefined()
  const apresentar = vi.spyOn(apresentacao, 'apresentar').mockResolvedValue()
  store.setEmpresa({ nome: 'Padaria' })
  canaisDaEquipe['ants:start']('ziva')
  canaisDaEquipe['ants:start']('ziva')
  expect(store.getAnt('ziva')?.apresentou).toBe(true)
  expect(apresentar).toHaveBeenCalledOnce()
})

test('o catálogo troca o id dela no meio do trabalho, e ela segue no canal novo', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  store.aoTrocarId(levarTudoParaOutroId)
  canaisDaEquipe['ants:start']('ziva')
  const runtime = getRuntime('ziva')
  store.sincronizarCatalogo(store.listAnts().map((ant) => ({ ...ant, id: `${ant.id}-2` })))
  runtime.say('Pronto.')
  expect(getRuntime('ziva-2')).toBe(runtime)
  expect([...runtimes.keys(), ...excecaoManual]).toEqual(['ziva-2', 'ziva-2'])
  expect(store.listMessages('ziva-2').map((mensagem) => mensagem.text)).toEqual(['Pronto.'])
})

test('a repetida que entra na gêmea ainda conta no canal dela o que estava fazendo', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  store.aoTrocarId(levarTudoParaOutroId)
  const gemea = { ...getRuntime('ziva').ant, id: 'ziva-2', hired: false }
  store.sincronizarCatalogo([...store.listAnts(), gemea])
  const [repetida, fica] = [getRuntime('ziva'), getRuntime('ziva-2')]
  store.sincronizarCatalogo([gemea])
  repetida.say('Parei no meio.')
  expect([...runtimes.values()]).toEqual([fica])
  expect(store.listMessages('ziva-2').map((mensagem) => mensagem.text)).toEqual(['Parei no meio.'])
})

test('as conexões dela vão para o id novo, e a licença de criar outras sai com a demissão', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  store.aoTrocarId(levarTudoParaOutroId)
  const deQuem = (id: string) => ({
    criadoras: ['tevo', id],
    conexoes: [linhaDeBanco({ obrelas: [id], consultas: [linhaDeConsulta({ criadaPor: id })] })],
  })
  comConexoes(deQuem('ziva'))
  store.sincronizarCatalogo(store.listAnts().map((ant) => ({ ...ant, id: ant.id.replace('ziva', 'ziva-2') })))
  expect(JSON.parse(readFileSync(arquivoDoCliente('integracoes.json'), 'utf8'))).toMatchObject(
    deQuem('ziva-2'),
  )

  await canaisDaEquipe['ants:dispensar']('ziva-2')
  expect([conexoes().criadoras, conexoes().bancos.get('loja')?.obrelas]).toEqual([['tevo'], ['ziva-2']])
})

test('o disco que recusa a troca de uma não deixa a outra pela metade', () => {
  for (const nivel of ['log', 'error'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
  store.aoTrocarId(levarTudoParaOutroId)
  const [primeira = '', segunda = ''] = store.listAnts().map(({ id }) => id)
  comConexoes({ conexoes: [linhaDeBanco({ obrelas: [primeira, `${primeira}-2`, segunda] })] })
  vigiarGrupo({ chatId: 'loja@g.us', nome: 'Loja', obrelaId: segunda })
  getRuntime(primeira)

  mkdirSync(`${arquivoDoCliente('grupos-vigiados.json')}.tmp`)
  store.sincronizarCatalogo(store.listAnts().map((ant) => ({ ...ant, id: `${ant.id}-2` })))
  rmSync(`${arquivoDoCliente('grupos-vigiados.json')}.tmp`, { recursive: true })
  pararDeVigiar('loja@g.us')
  expect([...runtimes.keys()]).toEqual([primeira])
  expect(conexoes().bancos.get('loja')?.obrelas).toEqual([primeira, `${primeira}-2`, segunda])
})

test('a resposta que uma colega ainda devia chega ao grupo novo das duas', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  store.aoTrocarId(levarTudoParaOutroId)
  store.setHired('tevo', true)
  const conversa = colonia.falarCom('ziva', 'tevo', 'Tem vaga?', QUEM_CHAMA)
  store.sincronizarCatalogo(store.listAnts().map((ant) => ({ ...ant, id: ant.id.replace('tevo', 'tevo-2') })))
  await conversa
  expect(store.listMessages().map(({ channelId, from }) => [channelId, from.name])).toEqual([
    ['grupo:tevo-2+ziva', 'Ziva'],
    ['grupo:tevo-2+ziva', 'Tevo'],
  ])
})

test('o grupo que ela guarda vai para o id novo; com o disco recusando, a troca espera o próximo catálogo', () => {
  for (const nivel of ['log', 'error'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
  store.aoTrocarId(levarTudoParaOutroId)
  for (const obrelaId of ['ziva', 'tevo']) vigiarGrupo({ chatId: `${obrelaId}@g.us`, nome: 'Loja', obrelaId })
  getRuntime('ziva')
  const catalogo = store.listAnts().map((ant) => ({ ...ant, id: ant.id.replace('ziva', 'ziva-2') }))
  const indice = arquivoDoCliente('grupos-vigiados.json')
  const quemGuarda = () => JSON.parse(readFileSync(indice, 'utf8')).grupos

  mkdirSync(`${indice}.tmp`)
  store.sincronizarCatalogo(catalogo)
  expect([store.getAnt('ziva')?.hired, runtimes.has('ziva')]).toEqual([true, true])
  rmSync(`${indice}.tmp`, { recursive: true })

  store.sincronizarCatalogo(catalogo)
  levarTudoParaOutroId([{ de: 'ziva', para: 'ziva-2' }])
  expect(quemGuarda()).toMatchObject([{ obrelaId: 'ziva-2' }, { obrelaId: 'tevo' }])
  expect([...runtimes.keys()]).toEqual(['ziva-2'])
})
