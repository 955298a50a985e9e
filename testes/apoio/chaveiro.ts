import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as esperar } from 'node:timers/promises'
import { afterAll, beforeAll } from 'vitest'

export type Chaveiro = {
  /** O que um processo precisa no ambiente para achar este chaveiro. */
  ambiente: Record<string, string>
  fechar: () => Promise<void>
}

/** Um chaveiro do sistema de verdade, já destravado e só deste teste: o de quem roda os testes não é tocado. */
export async function abrirChaveiro(): Promise<Chaveiro> {
  const pasta = mkdtempSync(join(tmpdir(), 'chaveiro-'))
  const barramento = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [endereco] = await once(barramento.stdout, 'data')
  const ambiente = { DBUS_SESSION_BUS_ADDRESS: String(endereco).trim() }

  const guarda = spawn('gnome-keyring-daemon', ['--foreground', '--unlock', '--components=secrets'], {
    stdio: ['pipe', 'ignore', 'ignore'],
    env: { ...process.env, ...ambiente, XDG_DATA_HOME: pasta, XDG_RUNTIME_DIR: pasta },
  })
  guarda.stdin.end('senha-do-teste')
  const encerrados = Promise.all([once(guarda, 'exit'), once(barramento, 'exit')])
  const fechar = async (): Promise<void> => {
    guarda.kill()
    barramento.kill()
    await encerrados
    rmSync(pasta, { recursive: true, force: true })
  }
  try {
    await esperarAtender(ambiente)
  } catch (erro) {
    await fechar()
    throw erro
  }
  return { ambiente, fechar }
}

/** Um para o arquivo todo, ao alcance do código que roda no processo do teste. */
export function chaveiroDeTeste(): void {
  let chaveiro: Chaveiro
  beforeAll(async () => {
    chaveiro = await abrirChaveiro()
    Object.assign(process.env, chaveiro.ambiente)
  })
  afterAll(() => chaveiro.fechar())
}

// Perguntado ao barramento, e não ao chaveiro: uma pergunta a ele abriria outro, trancado, antes deste.
async function esperarAtender(ambiente: Record<string, string>): Promise<void> {
  const pergunta = ['--session', '--print-reply', '--dest=org.freedesktop.DBus', '/org/freedesktop/DBus']
  const alvo = ['org.freedesktop.DBus.NameHasOwner', 'string:org.freedesktop.secrets']
  for (let tentativa = 0; tentativa < 200; tentativa++) {
    const env = { ...process.env, ...ambiente }
    const { stdout } = spawnSync('dbus-send', [...pergunta, ...alvo], { encoding: 'utf8', env })
    if (stdout?.includes('boolean true')) return
    await esperar(25)
  }
  throw new Error('O chaveiro do teste não abriu.')
}
