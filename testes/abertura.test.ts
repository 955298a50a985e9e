import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { abrirJanelaDeTeste } from '#apoio/janela'

test('o navegador que não abre dá a vez ao seguinte', { timeout: 60_000 }, async () => {
  const pasta = pastaCom({ 'google-chrome-stable': 'echo > "$0.tentado"; exit 1' })
  process.env.PATH = `${pasta}:${process.env.PATH}`
  const aberta = await abrirJanelaDeTeste()
  onTestFinished(aberta.fechar)
  expect(await aberta.pagina.title()).toBe('Talvim')
  expect(existsSync(join(pasta, 'google-chrome-stable.tentado'))).toBe(true)
})

const semJanela: [caso: string, programas: Record<string, string>, frase: string][] = [
  ['sem navegador', {}, 'Não encontrei um navegador'],
  [
    'com todos os navegadores quebrados',
    { 'google-chrome': 'exit 1', chromium: 'exit 0' },
    'Nenhum navegador',
  ],
]
for (const [caso, programas, frase] of semJanela)
  test(`${caso}, o motivo aparece em uma caixa do sistema, já com a trava solta`, async () => {
    const zenity = 'test -e "$HOME/.config/Talvim/trava" || echo "$@" > "$HOME/caixa"'
    const casa = pastaCom({ ...programas, zenity })
    const env = { PATH: casa, HOME: casa, TALVIM_API_URL: 'http://127.0.0.1:9' }
    expect(spawnSync(process.execPath, [resolve('dist/main/index.js')], { cwd: casa, env }).status).toBe(1)
    await expect.poll(() => readFileSync(join(casa, 'caixa'), 'utf8')).toContain(frase)
  })

function pastaCom(programas: Record<string, string>): string {
  const pasta = mkdtempSync(join(tmpdir(), 'talvim-programas-'))
  onTestFinished(() => rmSync(pasta, { recursive: true, force: true }))
  for (const [nome, corpo] of Object.entries(programas))
    writeFileSync(join(pasta, nome), `#!/bin/sh\n${corpo}\n`, { mode: 0o755 })
  return pasta
}
