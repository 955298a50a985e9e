import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

const NO_DISCO_D = 'D:\\João\\Documentos'
const sistemaDeVerdade = process.platform
let pasta: string

// Fora do Windows, o caminho inteiro do PowerShell é só um nome estranho, procurado no PATH.
beforeEach(() => {
  pasta = mkdtempSync(join(tmpdir(), 'documentos-'))
  vi.stubEnv('SystemRoot', 'C:\\Windows')
  vi.stubEnv('PATH', pasta + delimiter + process.env.PATH)
  documentosFicamEm(NO_DISCO_D)
  Object.defineProperty(process, 'platform', { value: 'win32' })
  vi.resetModules()
})
afterEach(() => {
  Object.defineProperty(process, 'platform', { value: sistemaDeVerdade })
  vi.unstubAllEnvs()
  rmSync(pasta, { recursive: true, force: true })
})

function documentosFicamEm(lugar: string): void {
  const responder = (programa: string, resposta: string) =>
    writeFileSync(join(pasta, `C:\\Windows\\System32\\${programa}`), `#!/bin/sh\necho '${resposta}'\n`, {
      mode: 0o755,
    })
  responder('WindowsPowerShell\\v1.0\\powershell.exe', Buffer.from(lugar).toString('base64'))
  responder('reg.exe', `Personal REG_EXPAND_SZ ${lugar}`)
}

test('no Windows, depois da abertura ninguém espera um processo para saber onde fica Documentos', async () => {
  const { pastaDeDocumentos, procurarPastasDoGestor } = await import('./aplicativo')
  await procurarPastasDoGestor()
  rmSync(pasta, { recursive: true })
  expect(pastaDeDocumentos()).toBe(NO_DISCO_D)
})

test('perguntada antes disso, a resposta é a mesma', async () => {
  const { pastaDeDocumentos } = await import('./aplicativo')
  expect(pastaDeDocumentos()).toBe(NO_DISCO_D)
})

test('a resposta que não veio na abertura é pedida de novo', async () => {
  const { pastaDeDocumentos, procurarPastasDoGestor } = await import('./aplicativo')
  const programas = process.env.PATH
  vi.stubEnv('PATH', '')
  await procurarPastasDoGestor()
  vi.stubEnv('PATH', programas)
  expect(pastaDeDocumentos()).toBe(NO_DISCO_D)
})

test('o OneDrive leva Documentos com o aplicativo aberto, e a devolve', async () => {
  const { pastaDeDocumentos, procurarPastasDoGestor } = await import('./aplicativo')
  await procurarPastasDoGestor()
  for (const lugar of ['C:\\Users\\João\\OneDrive\\Documentos', NO_DISCO_D]) {
    documentosFicamEm(lugar)
    await procurarPastasDoGestor()
    expect(pastaDeDocumentos()).toBe(lugar)
  }
})
