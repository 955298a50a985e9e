import { spawnSync } from 'node:child_process'
import { abrirTelaVirtual, ambienteLimpo, RAIZ } from './ambiente.mjs'
import { preparar } from './preparar.mjs'

await preparar({ testes: true })

const tela = await abrirTelaVirtual()
console.log('Medindo por alguns minutos; outro programa ocupado muda os números…\n')
const { status } = spawnSync(
  process.execPath,
  ['--import', 'tsx', 'ferramentas/medidas/tudo.ts', ...process.argv.slice(2)],
  {
    cwd: RAIZ,
    stdio: 'inherit',
    env: ambienteLimpo({ DISPLAY: tela.tela }),
  },
)
tela.fechar()
process.exitCode = status ?? 1
