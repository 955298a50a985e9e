/*
 * Runs the waiting line end to end against the local service: one slot is kept busy, messages pile
 * up behind it, and the tests compare what each contact received, what was logged and who is still
 * waiting. Sends within a conversation are ordered, so a final 'fim' works as a barrier: once it
 * settles, earlier notices have too.
 */
import { expect, test, vi } from 'vitest'
import { ANA, atendenteDeTeste, BETO, enviarAoChat, GRUPO } from '#apoio/atendente'
import { TEXTOS_DA_FILA } from '#main/agents/fila/textos'
import { encerrarTrabalhos } from '#main/aplicativo/saida'
import { demitir } from '#main/equipe/demissao'
import { getRuntime, levarRuntimeParaOutroId } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { atenderWhatsApp } from './contato'
import { enviarNoWhatsApp } from './envio'
import { responderMenuDaFila, tiqueDaFila } from './fila'

// A Ziva não está no catálogo do serviço local: com ele, demiti-la pediria uma confirmação.
vi.mock('#main/integrations/catalogo', () => ({ buscarCatalogo: async () => null }))

const { servico, ziva, registros, enviadas, esperarEnvios, execucoes, ocuparAVaga } = atendenteDeTeste()

const NAO_VOU_CHAMAR = expect.stringContaining(TEXTOS_DA_FILA.naoVouChamar)

const escrever = (chatId: string, slot = 0, texto = 'tem pão?') =>
  atenderWhatsApp(ziva(), { chatId, slot, de: 'Cliente', texto })

/** Os envios de uma conversa saem em ordem: quando este termina, os de antes já terminaram. */
const depoisDosEnvios = (chatId: string, slot = 0, runtime = ziva()) =>
  enviarNoWhatsApp(runtime, { chatId, slot }, 'fim')

function daquiAUmMinuto(): void {
  // Only Date is faked, so promises and real timers keep running while the queue's clock jumps.
  // Calling it again adds another minute, since Date.now() already returns the faked time.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 })
  tiqueDaFila(ziva())
}

test('quem espera lê tudo em ordem e pelo número em que escreveu, mesmo com um envio lento', async () => {
  const soltar = ocuparAVaga()
  servico().roteirizar('tem pão?', [enviarAoChat(ANA, 'Tem, sim.'), { texto: 'Respondi.' }])
  const atendida = escrever(ANA, 1)
  await depoisDosEnvios(ANA, 1)

  // Holds Ana's sends so the waiting notice gets stuck while her turn begins. Beto's send still
  // completes, showing that one slow conversation does not hold up another, and Ana's messages
  // must come out in order after the release.
  const lento = servico().whatsapp.segurar('enviar', ANA)
  // Same contact, other number: only the slot 1 conversation is in line, so a '1' on slot 0 is not
  // a menu answer.
  expect(responderMenuDaFila(ziva(), { chatId: ANA, slot: 0 }, '1')).toBe('nao-se-aplica')
  expect(responderMenuDaFila(ziva(), { chatId: ANA, slot: 1 }, '1')).toBe('aguardar')
  soltar()
  await vi.waitFor(() => expect(execucoes()).toHaveLength(1), 60_000)
  expect(await depoisDosEnvios(BETO, 1)).toBe(true)
  lento.soltar()
  await atendida

  expect(enviadas(ANA)).toEqual([
    '1: Oi! Aqui é a Ziva. Estou terminando um atendimento e você é o próximo.\n\nVocê prefere aguardar?\n\n1 — aguardar na fila\n2 — sair da fila',
    '1: fim',
    `1: ${TEXTOS_DA_FILA.vaiAguardar}`,
    `1: ${TEXTOS_DA_FILA.suaVez}`,
    '1: Tem, sim.',
  ])
})

test('o silêncio só conta de quem recebeu o menu, e de quando o recebeu', async () => {
  const CAIO = '5541999990003@c.us'
  ocuparAVaga()
  // Beto's menu fails and Caio's is held, so neither is marked as asked yet; the group is never
  // asked. After the first minute only Ana can leave for silence.
  servico().whatsapp.falhar('enviar', { alvo: BETO })
  const lento = servico().whatsapp.segurar('enviar', CAIO)
  const calada = escrever(ANA, 1)
  for (const chatId of [BETO, CAIO, GRUPO]) void escrever(chatId)
  await Promise.all([depoisDosEnvios(ANA, 1), depoisDosEnvios(BETO), lento.chegou])

  daquiAUmMinuto()
  await calada
  lento.soltar()
  await Promise.all([depoisDosEnvios(CAIO), esperarEnvios(ANA, 3)])
  expect(enviadas(ANA).at(-1)).toBe(`1: ${TEXTOS_DA_FILA.saiuPorSilencio}`)
  expect(enviadas(CAIO)[0]).toContain('há 2 pessoas na sua frente')
  // Caio's minute starts when his menu is delivered, after the first jump, so this tick keeps him.
  // The next jump removes him, while Beto and the group stay.
  tiqueDaFila(ziva())
  expect(ziva().filaDoWhatsApp?.estado().espera).toEqual([`0|${BETO}`, `0|${CAIO}`, `0|${GRUPO}`])
  daquiAUmMinuto()
  expect(ziva().filaDoWhatsApp?.estado().espera).toEqual([`0|${BETO}`, `0|${GRUPO}`])
  expect(enviadas(GRUPO)).toEqual([])
})

