import { expect, test } from 'vitest'
import { defeitosDaTela } from '#apoio/aparencia'
import { esperar } from '#apoio/loja'
import { bancadaDeTelas, contratada } from '#apoio/telas'
import { GOOGLE } from '#main/agenda/google'
import { MICROSOFT } from '#main/agenda/microsoft'
import { configPadraoDeAtendimento } from '#main/store/atendimento/atendimento'
import type { EstadoDaAgenda, ResultadoDaConexao } from '#shared/agenda'
import type { Atendentes } from '#shared/canais'

const abrirTela = bancadaDeTelas()

const OS_DOIS = [GOOGLE, MICROSOFT].map(({ id, nome, aviso }) => ({ id, nome, aviso }))
const DESCONECTADA: EstadoDaAgenda = { situacao: 'desconectada', disponiveis: OS_DOIS }
const CONECTADA: EstadoDaAgenda = {
  situacao: 'conectada',
  conta: {
    provedor: 'google',
    nomeDoProvedor: 'Google Agenda',
    email: `${'rosa'.repeat(25)}@padaria.example`,
    conectadaEm: '2025-03-10T15:00:00',
  },
}

const falhar = () => {
  throw new Error('o disco recusou')
}

async function abrir(principal: Atendentes) {
  const { pagina } = await abrirTela('Configurações', {
    'atendimento:obter': configPadraoDeAtendimento,
    'conexoes:listar': () => ({ conexoes: [], problemas: [], criadoras: [] }),
    ...principal,
  })
  await pagina.getByRole('tab', { name: 'Conexões' }).click()
  await pagina.getByRole('heading', { name: 'Conexões com seus sistemas' }).waitFor()
  const cartao = pagina.locator('.conexoes > section').first()
  const botoes = () => cartao.getByRole('button').allInnerTexts()
  return { pagina, cartao, botoes, texto: () => cartao.innerText() }
}

const estados: [caso: string, estado: () => EstadoDaAgenda, diz: RegExp, botoes: string[]][] = [
  [
    'sem provedor, o cartão nem aparece',
    () => ({ situacao: 'sem-configuracao' }),
    /^Conexões com seus/,
    ['+ Planilha', 'Prefiro preencher à mão'],
  ],
  ['sem cofre, não há o que apertar', () => ({ situacao: 'sem-cofre' }), /indisponível nesta máquina/, []],
  [
    'com um provedor só, não se fala do outro',
    () => ({ ...DESCONECTADA, disponiveis: OS_DOIS.slice(1) }),
    /é configuração dela\.$/,
    ['Conectar Outlook'],
  ],
  ['conectada, diz desde quando', () => CONECTADA, /^Google Agenda.*desde 10\/03, 15:00/s, ['Desconectar']],
  ['a leitura que falha é dita', falhar, /Não consegui ler se há uma agenda/, ['Tentar de novo']],
]
test.each(estados)('%s', async (_caso, estado, diz, esperados) => {
  const { texto, botoes } = await abrir({ 'agenda:estado': estado })
  await esperar(texto).toMatch(diz)
  expect(await botoes()).toEqual(esperados)
})

test('conectada, diz quem já a vê', async () => {
  const lia = { ...contratada('lia', 'Lia'), acessoCliente: { pastas: [], agenda: true } }
  const { pagina, texto } = await abrir({
    'agenda:estado': () => CONECTADA,
    'ants:list': () => [lia, contratada('dora', 'Dora')],
  })
  await esperar(texto).toContain('Quem vê a agenda: Lia. Você muda isso em Minha Equipe.')
  expect(await texto()).not.toContain('Nenhuma Obrela')
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('enquanto o navegador não responde nenhum botão pede de novo, e a recusa os devolve', async () => {
  const pendentes: ((resultado: ResultadoDaConexao) => void)[] = []
  const { pagina, cartao, texto, botoes } = await abrir({
    'agenda:estado': () => DESCONECTADA,
    'agenda:conectar': () => new Promise((responder) => pendentes.push(responder)),
  })
  await cartao.getByRole('button', { name: 'Conectar Google Agenda' }).press('Enter')
  await esperar(botoes).toEqual(['Aguardando o navegador…', 'Aguardando o navegador…'])
  for (const tecla of ['Enter', 'Tab', 'Enter']) await pagina.keyboard.press(tecla)
  expect(await texto()).toMatch(/Uma agenda por vez.*Abrimos o seu navegador/s)
  expect(await defeitosDaTela(pagina)).toEqual([])
  expect(pendentes).toHaveLength(1)

  pendentes[0]?.({ ok: false, motivo: 'Você não concluiu a autorização.' })
  await esperar(botoes).toEqual(['Conectar Google Agenda', 'Conectar Outlook'])
  expect(await cartao.getByRole('alert').innerText()).toBe('Você não concluiu a autorização.')
  expect(await defeitosDaTela(pagina)).toEqual([])
})

test('a conta que o disco não deixou apagar não passa por desconectada', async () => {
  const { pagina, cartao, texto, botoes } = await abrir({
    'agenda:estado': () => CONECTADA,
    'agenda:desconectar': () => ({ ok: true, revogado: false }),
  })
  await cartao.getByRole('button', { name: 'Desconectar' }).click()
  await esperar(texto).toContain('a agenda continua conectada')
  await esperar(botoes).toEqual(['Desconectar'])
  expect(await texto()).not.toContain('Agenda desconectada')
  expect(await defeitosDaTela(pagina)).toEqual([])
})
