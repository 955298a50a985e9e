import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, test } from 'vitest'

const PROGRAMA = `
  import { soltarOConsole } from './src/main/plataforma/console-solto.js'
  import { vigiarFalhas } from '#main/tela/registro-de-falhas'
  soltarOConsole()
  vigiarFalhas()
  let falhas = 0
  process.on('uncaughtException', () => process.exit(++falhas))
  const falar = setInterval(() => { for (let n = 0; n < 50; n++) console.error('a'.repeat(20_000)) }, 20)
  process.on('disconnect', () => setTimeout(() => process.exit(0), 500))
  process.send('falando')
`

test('o terminal que se fecha enquanto o aplicativo escreve nele não vira uma falha atrás da outra', async () => {
  const processo = spawn(process.execPath, ['--import=tsx', '--input-type=module', '-e', PROGRAMA], {
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  })
  const saiu = once(processo, 'exit')
  processo.stderr?.pause()
  await once(processo, 'message')
  // Com a saída já cheia, que é quando a escrita pendente falha.
  await new Promise((seguir) => setTimeout(seguir, 300))
  processo.stdout?.destroy()
  processo.stderr?.destroy()
  processo.disconnect()
  expect(await saiu).toEqual([0, null])
})
