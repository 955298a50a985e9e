import { medirAbertura } from './abertura'
import { medirBancos } from './bancos'
import { medirDocumentos } from './documentos'
import { medirExecucao } from './execucao'
import { medirGestor } from './gestor'
import { medirGuarda } from './guarda'
import { type Medida, numero } from './medida'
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
])

const pedidos = process.argv.slice(2)
if (pedidos.some((pedido) => !ASSUNTOS.has(pedido))) {
  console.error(`Só sei medir: ${[...ASSUNTOS.keys()].join(', ')}.`)
  process.exit(1)
}

const medidas: Medida[] = []
for (const [assunto, medir] of ASSUNTOS)
  if (pedidos.length === 0 || pedidos.includes(assunto)) medidas.push(...(await medir()))

const linhas = [COLUNAS, ...medidas.map(emColunas)]
const larguras = COLUNAS.map((_, coluna) => Math.max(...linhas.map((linha) => linha[coluna]?.length ?? 0)))
for (const linha of linhas)
  console.log(
    linha
      .map((celula, coluna) => celula.padEnd(larguras[coluna] ?? 0))
      .join('  ')
      .trimEnd(),
  )

function emColunas({ nome, valor, referencia, razao, meta }: Medida): string[] {
  return [nome, valor, referencia, numero(razao, 2), meta === undefined ? '' : desfecho(razao, meta)]
}

function desfecho(razao: number, meta: number): string {
  return `até ${numero(meta, 2)} ${razao <= meta ? '✓' : '✗ passou'}`
}
