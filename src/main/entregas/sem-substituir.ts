import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { codigoDoErro } from '#main/base/erros'

/** Grava com a hora na frente do nome. Dois arquivos de um mesmo nome podem chegar no mesmo milissegundo. */
export async function gravarSemSubstituir(pasta: string, nome: string, dados: Buffer): Promise<string> {
  for (let marca = Date.now(); ; marca++) {
    const caminho = join(pasta, `${marca}-${nome}`)
    try {
      await writeFile(caminho, dados, { flag: 'wx' })
      return caminho
    } catch (erro) {
      if (codigoDoErro(erro) !== 'EEXIST') throw erro
    }
  }
}
