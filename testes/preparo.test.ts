import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'

const rodar = (codigo: string, cwd = '.', env = {}) =>
  spawnSync(process.execPath, ['-e', codigo], { cwd, encoding: 'utf8', env: { ...process.env, ...env } })

const VELHO = /^O Talvim precisa de um Node mais novo que o [^\n]+\n$/
const NAO_APAGA = /^No Windows, o Node [^\n]+ não apaga arquivos com acento no nome: instale [^\n]+\n$/

test.each([
  ['18.20.8', 'linux', VELHO],
  ['20.18.3', 'linux', VELHO],
  ['20.19.0', 'win32', undefined],
  ['21.7.3', 'linux', VELHO],
  ['22.11.0', 'linux', VELHO],
  ['22.12.0', 'win32', undefined],
  ['24.0.0', 'linux', undefined],
  ['24.12.0', 'win32', NAO_APAGA],
  ['24.13.0', 'win32', NAO_APAGA],
  ['24.13.1', 'win32', undefined],
  ['24.24.0', 'win32', undefined],
  ['25.2.1', 'win32', NAO_APAGA],
])('o Node %s no %s recusa com %s', (versao, sistema, recusa) => {
  const { status, stderr } = rodar(`
    Object.defineProperty(process.versions, 'node', { value: '${versao}' })
    Object.defineProperty(process, 'platform', { value: '${sistema}' })
    require('./ferramentas/conferir-node.cjs')`)
  expect(status).toBe(recusa ? 1 : 0)
  expect(stderr).toMatch(recusa ?? /^$/)
})

test('a pasta preparada no Windows ganha outros pacotes quando é aberta no WSL', ({ onTestFinished }) => {
  const pasta = mkdtempSync(join(tmpdir(), 'talvim-preparo-'))
  onTestFinished(() => rmSync(pasta, { recursive: true }))
  const npm = join(pasta, 'npm-cli.js')
  cpSync('ferramentas', join(pasta, 'ferramentas'), { recursive: true })
  mkdirSync(join(pasta, 'node_modules'))
  writeFileSync(join(pasta, 'package-lock.json'), '{}')
  writeFileSync(npm, `require('node:fs').appendFileSync('pedidos', process.argv[2] + '\\n')`)

  // Não há o que construir ali: cada preparo para depois dos pacotes.
  for (const sistema of ['win32', 'win32', 'linux'])
    rodar(
      `Object.defineProperty(process, 'platform', { value: '${sistema}' })
      import('./ferramentas/preparar.mjs').then(({ preparar }) => preparar())`,
      pasta,
      { npm_execpath: npm },
    )
  expect(readFileSync(join(pasta, 'pedidos'), 'utf8')).toBe('ci\nci\n')
})
