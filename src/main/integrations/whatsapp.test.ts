/*
 * Exercises the WhatsApp client against a local service that is started afresh for each test, so
 * messages, groups and planned failures do not leak between tests. The tests act on both sides:
 * they call `cliente` as the application would, and use `servico.whatsapp` to link numbers, plan
 * failures and inspect what arrived. Slot 2 is linked beforehand, while slot 0 stays unlinked and
 * stands for the number that cannot answer.
 */
import { mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computadorDeTeste } from '#apoio/computador'
import { usarConta } from '#apoio/conta'
import { iniciarServicoLocal, type ServicoLocal } from '../../../servico-local/servico'
import * as cliente from './whatsapp'

const ANA = '5511900000001@c.us'
/**
 * The double underscore in the name could be read as a formatting mark, which is how the tests
 * notice a file name being converted along with the caption.
 */
const PDF = { to: ANA, nome: 'relatorio__v2.pdf', mimetype: 'application/pdf', base64: btoa('%PDF') }

const computador = computadorDeTeste()
let servico: ServicoLocal

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  servico = await iniciarServicoLocal({ porta: 0, pasta: mkdtempSync(join(computador.raiz, 'servico-')) })
  usarConta(servico.endereco, servico.criarConta())
  servico.whatsapp.vincular(2)
})
afterEach(async () => {
  // Done here as well so that a test failing while the clock is fake does not leave it fake for
  // the closing of the service and the next test.
  vi.useRealTimers()
  await servico.fechar()
})
afterAll(computador.apagar)

