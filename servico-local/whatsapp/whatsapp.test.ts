import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { iniciarServicoLocal, type ServicoLocal } from '../servico'

type Quadro = { event: string; payload: { body: string }; _talvim: { at: number; slot: number } }

let pasta: string
let servico: ServicoLocal
let chave: string

beforeEach(async () => {
  pasta = mkdtempSync(join(tmpdir(), 'whatsapp-'))
  servico = await iniciarServicoLocal({ porta: 0, pasta })
  chave = servico.criarConta()
})

afterEach(async () => {
  await servico.fechar()
  rmSync(pasta, { recursive: true, force: true })
})

test('um número pareado continua vinculado depois de o serviço reabrir, e só na conta dele', async () => {
  await chamar('connect?slot=3', {})
  expect(await chamar('qr?slot=3')).toEqual([200, { qr: expect.stringMatching(/^data:image\//) }])
  const { codigo = '' } = servico.whatsapp.numeros.de(3)
  expect(servico.whatsapp.escanear(codigo, { numero: '5511912345678', nome: 'Loja' })).toBe(true)
  expect(servico.whatsapp.escanear(codigo)).toBe(false)

  await servico.fechar()
  servico = await iniciarServicoLocal({ porta: 0, pasta })
  const conta = { id: '5511912345678@c.us', nome: 'Loja' }
  const servidor = new URL(servico.endereco).host
  expect(await chamar('info?slot=3')).toEqual([200, { status: 'WORKING', conta, slot: 3, servidor }])
  expect(servico.whatsappDe(servico.criarConta()).status(3)).toBe('STOPPED')
  expect((await chamar('enviar', { to: '5511900000001', text: 'pelo principal' }))[0]).toBe(409)
  expect((await chamar('info?slot=8'))[0]).toBe(400)
})

test('quem volta com o cursor recebe só o que perdeu, em ordem; uma chave estranha é fechada com 4001', async () => {
  const { whatsapp } = servico
  whatsapp.vincular(2)
  const ana = whatsapp.contato('5511900000001', 'Ana', 2)
  ana.escrever('antes de o aplicativo abrir')
  const primeira = ligar(`token=${chave}`)
  await expect.poll(() => primeira.quadros).toHaveLength(1)

  whatsapp.relay.derrubar()
  ana.escrever('um')
  whatsapp.relay.repetir(ana.escrever('dois'))
  const { quadros } = ligar(`token=${chave}&desde=${primeira.quadros[0]?._talvim.at}`)
  await expect.poll(() => quadros.map(({ payload }) => payload.body)).toEqual(['um', 'dois', 'dois'])
  expect(new Set(quadros.map(({ _talvim }) => _talvim.at)).size).toBe(3)

  expect((await once(ligar('token=OUTRA').socket, 'close'))[0]).toBe(4001)
})

test('um envio recusado não chega, e um segurado só chega depois de solto', async () => {
  const { whatsapp } = servico
  whatsapp.vincular()
  const ana = whatsapp.contato('5511900000001')
  whatsapp.falhar('enviar', { status: 500, erro: 'Caiu.' })
  expect(await chamar('enviar', { to: ana.chatId, text: 'um' })).toEqual([500, { error: 'Caiu.' }])

  const espera = whatsapp.segurar('enviar', ana.chatId)
  const segurado = chamar('enviar', { to: ana.chatId, text: 'dois' })
  await espera.chegou
  await chamar('enviar', { to: ana.chatId, text: 'três' })
  espera.soltar()
  await segurado
  expect(ana.recebidas()).toEqual(['três', 'dois'])
})

test('uma mídia só é baixada e transcrita pelo número em que chegou', async () => {
  const { whatsapp } = servico
  whatsapp.vincular(1)
  const { midia } = whatsapp.contato('5511900000001', 'Ana', 1).mandarAudio('tem pão?', { segundos: 7 })
  expect(await chamar(`transcrever/${midia}?slot=1`, {})).toEqual([200, { texto: 'tem pão?', segundos: 7 }])
  expect((await chamar(`midia/${midia}`))[0]).toBe(404)
})

async function chamar(caminho: string, corpo?: object): Promise<[number, unknown]> {
  const resposta = await fetch(`${servico.endereco}/whatsapp/${caminho}`, {
    headers: { Authorization: `Bearer ${chave}` },
    ...(corpo && { method: 'POST', body: JSON.stringify(corpo) }),
  })
  return [resposta.status, await resposta.json()]
}

function ligar(query: string): { socket: WebSocket; quadros: Quadro[] } {
  const socket = new WebSocket(`${servico.enderecoDoRelay}?${query}`)
  const quadros: Quadro[] = []
  socket.on('message', (dados) => quadros.push(JSON.parse(String(dados))))
  return { socket, quadros }
}
