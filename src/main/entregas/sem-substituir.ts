import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { apagarSobra } from '#main/base/arquivos-do-cliente'
import { codigoDoErro } from '#main/base/erros'
import { renomear } from '#main/base/insistir'

/** O começo do nome de um arquivo que ainda não está inteiro. */
const CHEGANDO = 'chegando-'

/** Grava com a hora na frente do nome. O que não coube inteiro não fica: a metade dele acabaria de encher o disco. */
export async function gravarSemSubstituir(pasta: string, nome: string, dados: Buffer): Promise<string> {
  const parcial = join(pasta, CHEGANDO + randomUUID())
  try {
    await writeFile(parcial, dados)
    return darNome(parcial, pasta, nome)
  } catch (erro) {
    apagarSobra(parcial)
    throw erro
  }
}

/** O que uma queda do aplicativo deixou pela metade. Só na abertura, quando ainda não chega nada. */
export async function apagarOQueNaoChegou(pasta: string): Promise<void> {
  const nomes = await readdir(pasta).catch((erro: unknown) => {
    if (codigoDoErro(erro) === 'ENOENT') return []
    throw erro
  })
  for (const nome of nomes) if (nome.startsWith(CHEGANDO)) await rm(join(pasta, nome), { force: true })
}

/** Sem espera entre olhar e trocar: dois arquivos de um mesmo nome podem chegar no mesmo milissegundo. */
function darNome(parcial: string, pasta: string, nome: string): string {
  let marca = Date.now()
  while (existsSync(join(pasta, `${marca}-${nome}`))) marca++
  const caminho = join(pasta, `${marca}-${nome}`)
  renomear(parcial, caminho)
  return caminho
}
