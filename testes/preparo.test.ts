import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'

const rodar = (codigo: string, cwd = '.', env = {}) =>
  spawnSync(process.execPath, ['-e', codigo], { cwd, encoding: 'utf8', env: { ...process.env, ...env } })

test.each([
  ['18.20.8', false],
  ['20.18.3', false],
  ['20.19.0', true],
  ['21.7.3', false],
  ['22.11.0', false],
  ['22.12.0', true],
  ['24.0.0', true],
])('o Node %s serve: %s', (versao, serve) => {
  const { status, stderr } = rodar(`
    Object.defineProperty(process.versions, 'node', { value: '${versao}' })
    require('./ferramentas/conferir-node.cjs')`)
  expect(status).toBe(serve ? 0 : 1)
  expect(stderr).toMatch(serve ? /^$/ : /^O Talvim precisa de um Node mais novo que o [^\n]+\n$/)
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
