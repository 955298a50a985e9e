import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { abrirTelaVirtual, ambienteLimpo } from './ambiente.mjs'
import { preparar, RAIZ } from './preparar.mjs'

await preparar({ testes: true })

const NOSSOS = join(RAIZ, 'node_modules/.bin')
const noLinux = process.platform === 'linux'

const tela = noLinux ? await abrirTelaVirtual() : undefined
const ambiente = ambienteLimpo(tela && { DISPLAY: tela.tela })

const argumentos = process.argv.slice(2)
const passou =
  (argumentos.length > 0 ||
    (rodar('biome', ['check', '.']) && rodar('tsc', ['-p', '.']) && rodar('tsc', ['-p', 'src/renderer']))) &&
  rodar('vitest', ['run', ...argumentos])

tela?.fechar()
process.exitCode = passou ? 0 : 1

function rodar(ferramenta, opcoes) {
  console.log(`\n> ${ferramenta} ${opcoes.join(' ')}`)
  return chamar(join(NOSSOS, ferramenta), opcoes)
}

function chamar(programa, opcoes) {
  const { status } = spawnSync(programa, opcoes, {
    cwd: RAIZ,
    stdio: 'inherit',
    env: ambiente,
    shell: process.platform === 'win32',
  })
  return status === 0
}
