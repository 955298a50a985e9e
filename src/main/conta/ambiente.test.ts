import { expect, test } from 'vitest'
import { API_PADRAO, RELAY_PADRAO } from '#main/base/ajustes'
import { avaliarAmbiente, porPadroes, tirarChavesDeDev, urlDeDev } from './ambiente'

test('o aplicativo instalado larga os endereços do ambiente e avisa o gestor', () => {
  const ambiente = {
    TALVIM_API_URL: ' https://outro.example ',
    WEBHOOK_TOKEN: 't',
    WEBHOOK_PORT: ' ',
    PATH: '/bin',
  }
  const ignoradas = tirarChavesDeDev(ambiente)
  expect(porPadroes(ambiente)).toEqual([
    'TALVIM_API_URL',
    'TALVIM_WS_URL',
    'WHATSAPP_WATCH_GROUP',
    'WEBHOOK_PORT',
  ])
  expect(ambiente).toEqual({
    PATH: '/bin',
    TALVIM_API_URL: API_PADRAO,
    TALVIM_WS_URL: RELAY_PADRAO,
    WHATSAPP_WATCH_GROUP: 'DropBox',
    WEBHOOK_PORT: '3001',
  })
  const aviso = avaliarAmbiente(ignoradas)
  expect(aviso?.chaves).toEqual(['TALVIM_API_URL', 'WEBHOOK_TOKEN'])
  expect(aviso?.detalhe).toContain('foram ignoradas: TALVIM_API_URL.\n')
})

test('sem endereço entre as ignoradas o gestor não é incomodado', () => {
  expect(avaliarAmbiente(new Map([['WEBHOOK_PORT', '1']]))).toBeNull()
})

const relays: [valor: string, esperado: string | null][] = [
  [' ws://127.0.0.1:9/ws/ ', 'ws://127.0.0.1:9/ws/'],
  ['https://127.0.0.1', null],
  ['127.0.0.1:9', null],
  ['', null],
]
for (const [valor, esperado] of relays) {
  test(`relay de desenvolvimento "${valor}"`, () => {
    expect(urlDeDev({ TALVIM_WS_URL: valor }, 'TALVIM_WS_URL', ['ws:', 'wss:'])).toBe(esperado)
  })
}
