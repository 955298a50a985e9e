import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { chaveTexto } from '#main/caminhos/caminhos'
import { irAoDisco, type NaoVerificado } from '#main/caminhos/disco'
import { ehDeOutroPrograma, itemDeVerdade } from '#main/caminhos/item-da-pasta'
import { chaveProibida } from '#main/caminhos/pastas-protegidas'
import type { TesteDeNome } from './mascara'

const LIMITE_ACHADOS = 200
const LIMITE_PASTAS = 4_000
const PROFUNDIDADE_MAXIMA = 8
const PRAZO_BUSCA = 15_000
const PASTAS_FORA_DA_BUSCA = new Set(['node_modules', '.git', '$recycle.bin', 'system volume information'])

export type Busca = {
  achados: string[]
  /** Parou antes de olhar tudo. */
  truncado: boolean
  naoVerificado?: NaoVerificado
}

type Pasta = { caminho: string; nivel: number }
type Item = { caminho: string; ehPasta: boolean }
type OQueProcura = {
  casaComONome: TesteDeNome
  recursivo: boolean
  /** O que não aparece também não conta para o limite. */
  aparece: (item: Item) => Promise<boolean>
}

/** Em largura, para achar primeiro o que está perto; nunca segue um atalho. */
export async function buscarPorNome(
  raiz: string,
  { casaComONome, recursivo, aparece }: OQueProcura,
): Promise<Busca> {
  const prazo = performance.now() + PRAZO_BUSCA
  const achados: string[] = []
  const fila: Pasta[] = [{ caminho: raiz, nivel: 0 }]
  // A fila cresce enquanto é percorrida.
  for (const [lidas, pasta] of fila.entries()) {
    if (lidas >= LIMITE_PASTAS || performance.now() > prazo) return { achados, truncado: true }

    const lista = await irAoDisco(pasta.caminho, () => readdir(pasta.caminho, { withFileTypes: true }))
    if (!lista.ok && lista.motivo === 'nao-verificado')
      return { achados, truncado: true, naoVerificado: lista.porque }
    if (!lista.ok) continue

    for (const listado of lista.valor) {
      const caminho = join(pasta.caminho, listado.name)
      const item = await itemDeVerdade(listado, caminho)
      if (item.isDirectory()) {
        if (recursivo && entraNaBusca(listado, caminho, pasta) && (await aparece({ caminho, ehPasta: true })))
          fila.push({ caminho, nivel: pasta.nivel + 1 })
      } else if (
        item.isFile() &&
        !ehDeOutroPrograma(listado.name) &&
        casaComONome(listado.name) &&
        (await aparece({ caminho, ehPasta: false }))
      ) {
        achados.push(caminho)
        if (achados.length === LIMITE_ACHADOS) return { achados, truncado: true }
      }
    }
  }
  return { achados, truncado: false }
}

function entraNaBusca({ name }: Dirent, caminho: string, { nivel }: Pasta): boolean {
  return (
    nivel < PROFUNDIDADE_MAXIMA &&
    !PASTAS_FORA_DA_BUSCA.has(name.toLowerCase()) &&
    chaveProibida(chaveTexto(caminho)) === null
  )
}
