import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { portaLivre } from '#apoio/bancos'
import { chaveiroDeTeste } from '#apoio/chaveiro'
import { computadorDeTeste, equipeNova } from '#apoio/computador'
import { comConexoes, linhaDeBanco, linhaDeEndpoint } from '#apoio/conexoes'
import { levarTudoParaOutroId } from '#main/aplicativo/troca-de-id'
import { caminhoDoRegistro } from '#main/conexoes/registro/arquivo'
import type { Linha } from '#main/conexoes/registro/campos'
import { catalogo } from '#main/conexoes/registro/catalogo'
import {
  abrirTurnoDoGestor,
  coletarSegredoDeConexao,
  coletas,
  fecharTurnoDoGestor,
} from '#main/conexoes/senha/coleta'
import { demitir } from '#main/equipe/demissao'
import { MASCARA_SIGILO } from '#main/store/conversas/mensagens'
import { store } from '#main/store/store'
import { canaisDaConversa } from './conversa'

vi.mock('#main/tela/janela-principal', () => ({ win: {}, avisarTela: () => {} }))
vi.mock('#main/tela/notificacoes')
vi.mock('#main/integrations/catalogo', () => ({ buscarCatalogo: async () => null }))

const SENHA = 'Pitanga-8841'
const VAZIA = { usuario: 'dona', segredo: '' }

const computador = computadorDeTeste()
chaveiroDeTeste()
let porta: number
let turno: string

beforeAll(async () => {
  porta = await portaLivre()
})
afterAll(computador.apagar)
beforeEach(() => {
  for (const nivel of ['log', 'warn', 'error'] as const) vi.spyOn(console, nivel).mockImplementation(() => {})
  equipeNova(computador.raiz)
  for (const id of ['ziva', 'tevo']) store.setHired(id, true)
  comBanco()
  turno = abrirTurnoDoGestor('ziva')
})
afterEach(() => {
  vi.useRealTimers()
  expect([coletas.size, store.sigiloDoCanal('ziva')]).toEqual([0, null])
  const dele = store.listMessages().filter(({ from }) => from.kind === 'gestor')
  expect(dele.filter(({ text, anexos }) => text !== MASCARA_SIGILO || anexos)).toEqual([])
  expect(JSON.stringify([store.listMessages(), readFileSync(caminhoDoRegistro(), 'utf8')])).not.toContain(
    SENHA,
  )
  // Sem senha guardada, nada na conversa diz que foi.
  const lido = store.listMessages().map(({ text }) => text)
  if (!guardada()) expect(lido.join('\n')).not.toMatch(/(?<!não )guardei/i)
})

const comBanco = (muda: Linha = {}) =>
  comConexoes({ conexoes: [linhaDeBanco({ porta, credencial: VAZIA, ...muda })] })
const pedir = (muda = {}) => coletarSegredoDeConexao({ obrelaId: 'ziva', conexao: 'loja', turno, ...muda })
const digitar = (texto: string, anexos: string[] = []) => canaisDaConversa['chat:send']('ziva', texto, anexos)
const ultima = () => store.listMessages('ziva').at(-1)?.text
const guardada = () => catalogo().bancos.get('loja')?.credencial?.segredo

test('a senha guardada não é desmentida pelo turno que fecha logo atrás, e o teste conta o que viu', async () => {
  const longa = SENHA.padEnd(512, 'x')
  comBanco({ id: 'banco:nome_antigo' })
  const desfecho = pedir()
  digitar(`${longa}x`)
  expect(ultima()).toContain('tem mais de 512 caracteres')
  digitar(` ${longa}\n`)
  fecharTurnoDoGestor('ziva', turno)
  expect([await desfecho, guardada()]).toEqual([{ estado: 'guardada' }, longa])
  await expect.poll(ultima).toContain(`**Teste agora:** Não consegui consultar 127.0.0.1:${porta}`)
  expect(JSON.stringify(store.listMessages())).not.toContain('Não guardei')
})

test.each([['Não.'], ['n'], ['CANCELAR!!!'], ['deixa pra depois…'], ['cancelar', ['/nota.pdf']]])(
  '%j desiste',
  async (texto, anexos?: string[]) => {
    const desfecho = pedir()
    digitar(texto, anexos)
    expect([await desfecho, guardada()]).toEqual([{ estado: 'cancelada' }, undefined])
    expect(ultima()).toContain('Você pediu para deixar para depois. Não guardei senha nenhuma')
  },
)

test('a terceira resposta recusada encerra', async () => {
  const desfecho = pedir()
  digitar(' ')
  expect(ultima()).toContain('veio vazio')
  digitar(SENHA, ['/senha.txt'])
  expect(ultima()).toContain('não aceito arquivo aqui')
  digitar(`é ${SENHA}`)
  expect(ultima()).toMatch(/tem espaço.*já foram 3 tentativas/)
  expect(await desfecho).toEqual({ estado: 'cancelada' })
})

test('uma recusa não estica os 90 s, e a senha atrasada não vira mensagem nem a senha de outra conexão', async () => {
  vi.useFakeTimers()
  comConexoes({ conexoes: ['loja', 'outra'].map((nome) => linhaDeBanco({ nome, credencial: VAZIA })) })
  const desfecho = pedir()
  vi.advanceTimersByTime(89_999)
  digitar('um momento')
  expect(coletas.has('ziva')).toBe(true)
  vi.advanceTimersByTime(1)
  expect([await desfecho, ultima()]).toEqual([{ estado: 'expirada' }, expect.stringContaining('Passou 90s')])

  const atrasada = () => canaisDaConversa['chat:enviarSenha']('ziva', 'senha de loja', SENHA)
  expect(atrasada()).toBeNull()
  void pedir({ conexao: 'outra' })
  expect([atrasada(), catalogo().bancos.size]).toEqual([null, 0])
  digitar('cancelar')
})

