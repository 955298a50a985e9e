import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** O nome da variável que diz ao arquivo de lote com que programa rodar o conversor. */
export const VARIAVEL_DO_EXECUTAVEL = 'TALVIM_EXECUTAVEL'

const CONVERSOR = 'cygpath.mjs'

const CYGPATH_CMD = [
  '@echo off',
  'rem O agente chama cygpath para converter caminhos, e ele so existe com o Git para Windows.',
  'rem Este arquivo responde no lugar dele.',
  `if "%${VARIAVEL_DO_EXECUTAVEL}%"=="" exit /b 1`,
  `"%${VARIAVEL_DO_EXECUTAVEL}%" "%~dp0${CONVERSOR}" %*`,
  '',
].join('\r\n')

// O interpretador de comandos não entende aspas simples: um caminho com espaços chega em pedaços.
const CONVERSOR_JS = String.raw`const argumentos = process.argv.slice(2)
const caminho = argumentos
  .filter((argumento) => !argumento.startsWith('-'))
  .join(' ')
  .trim()
  .replace(/^['"]+|['"]+$/g, '')
const paraWindows = () =>
  caminho.replace(/^\/([a-z])\//i, (_, letra) => letra.toUpperCase() + ':/').replaceAll('/', '\\')
const paraPosix = () =>
  caminho.replaceAll('\\', '/').replace(/^([a-z]):\//i, (_, letra) => '/' + letra.toLowerCase() + '/')
process.stdout.write((argumentos.includes('-w') ? paraWindows() : paraPosix()) + '\n')
`

export function gravarCygpath(pasta: string): void {
  mkdirSync(pasta, { recursive: true })
  writeFileSync(join(pasta, 'cygpath.cmd'), CYGPATH_CMD)
  writeFileSync(join(pasta, CONVERSOR), CONVERSOR_JS)
}
