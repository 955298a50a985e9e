import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{src,shared,servico-local}/**/*.test.{ts,tsx}', 'testes/**/*.test.ts'],
    // Um teste que não escolhe o seu relay, o seu site, o seu webhook ou o seu chaveiro fica sem ele.
    env: {
      TALVIM_WS_URL: 'ws://127.0.0.1:9',
      TALVIM_SITE_URL: 'http://127.0.0.1:9',
      WEBHOOK_TOKEN: '',
      DBUS_SESSION_BUS_ADDRESS: 'unix:path=/dev/null',
    },
    // Cada navegador de um teste já ocupa mais de um núcleo: mais arquivos ao mesmo tempo só atrasam todos.
    maxWorkers: '65%',
    // Os prazos só pegam o que travou: em uma máquina ocupada, carregar o aplicativo já leva segundos.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
  },
})
