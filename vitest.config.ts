import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{src,shared,servico-local}/**/*.test.{ts,tsx}', 'testes/**/*.test.ts'],
    // Os prazos só pegam o que travou: em uma máquina ocupada, carregar o aplicativo já leva segundos.
    testTimeout: 30_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 10_000 } },
  },
})
