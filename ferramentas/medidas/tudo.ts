import { medirAbertura } from './abertura'
import { medirExecucao } from './execucao'
import { medirGuarda } from './guarda'
import { type Medida, numero } from './medida'
import { medirStore } from './store'

const COLUNAS = ['Medida', 'Agora', 'Referência', 'Vezes', 'Meta']

const medidas = [
  ...(await medirAbertura()),
  ...(await medirStore()),
  ...(await medirGuarda()),
  ...(await medirExecucao()),
]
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
  return `até ${numero(meta, 1)} ${razao <= meta ? '✓' : '✗ passou'}`
}
