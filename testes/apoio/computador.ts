import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { excecaoManual, runtimes } from '#main/equipe/runtimes'
import { abrirStore } from '#main/store/store'

/** Um computador só do teste, com a equipe inicial; quem chama apaga a `raiz` no fim. */
export function computadorDeTeste(): { raiz: string; documentos: string; apagar(): void } {
  const raiz = mkdtempSync(join(tmpdir(), 'talvim-'))
  const documentos = join(raiz, 'documentos')
  const configuracao = join(raiz, 'configuracao')
  mkdirSync(documentos)
  mkdirSync(configuracao)
  writeFileSync(join(configuracao, 'user-dirs.dirs'), `XDG_DOCUMENTS_DIR="${documentos}"\n`)
  process.env.XDG_CONFIG_HOME = configuracao
  return { raiz, documentos, apagar: () => rmSync(raiz, { recursive: true, force: true }) }
}

/** Uma equipe nova a cada teste: nada do anterior continua trabalhando. */
export function equipeNova(raiz: string): void {
  runtimes.clear()
  excecaoManual.clear()
  const pasta = mkdtempSync(join(raiz, 'conta-'))
  abrirStore((nome) => join(pasta, nome))
}
