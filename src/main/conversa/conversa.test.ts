import { existsSync, mkdirSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { guardarAudio } from '#apoio/mandou'
import { pastaAnexos, pastaDoCliente } from '#main/conta/conta'
import { apagarAnexosPelaMetade } from '#main/entregas/anexos'
import { canaisDaEquipe } from '#main/equipe/equipe'
import { getRuntime } from '#main/equipe/runtimes'
import { oQueOGestorMandou } from '#main/gestor/mandou/consultar'
import { store } from '#main/store/store'
import { O_GESTOR } from '#shared/mensagens'
import { canaisDaConversa } from './conversa'

vi.mock('node:fs/promises', { spy: true })

const computador = computadorDeTeste()
const enviar = canaisDaConversa['chat:send']
const anexar = canaisDaConversa['chat:anexar']

beforeEach(() => {
  equipeNova(computador.raiz)
  for (const id of ['ziva', 'tevo']) store.setHired(id, true)
})
afterEach(() => {
  vi.useRealTimers()
})
afterAll(computador.apagar)

const textos = (canal: string) => store.listMessages(canal).map((mensagem) => mensagem.text)
const emBase64 = (texto: string) => Buffer.from(texto).toString('base64')

test('dois anexos de um mesmo nome no mesmo milissegundo não se apagam, e a mensagem leva os dois', async () => {
  vi.useFakeTimers({ now: 1_700_000_000_000, toFake: ['Date'] })
  const salvos = await anexar([
    { nome: '../orça/mento.txt', dadosBase64: emBase64('um') },
    { nome: '../orça/mento.txt', dadosBase64: emBase64('dois') },
  ])
  const caminhos = salvos.map((anexo) => anexo.caminho)
  expect(caminhos.map((caminho) => readFileSync(caminho, 'utf8'))).toEqual(['um', 'dois'])
  expect(caminhos[0]).toBe(join(pastaAnexos(), '1700000000000-.._orça_mento.txt'))

  const mensagem = enviar('ziva', 'oi', caminhos)
  expect(mensagem.anexos).toEqual(caminhos)
  expect(mensagem.text).toBe('oi\n\n📎 1700000000000-.._orça_mento.txt, 1700000000001-.._orça_mento.txt')
})

test('do anexo que não coube no disco nada fica, nem dos que vinham com ele, nem depois de uma queda', async () => {
  const arquivos = ['um.txt', 'cheio.txt'].map((nome) => ({ nome, dadosBase64: emBase64(nome) }))
  await anexar(arquivos)
  const daqui = () => readdirSync(pastaAnexos())
  const jaMandados = daqui()
  for (const ultimoQueCabe of [0, 1]) {
    let gravados = 0
    vi.mocked(writeFile).mockImplementation(async (caminho) => {
      writeFileSync(String(caminho), 'metade')
      if (gravados++ === ultimoQueCabe) throw new Error('disco cheio')
    })
    await expect(anexar(arquivos)).rejects.toThrow('disco cheio')
    expect(daqui()).toEqual(jaMandados)
  }

  // O aplicativo morre antes de acabar de gravar.
  vi.mocked(writeFile).mockImplementation((caminho) => {
    writeFileSync(String(caminho), 'metade')
    return new Promise(() => {})
  })
  void anexar(arquivos)
  await vi.waitUntil(() => daqui().length > jaMandados.length)
  vi.mocked(writeFile).mockReset()
  await apagarAnexosPelaMetade()
  expect(daqui()).toEqual(jaMandados)
})

test('a mensagem apagada leva o arquivo anexado nela e o áudio dele que ela citava', async () => {
  const apagar = canaisDaConversa['chat:delete']
  const anexos = await anexar(['um.txt', 'dois.txt'].map((nome) => ({ nome, dadosBase64: emBase64(nome) })))
  const [um = '', dois = ''] = anexos.map(({ caminho }) => caminho)
  enviar('ziva', 'leia', [um])
  await apagar(enviar('ziva', 'leia também', [dois]).id)
  expect([um, dois].map((caminho) => existsSync(caminho))).toEqual([true, false])

  const audio = (await guardarAudio('ziva', 'a senha é jabuticaba')) ?? 0
  await guardarAudio('ziva', 'compre farinha')
  const via = { canal: 'whatsapp', slot: 0 } as const
  const chegada = { audio, digitada: false }
  const comum = { channelId: 'ziva', from: { ...O_GESTOR }, text: '🎤', createdAt: new Date().toISOString() }
  await apagar(store.appendMessage({ id: 'falada', ...comum, via, chegada }).id)
  expect(await oQueOGestorMandou('ziva', 7)).toMatchObject([{ texto: 'compre farinha' }])
})

test('enquanto o disco guarda a mensagem apagada, ele não ouve que ela saiu', async () => {
  const apagar = canaisDaConversa['chat:delete']
  const { id } = enviar('ziva', 'a senha é jabuticaba')
  store.gravarAgora()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  mkdirSync(`${store.file}.tmp`)
  await expect(apagar(id)).rejects.toThrow('ainda está neste computador')
  rmdirSync(`${store.file}.tmp`)
  store.gravarAgora()
  expect(await apagar(id)).toBe(true)
})

test('um caminho que não foi anexado por aqui não entra em mensagem nenhuma', () => {
  const deFora = [
    join(pastaDoCliente(), 'talvim-state.json'),
    join(pastaAnexos(), '..', 'talvim-state.json'),
    `${pastaAnexos()}-2/nota.pdf`,
    pastaAnexos(),
  ]
  for (const caminho of deFora) expect(() => enviar('ziva', 'leia', [caminho]), caminho).toThrow(/anexado/)
  expect(textos('ziva')).toEqual([])
})

test.each([
  ['ninguem', 'oi'],
  ['whatsapp', 'oi'],
  ['grupo:', 'oi'],
  ['grupo:ziva', 'oi'],
  ['grupo:ziva+tevo', 'oi'],
  ['grupo:ninguem+ziva', 'oi'],
  ['ziva', ' \n'],
])('para %j, %j não é guardada', (canal, texto) => {
  expect(() => enviar(canal, texto)).toThrow('Não enviei a mensagem')
  expect(store.listMessages()).toEqual([])
})

test('no grupo responde quem é da equipe, e cada uma no canal do grupo', async () => {
  const canal = 'grupo:tevo+ze+ziva'
  const from = { kind: 'ant', id: 'ze', name: 'Zé' } as const
  store.appendMessage({
    id: 'm1',
    channelId: canal,
    from,
    text: 'Tchau',
    createdAt: new Date().toISOString(),
  })
  enviar(canal, 'Alguém aí?')
  await vi.waitFor(() => expect(textos(canal)).toHaveLength(4))
  expect(store.listMessages(canal).map(({ from }) => from.id)).toEqual(['ze', 'gestor', 'tevo', 'ziva'])
  expect(canaisDaConversa['chat:grupos']()).toEqual([
    {
      id: canal,
      nome: 'Tevo + ze + Ziva',
      nomeCompleto: 'Tevo (SDR / Vendas) + ze + Ziva (Secretária)',
      membros: ['tevo', 'ze', 'ziva'],
    },
  ])
})

test('o grupo diz quem saiu da equipe, e um grupo sem ninguém diz isso', async () => {
  const canal = 'grupo:tevo+ziva'
  store.dispensar('tevo', true)
  enviar(canal, 'Alguém aí?')
  await vi.waitFor(() => expect(textos(canal)).toHaveLength(3))
  store.dispensar('ziva', true)
  enviar(canal, 'E agora?')
  await vi.waitFor(() => expect(textos(canal)).toHaveLength(5))
  expect(textos(canal)).toEqual([
    'Alguém aí?',
    'Tevo não está mais na equipe e não pôde responder.',
    'Ziva está pausada agora e não pôde responder.',
    'E agora?',
    expect.stringContaining('Ninguém deste grupo'),
  ])
})

test('quem foi demitida de vez antes de responder ao grupo não fala com a voz do gestor', async () => {
  enviar('grupo:tevo+ziva', 'Alguém aí?')
  store.dispensar('tevo', false)
  await vi.waitFor(() => expect(textos('grupo:tevo+ziva')).toHaveLength(3))
  const autores = store.listMessages('grupo:tevo+ziva').map(({ from }) => [from.kind, from.id])
  expect(autores).toEqual([
    ['gestor', 'gestor'],
    ['ant', 'tevo'],
    ['ant', 'ziva'],
  ])
})

test('um grupo trabalha enquanto alguém dele trabalha, e o que o gestor pediu vem antes dos clientes', () => {
  const paraQuem = canaisDaConversa['chat:trabalhando']
  const fazer = (slot?: number) => ({ interrupt: vi.fn(async () => {}), abortar: () => {}, slot })
  expect(paraQuem('grupo:tevo+ziva')).toBe(null)
  const [deCliente, dele] = [fazer(0), fazer()]
  getRuntime('tevo').ativos.add(deCliente)
  expect(['grupo:tevo+ziva', ' tevo ', 'ziva', '  '].map(paraQuem)).toEqual(['outros', 'outros', null, null])
  getRuntime('ziva').ativos.add(deCliente).add(dele)
  expect(['grupo:tevo+ziva', 'ziva'].map(paraQuem)).toEqual(['gestor', 'gestor'])
  // O que ela faz para outra pessoa não para com o que ele pediu.
  canaisDaEquipe['ants:interrupt']('ziva')
  expect([deCliente.interrupt.mock.calls.length, dele.interrupt.mock.calls.length]).toEqual([0, 1])
})
