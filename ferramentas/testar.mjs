import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { abrirTelaVirtual, ambienteLimpo, RAIZ } from './ambiente.mjs'
import { preparar } from './preparar.mjs'

await preparar({ testes: true })

const NOSSOS = join(RAIZ, 'node_modules/.bin')

const tela = await abrirTelaVirtual()
const ambiente = ambienteLimpo({ DISPLAY: tela.tela })

const argumentos = process.argv.slice(2)
const passou =
  (argumentos.length > 0 ||
    (rodar('biome', ['check', '.']) && rodar('tsc', ['-p', '.']) && rodar('tsc', ['-p', 'src/renderer']))) &&
  rodar('vitest', ['run', ...argumentos])

tela.fechar()
process.exitCode = passou ? 0 : 1

function rodar(ferramenta, opcoes) {
  console.log(`\n> ${ferramenta} ${opcoes.join(' ')}`)
  return (
    spawnSync(join(NOSSOS, ferramenta), opcoes, { cwd: RAIZ, stdio: 'inherit', env: ambiente }).status === 0
  )
}
