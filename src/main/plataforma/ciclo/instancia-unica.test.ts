import { spawnSync } from 'node:child_process'
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tomarTrava } from './instancia-unica'

const MORRER_COM_A_TRAVA = "net.createServer().listen('trava', () => process.kill(process.pid, 'SIGKILL'))"

const lugares: [caso: string, pasta: string][] = [
  ['de caminho curto', 'dados'],
  ['de caminho maior que o de um soquete', 'ç'.repeat(60)],
]
for (const [caso, pasta] of lugares)
  test(`na pasta ${caso}, que fica só do dono, a trava de quem foi morto passa a um só dos que a disputam`, async () => {
    const casa = mkdtempSync(join(tmpdir(), 'talvim-'))
    onTestFinished(() => rmSync(casa, { recursive: true, force: true }))
    vi.stubEnv('XDG_CONFIG_HOME', join(casa, pasta))
    const dados = join(casa, pasta, 'Talvim')
    mkdirSync(dados, { recursive: true })
    chmodSync(dados, 0o755)
    spawnSync(process.execPath, ['-e', MORRER_COM_A_TRAVA], { cwd: dados })
    expect(readdirSync(dados)).toEqual(['trava'])

    const travas = (await Promise.all([1, 2, 3].map(() => tomarTrava(() => 'aberto')))).filter(Boolean)
    expect(travas).toHaveLength(1)
    expect(statSync(dados).mode & 0o777).toBe(0o700)
    expect(readdirSync(dados)).toEqual(['trava'])
    travas[0]?.close()
    expect(readdirSync(dados)).toEqual([])
  })
