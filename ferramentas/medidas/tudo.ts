import { spawnSync } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { medirAbertura } from './abertura'
import { medirAnos } from './anos'
import { medirBancos } from './bancos'
import { medirDocumentos } from './documentos'
import { medirExecucao } from './execucao'
import { medirGestor } from './gestor'
import { medirGuarda } from './guarda'
import { type Medida, numero } from './medida'
import { medirMisto } from './misto'
import { medirMudanca } from './mudanca'
import { medirPlanilhas } from './planilhas'
import { medirStore } from './store'
import { medirWeb } from './web'
import { medirWhatsApp } from './whatsapp'

const COLUNAS = ['Medida', 'Agora', 'Referência', 'Vezes', 'Meta']

const ASSUNTOS = new Map([
  ['abertura', medirAbertura],
  ['store', medirStore],
  ['guarda', medirGuarda],
  ['execucao', medirExecucao],
  ['whatsapp', medirWhatsApp],
  ['gestor', medirGestor],
  ['conexoes', medirBancos],
  ['documentos', medirDocumentos],
  ['planilhas', medirPlanilhas],
  ['web', medirWeb],
  ['mudanca', medirMudanca],
  ['anos', medirAnos],
  ['misto', medirMisto],
])

const pedidos = process.argv.slice(2)
if (pedidos.some((pedido) => !ASSUNTOS.has(pedido))) {
  console.error(`Só sei medir: ${[...ASSUNTOS.keys()].join(', ')}.`)
  process.exit(1)
}

const [unico, ...outros] = pedidos
const medir = outros.length === 0 && ASSUNTOS.get(unico ?? '')
if (medir) mostrar(await medir())
else for (const assunto of pedidos.length > 0 ? pedidos : ASSUNTOS.keys()) medirAParte(assunto)

/** Um processo por assunto: o que um deixa na memória não pesa no seguinte, e o que falha não leva os outros. */
function medirAParte(assunto: string): void {
  const argumentos = [...process.execArgv, fileURLToPath(import.meta.url), assunto]
  if (spawnSync(process.execPath, argumentos, { stdio: 'inherit' }).status !== 0) process.exitCode = 1
}

function mostrar(medidas: Medida[]): void {
  const linhas = [COLUNAS, ...medidas.map(emColunas)]
  const larguras = COLUNAS.map((_, coluna) => Math.max(...linhas.map((linha) => linha[coluna]?.length ?? 0)))
  const alinhar = (linha: string[]) => linha.map((celula, coluna) => celula.padEnd(larguras[coluna] ?? 0))
  console.log(`${linhas.map((linha) => alinhar(linha).join('  ').trimEnd()).join('\n')}\n`)
}

function emColunas({ nome, valor, referencia, razao, meta }: Medida): string[] {
  return [nome, valor, referencia, numero(razao, 2), meta === undefined ? '' : desfecho(razao, meta)]
}

function desfecho(razao: number, meta: number): string {
  return `até ${numero(meta, 2)} ${razao <= meta ? '✓' : '✗ passou'}`
}
