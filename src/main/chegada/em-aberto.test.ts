import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { contaComWhatsApp } from '#apoio/conta-com-whatsapp'
import { contarRespostaNoFeed } from '#main/colonia/envios'
import { parseWahaEvent } from '#main/integrations/eventos-do-whatsapp'
import { abrirStore, store } from '#main/store/store'
import { canaisDosPasses, passarConversaParaHumano } from '#main/whatsapp/passes'
import { esquecerTelefonesDosLids, lembrarTelefoneDoLid } from '#main/whatsapp/telefone-do-lid'
import type { Ant } from '#shared/obrelas'
import type { Contato } from '../../../servico-local/whatsapp/contato'
import { onWahaMessage } from './chegada'
import { canaisDoEmAberto } from './em-aberto'

// Ninguém trabalha agora: tudo o que chega fica à espera.
const conta = contaComWhatsApp()
const LID = '201234567890123@lid'
let rita: Contato

beforeEach(() => {
  const { whatsapp } = conta.servico
  // O relay é um por processo, e cada teste tem o seu serviço.
  vi.spyOn(whatsapp.relay, 'mandarCru').mockImplementation((quadro) => {
    const evento = parseWahaEvent(JSON.parse(String(quadro)))
    if (evento) onWahaMessage(evento)
  })
  store.adicionarNumeroWhatsApp('Loja 2')
  for (const slot of [0, 1]) whatsapp.vincular(slot)
  store.setHired('ziva', true)
  store.setInstrucoes('ziva', 'Responda a todos os clientes.')
  store.setAcesso('ziva', { numeros: [0, 1].map((slot) => ({ slot, ler: true, responder: true })) })
  rita = whatsapp.contato('5541988887777', 'Rita')
  lembrarTelefoneDoLid(LID, rita.chatId)
  vi.useFakeTimers({ toFake: ['Date'] })
})
afterEach(() => {
  vi.useRealTimers()
  esquecerTelefonesDosLids()
})

const naLista = canaisDoEmAberto['whatsapp:semResposta']
const escritos = () => naLista().map(({ escreveu }) => escreveu)
const passarMinutos = (minutos: number) => vi.setSystemTime(Date.now() + minutos * 60_000)
async function escrever(texto: string, quem = rita, slot = 0): Promise<void> {
  passarMinutos(1)
  quem.escrever(texto, { slot })
  await expect.poll(() => canaisDoEmAberto['whatsapp:esperandoResposta']()).toBe(0)
}

test('o pedido não some atrás da pergunta que veio depois dele: em pedaços, por voz, pelos dois endereços dela, em outro número e depois de reabrir', async () => {
  await escrever('Quero 20 coxinhas\npara amanhã')
  await escrever('Vocês fazem entrega?')
  rita.mandarAudio('é no centro')
  const falado = '🎤 (áudio transcrito) é no centro'
  await expect.poll(() => escritos()[0]?.at(-1)).toBe(falado)
  await escrever('moro no 3º andar', conta.servico.whatsapp.contato(LID, 'Rita'))
  await escrever('E aqui, entregam?', rita, 1)
  await escrever('obrigada!')
  const todos = [
    'Quero 20 coxinhas\npara amanhã',
    'Vocês fazem entrega?',
    falado,
    'moro no 3º andar',
    'E aqui, entregam?',
    'obrigada!',
  ]
  expect(escritos()).toEqual([todos])
  store.gravarAgora()
  abrirStore()
  // Reaberto, ele só volta a saber que são a mesma pessoa quando ela escreve: até lá são duas linhas.
  esquecerTelefonesDosLids()
  expect(escritos().flat().toSorted()).toEqual(todos.toSorted())
})

test('depois de uma resposta só está o que veio depois dela, e um "obrigada" sozinho não espera por ninguém', async () => {
  await escrever('Tem pudim?')
  const ziva = store.getAnt('ziva') as Ant
  contarRespostaNoFeed({ chatId: LID, slot: 0 }, ziva, { de: 'obrela', leuAte: new Date().toISOString() })
  await escrever('obrigada!')
  expect(escritos()).toEqual([])
  await escrever('E quindim?')
  expect(escritos()).toEqual([['E quindim?']])

  canaisDoEmAberto['whatsapp:jaRespondi'](naLista().map(({ id }) => id))
  await escrever('E sonho?')
  expect(escritos()).toEqual([['E sonho?']])
})

test('quando o feed já perdeu o começo, a linha diz que ela escreveu mais', async () => {
  await escrever('Quero 20 coxinhas para amanhã')
  passarMinutos(20)
  await escrever('obrigada!')
  expect(naLista()).toMatchObject([{ escreveu: ['Quero 20 coxinhas para amanhã', 'obrigada!'] }])
  expect(naLista()[0]).not.toHaveProperty('leiaNoCelular')
  passarMinutos(15)
  store.podarFeedWhatsApp()
  expect(naLista()).toMatchObject([{ escreveu: ['obrigada!'], leiaNoCelular: true }])
})

test('o que ela escreve enquanto a conversa está com ele também espera; "Já respondi" a devolve, e "Devolver" não responde a ninguém', async () => {
  const { 'whatsapp:jaRespondi': jaRespondi } = canaisDoEmAberto
  await escrever('Tem pudim?')
  for (const responder of [false, true]) {
    canaisDosPasses['whatsapp:assumirConversa'](rita.chatId, 0)
    await escrever('E para hoje?')
    expect(naLista()).toMatchObject([{ comVoceAte: expect.any(String), escreveu: expect.any(Array) }])
    expect(naLista()[0]?.escreveu.at(-1)).toBe('E para hoje?')
    if (responder) jaRespondi(naLista().map(({ id }) => id))
    else canaisDosPasses['whatsapp:devolverConversa'](rita.chatId)
    expect(store.conversasComHumano()).toEqual([])
    expect(naLista()).toHaveLength(responder ? 0 : 1)
  }
  // Passada por uma Obrela, ela conta com uma pessoa mesmo sem escrever mais nada.
  passarConversaParaHumano({
    chatId: rita.chatId,
    slot: 0,
    por: 'obrela',
    obrelaId: 'ziva',
    motivo: 'Reclamou',
  })
  expect(naLista()).toMatchObject([{ assunto: 'Reclamou', escreveu: ['E para hoje?'] }])
  jaRespondi(naLista().map(({ id }) => id))
  expect(naLista()).toEqual([])
})

test('um aviso só se renova a cada pessoa nova, e some quando ninguém mais espera', async () => {
  const avisos = () =>
    conta.naTela('talvim:notification').filter(({ title }) => title === 'Alguém espera por você')
  await escrever('Tem pudim?')
  await escrever('E quindim?')
  expect(avisos()).toHaveLength(1)
  await escrever('Oi', conta.servico.whatsapp.contato('5541966665555', 'Beto'))
  expect(avisos()).toHaveLength(2)
  expect(avisos()[0]).toMatchObject({ vai: { tela: 'equipe' }, body: expect.not.stringContaining('Beto') })
  const retirados = () => conta.naTela('talvim:notificacoesRevogadas').length
  const antes = retirados()
  for (const { id } of naLista()) canaisDoEmAberto['whatsapp:jaRespondi']([id])
  expect(retirados()).toBeGreaterThan(antes)
})