test('um número vai do QR à desconexão, e uma recusa nunca passa por feita', async () => {
  const { whatsapp } = servico
  expect(await cliente.getQrDataUrl(3)).toBeNull()
  whatsapp.falhar('connect', { status: 503 })
  await expect(cliente.startSession(3)).rejects.toThrow('Falha ao conectar o WhatsApp (503)')
  // The planned failure is spent by the first call, so the same request now goes through.
  await cliente.startSession(3)
  expect(await cliente.getQrDataUrl(3)).toMatch(/^data:image\//)

  whatsapp.vincular(3, { numero: '5511912345678', nome: 'Loja' })
  const conta = { id: '5511912345678@c.us', nome: 'Loja' }
  const servidor = new URL(servico.endereco).host
  expect(await cliente.getWhatsAppInfo(3)).toEqual({ status: 'WORKING', conta, slot: 3, servidor })

  whatsapp.falhar('logout', { erro: 'Agora não.' })
  await expect(cliente.logoutSession(3)).rejects.toThrow('Agora não.')
  await cliente.logoutSession(3)
  // Logging out slot 3 must leave slot 2 connected.
  expect([await cliente.getSessionStatus(3), await cliente.getSessionStatus(2)]).toEqual([
    'STOPPED',
    'WORKING',
  ])
})

// Walks through the causes in order: a 500 gives `UNKNOWN`, a refused key `SEM_CHAVE`, a closed
// service `OFFLINE`. With an empty key the answer is `SEM_CHAVE` even though the service is
// closed, so the missing key takes precedence.
test('sem a resposta do serviço, o estado do número diz por quê', async () => {
  const sem = (status: string) => ({ status, conta: null })
  servico.whatsapp.falhar('info', { status: 500 })
  expect(await cliente.getWhatsAppInfo(0)).toEqual(sem('UNKNOWN'))
  usarConta(servico.endereco, 'TALVIM-ERRADA')
  expect(await cliente.getWhatsAppInfo(0)).toEqual(sem('SEM_CHAVE'))
  // `afterEach` closes the service again, so closing it twice has to be harmless.
  await servico.fechar()
  expect(await cliente.getWhatsAppInfo(0)).toEqual(sem('OFFLINE'))
  usarConta(servico.endereco, '')
  expect(await cliente.getWhatsAppInfo(0)).toEqual(sem('SEM_CHAVE'))
})

test('o texto e a legenda saem nas marcas do WhatsApp, pelo número pedido; o nome do arquivo não muda', async () => {
  // Headings and double asterisks become single asterisks, and a link becomes its text followed by
  // the address in parentheses.
  await cliente.sendWhatsApp(ANA, '## Resumo\n**Atenção:** veja [o site](https://loja.example)', 2)
  await cliente.sendWhatsAppArquivo({ ...PDF, legenda: 'Segue o **relatório** do mês', slot: 2 })
  expect(servico.whatsapp.enviadas(ANA)).toMatchObject([
    { slot: 2, texto: '*Resumo*\n*Atenção:* veja o site (https://loja.example)' },
    {
      slot: 2,
      texto: 'Segue o *relatório* do mês',
      arquivo: { nome: PDF.nome, conteudo: Buffer.from('%PDF') },
    },
  ])
})

test('o envio que falha diz que falhou, com a frase do serviço quando há uma', async () => {
  await expect(cliente.sendWhatsApp(ANA, 'oi', 0)).rejects.toThrow(
    'Este número de WhatsApp não está conectado.',
  )
  // No phrase is planned here, so the client falls back to its own message with the status, 502.
  servico.whatsapp.falhar('enviar-arquivo')
  await expect(cliente.sendWhatsAppArquivo({ ...PDF, slot: 0 })).rejects.toThrow(
    'Falha ao enviar o arquivo no WhatsApp (502)',
  )
  // Nothing is expected to listen on this port, so the connection is refused and there is no
  // status to report.
  usarConta('http://127.0.0.1:2', 'TALVIM-1')
  await expect(cliente.sendWhatsApp(ANA, 'oi', 0)).rejects.toThrow('Falha ao enviar WhatsApp (sem conexão')
})

test('o envio sem resposta no prazo fica como não confirmado, e não é repetido', async () => {
  const { chegou, soltar } = servico.whatsapp.segurar('enviar')
  // Only these two timers are faked, so the network keeps running on real time. It has to come
  // before the send, whose deadline would otherwise be set on the real clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const envio = cliente.sendWhatsApp(ANA, 'oi', 2)
  // The request must have reached the service before the clock jumps; otherwise this would not
  // test a send whose outcome is unknown.
  await chegou
  vi.advanceTimersByTime(30_000)
  vi.useRealTimers()
  await expect(envio).rejects.toBeInstanceOf(cliente.EnvioNaoConfirmado)
  soltar()
  // The message does go out once released, which is why the client may not call it failed; a retry
  // would have sent it twice.
  await expect.poll(() => servico.whatsapp.enviadas()).toHaveLength(1)
  expect(servico.whatsapp.chamadas('enviar')).toHaveLength(1)
})

test('grupos e telefones são consultados no número pedido, e a falha é só falta de resposta', async () => {
  const id = servico.whatsapp.criarGrupo(' Vendas SUL', 2)
  // The group name matches regardless of case and outer spaces, but only as a whole: "vendas"
  // finds nothing.
  expect(await cliente.resolveGroupId('vendas sul ', 2)).toBe(id)
  expect(await cliente.resolveGroupId('vendas', 2)).toBeNull()
  expect(await cliente.listarGrupos(0)).toEqual([])

  // Unless it is encoded, `&slot=0` inside the number would read as another query parameter, and
  // the plus sign as a space.
  servico.whatsapp.cadastros.set('+55 11&slot=0', null)
  expect(await cliente.numeroTemWhatsApp('+55 11&slot=0', 2)).toEqual({
    existe: false,
    motivo: 'Este número não tem WhatsApp.',
  })
  expect(await cliente.numeroTemWhatsApp('5511900000001', 2)).toEqual({ existe: true, chatId: ANA })
  // `null` means the slot could not answer, which differs from `existe: false`, an answer that the
  // number has no WhatsApp.
  expect(await cliente.numeroTemWhatsApp('5511900000001', 0)).toBeNull()
})

test('uma mídia é baixada até o teto exato, e o nome dela nunca muda o endereço', async () => {
  const foto = { nome: 'foto.jpg', tipo: 'image/jpeg', conteudo: 'doze letras.' }
  const { midia = '' } = servico.whatsapp.contato(ANA, 'Ana', 2).mandarArquivo(foto)
  // The content is exactly 12 bytes, so a limit of 12 lets it through and 11 does not.
  expect(String(await cliente.baixarMidiaWhatsApp(midia, 2, 12))).toBe('doze letras.')
  await expect(cliente.baixarMidiaWhatsApp(midia, 2, 11)).rejects.toBeInstanceOf(cliente.MidiaAcimaDoTeto)
  // The dotted names could climb out of the media path once the URL is normalised, and the lone
  // surrogate makes `encodeURIComponent` throw. They must end as `null`, like a file that is gone.
  for (const nome of ['..', '../info', '\uD83D', 'sumiu.jpg'])
    expect(await cliente.baixarMidiaWhatsApp(nome, 2), nome).toBeNull()
  // Shows that `../info` did not reach the `info` route.
  expect(servico.whatsapp.chamadas('info')).toEqual([])
  servico.whatsapp.falhar('midia')
  await expect(cliente.baixarMidiaWhatsApp(midia, 2)).rejects.toThrow(
    'Falha ao baixar o arquivo do WhatsApp (502)',
  )
})

/**
 * The text comes back trimmed, and a blank one counts as a failure. A 404 wins over the code sent
 * with it, so the first `audio-longo` row gives `sumiu`; a code the client does not know becomes
 * `falhou`.
 */
const transcricoes: [fala: string, falha: { status?: number; codigo?: string } | null, esperado: object][] = [
  [' Bom dia ', null, { ok: true, texto: 'Bom dia', segundos: 4 }],
  ['  ', null, { ok: false, motivo: 'falhou' }],
  ['oi', { status: 404, codigo: 'audio-longo' }, { ok: false, motivo: 'sumiu' }],
  ['oi', { codigo: 'audio-longo' }, { ok: false, motivo: 'audio-longo' }],
  ['oi', { codigo: 'outro' }, { ok: false, motivo: 'falhou' }],
]
test.each(transcricoes)('o áudio %j, com a falha %j, dá %j', async (fala, falha, esperado) => {
  const { midia = '' } = servico.whatsapp.contato(ANA, 'Ana', 2).mandarAudio(fala)
  if (falha) servico.whatsapp.falhar('transcrever', falha)
  expect(await cliente.transcreverAudioWhatsApp(midia, 2)).toEqual(esperado)
})
