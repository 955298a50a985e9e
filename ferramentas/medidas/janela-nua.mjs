import { chromium } from 'playwright-core'

/** A referência: um processo que só segura uma janela do mesmo navegador, com uma página vazia. */
const [executablePath, perfil = ''] = process.argv.slice(2)
const navegador = await chromium.launchPersistentContext(perfil, {
  executablePath,
  headless: false,
  viewport: null,
  chromiumSandbox: process.getuid?.() !== 0,
  ignoreDefaultArgs: ['--enable-automation'],
  args: ['--app=about:blank', '--test-type'],
})
await navegador.pages()[0]?.evaluate('new Promise((desenhou) => requestAnimationFrame(desenhou))')
console.log(Date.now())
process.once('SIGTERM', () => navegador.close().then(() => process.exit()))
