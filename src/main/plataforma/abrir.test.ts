import { spawn } from 'node:child_process'
import { expect, test, vi } from 'vitest'
import { abrirCaminho, abrirEndereco } from './abrir'

// Aqui não há Windows: confere-se a linha de comando, e quem roda é um programa que só termina.
vi.mock('./aplicativo', () => ({ sistema: 'windows' }))
vi.mock('node:child_process', async (original) => {
  const deVerdade = await original<{ spawn: typeof spawn }>()
  return { spawn: vi.fn(() => deVerdade.spawn(process.execPath, ['--version'], { stdio: 'ignore' })) }
})

const LONGO = `https://contas.example/autorizar?a=1,2&state=${'x'.repeat(400)}`

test.each([
  [
    'o endereço longo vai inteiro',
    abrirEndereco,
    LONGO,
    `System32\\rundll32.exe url.dll,FileProtocolHandler ${LONGO}`,
  ],
  [
    'o endereço não ganha outro argumento',
    abrirEndereco,
    'https://a.example/" b.exe',
    'FileProtocolHandler https://a.example/%22%20b.exe',
  ],
  ['o arquivo vai entre aspas', abrirCaminho, 'C:\\Notas\\a, b.pdf', 'explorer.exe "C:\\Notas\\a, b.pdf"'],
])('no Windows, %s', async (_caso, abrir, alvo, linha) => {
  expect(await abrir(alvo)).toBe(true)
  expect(vi.mocked(spawn).mock.lastCall?.slice(0, 2).flat().join(' ')).toContain(linha)
})

test('no Windows, o arquivo que o explorador trocaria pela pasta Documentos não conta como aberto', async () => {
  const comTamanho = (letras: number) => `C:\\${'a'.repeat(letras - 3)}`
  expect(await abrirCaminho(comTamanho(259))).toBe(true)
  expect(await abrirCaminho(comTamanho(260))).toBe(false)
})