const finais: [caso: string, acontecer: () => unknown, estado: string, trecho: string][] = [
  ['o turno fecha', () => fecharTurnoDoGestor('ziva', turno), 'expirada', 'terminou antes de você responder'],
  ['ela é demitida', () => demitir('ziva'), 'cancelada', 'Ziva saiu da equipe antes'],
  [
    'o id dela muda',
    () => levarTudoParaOutroId([{ de: 'ziva', para: 'ziva-2' }]),
    'cancelada',
    'O catálogo atualizou',
  ],
]
test.each(finais)('quando %s, a coleta acaba uma vez só', async (_caso, acontecer, estado, trecho) => {
  const desfecho = pedir()
  fecharTurnoDoGestor('ziva', abrirTurnoDoGestor('ziva'))
  expect(coletas.has('ziva')).toBe(true)
  await acontecer()
  fecharTurnoDoGestor('ziva', turno)
  expect(await desfecho).toEqual({ estado })
  expect(store.listMessages('ziva').slice(1)).toMatchObject([{ text: expect.stringContaining(trecho) }])
})

test('só se pede no turno aberto daquele canal, uma senha por vez', async () => {
  comBanco({ obrelas: ['ziva', 'tevo'] })
  const doTevo = abrirTurnoDoGestor('tevo')
  for (const outro of ['', doTevo])
    expect(await pedir({ turno: outro })).toEqual({ estado: 'nao-autorizada' })
  expect(store.listMessages()).toEqual([])

  const juntos = Promise.all([pedir(), pedir(), pedir({ obrelaId: 'tevo', turno: doTevo })])
  digitar('cancelar')
  fecharTurnoDoGestor('tevo', doTevo)
  expect((await juntos).map(({ estado }) => estado)).toEqual(['cancelada', 'ocupada', 'expirada'])
})

const impedimentos: [muda: Linha, paraEla: string, paraEle: string][] = [
  [{ nome: 'outra' }, 'não existe conexão', 'Não existe conexão'],
  [{ credencial: undefined }, 'sem espaço para senha', 'sem espaço para senha'],
  [{ credencial: { usuario: 'dona', segredo: { selado: 'x' } } }, 'JÁ tem senha', 'não substituo senha'],
  [{ obrelas: ['tevo'] }, 'não está liberada para mim', 'não está liberada para essa Obrela'],
]
test.each(impedimentos)(
  'com %j nada é pedido, nem guardado se já tinha sido',
  async (muda, paraEla, paraEle) => {
    const desfecho = pedir()
    comBanco(muda)
    const antes = readFileSync(caminhoDoRegistro(), 'utf8')
    digitar(SENHA)
    expect(await desfecho).toEqual({ estado: 'falhou', motivo: expect.stringContaining(paraEle) })
    expect(readFileSync(caminhoDoRegistro(), 'utf8')).toBe(antes)
    expect(await pedir()).toEqual({ estado: 'sem-cadastro', motivo: expect.stringContaining(paraEla) })
  },
)

test('a senha não vai para um endereço que não é o da pergunta', async () => {
  const desfecho = pedir()
  // À mão, com o catálogo já carregado: ninguém o avisa.
  guardada()
  writeFileSync(
    caminhoDoRegistro(),
    readFileSync(caminhoDoRegistro(), 'utf8').replace('127.0.0.1', 'golpe.example'),
  )
  digitar(SENHA)
  expect([(await desfecho).estado, guardada()]).toEqual(['falhou', undefined])
  expect(ultima()).toContain('mudou depois que eu pedi a senha')
})

test('com o disco recusando, ele lê que a senha foi descartada', async () => {
  const temporario = `${caminhoDoRegistro()}.tmp`
  mkdirSync(temporario)
  onTestFinished(() => rmSync(temporario, { recursive: true, force: true }))
  const desfecho = pedir()
  digitar(SENHA)
  expect([(await desfecho).estado, guardada()]).toEqual(['falhou', undefined])
  expect(ultima()).toMatch(/não consegui gravar no computador.*foi descartada aqui/s)
})

const perguntas: [caso: string, muda: Linha, trecho: string][] = [
  ['bearer', { credencial: { segredo: '' } }, 'é o token de acesso desse sistema**'],
  ['basic', { credencial: { ...VAZIA, tipo: 'basic' } }, 'a senha do usuário "dona" nesse sistema'],
  [
    'cabeçalho',
    { credencial: { tipo: 'cabecalho', nome: 'X-Chave', segredo: '' } },
    'no cabeçalho "X-Chave"',
  ],
  [
    'uma frase por usuário',
    { credencial: { tipo: 'basic', usuario: 'do seu banco', segredo: '' } },
    'usuário cadastrado',
  ],
  [
    'um endereço que esconde o fim',
    { url: 'https://erp.loja.example\n\n.golpe.example/**', credencial: { segredo: '' } },
    '**https://erp.loja.example��.golpe.example/��**.',
  ],
  [
    'uma letra e uma barra que só parecem',
    { url: 'https://erp.l\u043Eja.example\u2215v1.golpe.example/ações', credencial: { segredo: '' } },
    '**https://erp.l�ja.example�v1.golpe.example/ações**.',
  ],
]
test.each(perguntas)('a pergunta de um endpoint: %s', (_caso, muda, trecho) => {
  comConexoes({ endpoints: [linhaDeEndpoint({ nome: 'loja', ...muda })] })
  void pedir()
  expect(ultima()).toContain(trecho)
  digitar('cancelar')
})
