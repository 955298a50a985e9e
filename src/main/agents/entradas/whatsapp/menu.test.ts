import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ANA, atendenteDeTeste, NAO_CONSEGUI } from '#apoio/atendente'
import { conversaCom } from '#apoio/conversa'
import { TEXTO_DA_EQUIPE } from '#apoio/roteiro'
import { TEXTO_VOU_CHAMAR_ALGUEM } from '#main/store/atendimento/quem-atende'
import { PAUSA_MS } from '#main/store/menu/menu'
import { store } from '#main/store/store'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import type { VereditoDoMenu } from '#shared/atendimento'
import { executarAtendimento } from './menu'

const { servico, ziva, registros, enviadas, execucoes, ocuparAVaga } = atendenteDeTeste()

const SEMPRE = { days: [0, 1, 2, 3, 4, 5, 6], start: '00:00', end: '00:00' }
const OPCOES = [
  { rotulo: 'Horários', acao: { tipo: 'responder', texto: 'Das 8 às 18.' } },
  {
    rotulo: 'Meu pedido',
    acao: {
      tipo: 'consultar',
      ferramenta: 'chamar_api',
      alvo: 'pedidos',
      parametros: [{ origem: { de: 'contato' } }],
    },
  },
  { rotulo: 'Uma pessoa', acao: { tipo: 'humano' } },
]

beforeEach(() => {
  const roteiro = { slot: 1, ativo: true, obrelaId: 'ziva', saudacao: 'Olá!', opcoes: OPCOES }
  store.setConfigAtendimento({ roteiros: [roteiro], horarioHumano: SEMPRE })
})

/** `mudar` age entre o veredito e a execução dele. */
async function escrever(
  texto: string,
  mudar: (veredicto: VereditoDoMenu) => unknown = () => {},
): Promise<PorQueParou | undefined> {
  // Ele lê cada menu antes de escrever.
  const chegouEm = new Date(Date.now() + PAUSA_MS).toISOString()
  const veredicto = store.avaliarMensagemDoCliente({ ...conversaCom(ANA, 1), chegouEm }, texto)
  if (!veredicto) throw new Error('o menu não se aplica')
  mudar(veredicto)
  return executarAtendimento(ziva(), {
    chatId: ANA,
    slot: 1,
    de: 'Ana',
    texto,
    chegouEm,
    foiLimpa: () => false,
    veredicto,
  })
}

test('do menu ao texto pronto e a uma pessoa: no número de chegada, sem fila e sem IA', async () => {
  ocuparAVaga()
  const desfechos = []
  for (const texto of ['oi', 'hein', '1', 'obrigado', '🙏', 'hoje também', 'menu', '3'])
    desfechos.push(await escrever(texto))
  // Só a resposta que ele escolheu responde ao que escreveu.
  expect(desfechos).toEqual([
    'menu-sem-escolha',
    'menu-sem-escolha',
    undefined,
    'despedida',
    'despedida',
    'para-a-equipe',
    'menu-sem-escolha',
    'passou-para-humano',
  ])
  expect(enviadas(ANA)).toEqual([
    expect.stringMatching(/^1: Olá![\s\S]*Horários/),
    expect.stringMatching(/^1: Não entendi a sua escolha/),
    '1: Das 8 às 18.',
    `1: ${TEXTO_DA_EQUIPE}`,
    expect.stringMatching(/^1: 1 - Horários/),
    `1: ${TEXTO_VOU_CHAMAR_ALGUEM}`,
  ])
  expect(registros()).toEqual([
    expect.stringContaining('primeiro contato'),
    expect.stringContaining('reenviei o menu'),
    expect.stringMatching(/opção "Horários" — respondi com o texto .*: "Das 8 às 18\."$/),
    expect.stringContaining('enviei o menu em vigor'),
  ])
  expect(execucoes()).toEqual([])
})

test.each([
  ['Guardo o que você escrever.', 'a saudação, o aviso de coleta de dados e o menu'],
  ['', 'a saudação e o menu'],
])('com o aviso "%s", o relatório diz que saíram %s', async (avisoLgpd, oQueSaiu) => {
  const config = store.getConfigAtendimento()
  store.setConfigAtendimento({
    ...config,
    roteiros: config.roteiros.map((roteiro) => ({ ...roteiro, avisoLgpd })),
  })
  await escrever('oi')
  expect(registros()).toEqual([
    `Atendimento por menu (+55 41 99999-0001): primeiro contato — enviei ${oQueSaiu}.`,
  ])
})

test('o menu e o texto pronto que não saíram saem na mensagem seguinte', async () => {
  const falhar = () => servico().whatsapp.falhar('enviar', { erro: 'caiu' })
  await escrever('oi', falhar)
  await escrever('1')
  await escrever('1', falhar)
  await escrever('e aí?')
  expect(enviadas(ANA)).toEqual([expect.stringContaining('Meu pedido'), '1: Das 8 às 18.'])
  expect(registros()[0]).toBe('Não consegui enviar a mensagem no WhatsApp: caiu')
})

test.each<[string, string, () => unknown, string]>([
  ['o piloto barra até a transferência', '3', () => store.setConfigPiloto({ ligadoEm: [1] }), 'modo piloto'],
  ['uma pessoa assumiu', '1', () => store.passarParaHumano(ANA, { por: 'gestor' }), 'passou para uma pessoa'],
])('nada sai quando %s', async (_caso, texto, mudar, registro) => {
  await escrever('oi')
  await escrever(texto, mudar)
  expect(enviadas(ANA)).toHaveLength(1)
  expect(registros().slice(1)).toEqual([expect.stringContaining(registro)])
})

describe('o que o menu não resolve vai para uma pessoa', () => {
  test.each([
    ['o veredito sem opção', { opcao: null }, 'não consegui guardar o ponto'],
    ['a opção que virou "uma pessoa"', { opcao: OPCOES[2] }, 'não consegui guardar o ponto'],
  ])('%s, com o passe gravado antes da promessa', async (_caso, troca, motivo) => {
    await escrever('oi')
    const envio = servico().whatsapp.segurar('enviar')
    const atendimento = escrever('2', (veredicto) => Object.assign(veredicto, troca))
    await envio.chegou
    expect(store.conversasComHumano()).toMatchObject([
      { chatId: ANA, slot: 1, motivo: expect.stringContaining(motivo) },
    ])
    envio.soltar()
    await atendimento
    expect(enviadas(ANA).at(-1)).toBe(`1: ${NAO_CONSEGUI}`)
  })

  test('sem o passe nada é prometido, e o contato volta ao menu', async () => {
    vi.spyOn(ziva().events, 'aoPassarParaHumano')
      .mockReturnValueOnce(false)
      .mockImplementationOnce(() => {
        throw new Error('quebrou')
      })
    for (const texto of ['oi', '2', '2']) await escrever(texto)
    await escrever('e agora?')
    expect(enviadas(ANA).slice(1)).toEqual([expect.stringContaining('Não entendi a sua escolha')])
    expect(registros().filter((linha) => linha.includes('pessoa'))).toEqual([
      expect.stringContaining('não prometi nada ao contato'),
      'Atendimento por menu: falhei ao passar a conversa para uma pessoa: quebrou',
    ])
  })
})
