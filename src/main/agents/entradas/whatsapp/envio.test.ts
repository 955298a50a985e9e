/*
 * Exercises the two senders that speak to a contact on her behalf, checking both the boolean they
 * answer and what they leave behind: messages sent, short memory and log lines. Both tests use the
 * same conversation on slot 1.
 */
import { writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { ANA, atendenteDeTeste } from '#apoio/atendente'
import { arquivoDoCliente } from '#main/conta/conta'
import { store } from '#main/store/store'
import { enviarArquivoNoWhatsApp, enviarNoWhatsApp } from './envio'

const { servico, ziva, registros } = atendenteDeTeste()
const conversa = { chatId: ANA, slot: 1 }

test('o texto vazio, o recusado e o barrado não saem nem viram memória', async () => {
  // Blank text returns before reaching the service, so the failure armed here is still waiting for
  // 'Oi'. Hence two log lines from three refusals: the failed send and the barred one.
  servico().whatsapp.falhar('enviar')
  expect(await enviarNoWhatsApp(ziva(), conversa, ' \n')).toBe(false)
  expect(await enviarNoWhatsApp(ziva(), conversa, 'Oi')).toBe(false)
  store.passarParaHumano(ANA, { por: 'gestor' })
  expect(await enviarNoWhatsApp(ziva(), conversa, 'Chegou a sua vez')).toBe(false)
  expect([servico().whatsapp.enviadas(), ziva().conversas.size, registros().length]).toEqual([[], 0, 2])
  expect(registros().join()).not.toContain('99999')
})

test('o arquivo sai com o nome e o tipo dele; o que não se lê não sai', async () => {
  const caminho = arquivoDoCliente('Nota.PDF')
  // Nothing has been written at that path yet, so the read fails.
  expect(await enviarArquivoNoWhatsApp(ziva(), conversa, caminho)).toBe(false)
  writeFileSync(caminho, '%PDF')
  expect(await enviarArquivoNoWhatsApp(ziva(), conversa, caminho)).toBe(true)
  expect(servico().whatsapp.enviadas()).toMatchObject([
    { slot: 1, arquivo: { nome: 'Nota.PDF', tipo: 'application/pdf', conteudo: Buffer.from('%PDF') } },
  ])
})