test('quem só agradece não ouve que há uma fila, nem que uma pessoa continua o que não pediu', async () => {
  const soltar = ocuparAVaga()
  servico().roteirizar('Obrigada', [{ texto: 'IGNORAR' }])
  const atendida = escrever(ANA, 0, 'Obrigada! 👍')
  soltar()
  expect(await atendida).toBe('ignorada')
  await depoisDosEnvios(ANA)
  expect(enviadas(ANA)).toEqual(['0: fim'])
  expect(store.conversasComHumano()).toEqual([])
})

test('com a fila cheia, o contato ouve o pedido de recado, o grupo nada, e o gestor sabe dos dois', async () => {
  // With a ceiling of zero nobody can wait, so both are refused with 0 ahead. The group gets no
  // text, but its refusal is logged too, hence two lines.
  ocuparAVaga({ tetoDaFila: 0 })
  await Promise.all([escrever(ANA, 1), escrever(GRUPO)])
  await Promise.all([depoisDosEnvios(ANA, 1), depoisDosEnvios(GRUPO)])
  expect(enviadas(ANA)).toEqual([`1: ${TEXTOS_DA_FILA.filaCheia}`, '1: fim'])
  expect(enviadas(GRUPO)).toEqual(['0: fim'])
  expect(registros().filter((linha) => linha.startsWith('Fila de atendimento CHEIA (0 '))).toHaveLength(2)
})

const quebrar = () => {
  throw new Error('ilegível')
}

// The last two rows make the store throw: being unable to read who owns the conversation, or the
// pilot list, must stop the reply just as a real handover does.
test.each<[string, () => unknown, string]>([
  [
    'uma pessoa assumiu',
    () => store.passarParaHumano(ANA, { por: 'gestor' }),
    'passou para uma pessoa da empresa',
  ],
  ['o piloto foi ligado', () => store.setConfigPiloto({ ligadoEm: [1] }), 'o modo piloto está ligado'],
  [
    'os passes não se leem',
    () => vi.spyOn(store, 'donoDaConversa').mockImplementation(quebrar),
    'por cima de alguém',
  ],
  [
    'o piloto não se lê',
    () => vi.spyOn(store, 'porQueOPilotoLibera').mockImplementation(quebrar),
    'Não consegui ler a lista do modo piloto',
  ],
])('se %s durante a espera, a mensagem não é atendida por ela', async (_caso, mudar, registro) => {
  const soltar = ocuparAVaga()
  const mensagem = escrever(ANA, 1)
  await depoisDosEnvios(ANA, 1)
  // The change lands after Ana has joined the line and before the slot frees up, so only a check
  // made when her turn comes can catch it.
  mudar()
  soltar()
  await mensagem
  await depoisDosEnvios(ANA, 1)
  expect(registros().join('\n')).toContain(registro)
  expect(execucoes()).toEqual([])
})

test.each<[string, string, () => unknown]>([
  ['demitida', NAO_VOU_CHAMAR, () => demitir('ziva')],
  [
    'repetida no catálogo',
    NAO_VOU_CHAMAR,
    () => getRuntime('tevo') && levarRuntimeParaOutroId('ziva', 'tevo'),
  ],
  // Já não dá para enviar nada.
  ['com o aplicativo fechando', '0: fim', encerrarTrabalhos],
])('%s, ela solta quem esperava, e quem ela ia chamar sabe que não vai', async (_caso, ouve, sair) => {
  // Kept from before the departure, because the later checks and the last send need this same
  // runtime after she has left the team or changed id.
  const runtime = ziva()
  const soltar = ocuparAVaga()
  const mensagem = escrever(ANA)
  await depoisDosEnvios(ANA)
  await sair()
  expect(await mensagem).toBe(ouve === NAO_VOU_CHAMAR ? 'parada' : 'fila-esvaziada')
  // The line is already released, yet the attendance holding the slot is still under way, so she
  // counts as working until soltar().
  expect(runtime.estaTrabalhandoAgora()).toBe(true)
  soltar()
  await vi.waitFor(() => expect(runtime.estaTrabalhandoAgora()).toBe(false))
  await depoisDosEnvios(ANA, 0, runtime)
  // Positions 0 and 1 hold the menu and the first 'fim'. While the application closes no notice
  // goes out, so position 2 is simply the second 'fim'.
  expect(enviadas(ANA)[2]).toEqual(ouve)
  expect(store.conversasComHumano()).toEqual([])
})
