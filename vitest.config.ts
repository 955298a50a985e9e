import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{src,shared,servico-local}/**/*.test.{ts,tsx}', 'testes/**/*.test.ts'],
  },
})
