import { lstatSync, readdirSync, rmdirSync, unlinkSync } from 'node:fs'
import { join } from 'node:path'
import { codigoDoErro } from './erros'

// Nunca pelo `rmSync`: no Windows, o de alguns Node deixa no lugar o que tem um acento no caminho, e não diz nada.

/** O que já não existe fica como está. */
export function apagarArquivo(caminho: string): void {
  try {
    unlinkSync(caminho)
  } catch (erro) {
    if (codigoDoErro(erro) !== 'ENOENT') throw erro
  }
}

/** A pasta com tudo o que há nela, ou um arquivo só. */
export function apagarTudo(caminho: string): void {
  if (lstatSync(caminho, { throwIfNoEntry: false })?.isDirectory()) {
    for (const nome of readdirSync(caminho)) apagarTudo(join(caminho, nome))
    rmdirSync(caminho)
  } else apagarArquivo(caminho)
}
