import type { Dirent } from 'node:fs'
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { apagarSobra } from '#main/base/arquivos-do-cliente'
import { codigoDoErro } from '#main/base/erros'
import { renomear } from '#main/base/insistir'
import { Raia } from '#main/base/raia'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { irAoDisco } from '#main/caminhos/disco'

export const TEMPORARIO = '.tmp'

/** Um antivírus segura um arquivo novo por alguns segundos, e desistir aqui perde o áudio dele. */
const PRAZO_DA_MUDANCA = 10_000

/** A ida que passou do prazo ainda acontece: fora de ordem, ela traria de volta o que a seguinte apagou. */
const idas = new Raia(Number.POSITIVE_INFINITY)

/** Vazio quando o arquivo não existe; `null` quando não se deixou ler, o que não é a mesma coisa. */
export const lerTexto = (arquivo: string): Promise<string | null> =>
  olhar(arquivo, () => readFile(arquivo, 'utf8'), '')

export const listar = (pasta: string): Promise<Dirent[] | null> =>
  olhar(pasta, () => readdir(pasta, { withFileTypes: true }), [])

export async function olhar<T>(caminho: string, ler: () => Promise<T>, seAusente: T): Promise<T | null> {
  const lido = await irAoDisco(caminho, () => idas.entrar(ler))
  if (lido.ok) return lido.valor
  return lido.motivo === 'erro' && codigoDoErro(lido.erro) === 'ENOENT' ? seAusente : null
}

export function gravarInteiro(arquivo: string, conteudo: string): Promise<boolean> {
  const temporario = arquivo + TEMPORARIO
  return mudar(arquivo, `não gravei ${basename(arquivo)}`, async () => {
    try {
      await mkdir(dirname(arquivo), { recursive: true })
      await writeFile(temporario, conteudo, { flush: true })
      renomear(temporario, arquivo)
    } catch (erro) {
      apagarSobra(temporario)
      throw erro
    }
  })
}

/** O que já não estava lá conta como apagado. */
export const remover = (caminho: string): Promise<boolean> =>
  mudar(caminho, `não apaguei de ${basename(dirname(caminho))}`, () =>
    rm(caminho, { recursive: true, force: true, maxRetries: 3 }),
  )

/** Para o registro vai só a palavra do motivo: a mensagem do sistema traz o nome do documento. */
export async function mudar(caminho: string, falha: string, fazer: () => Promise<void>): Promise<boolean> {
  if (gravacaoDoClienteTravada()) return false
  const feito = await irAoDisco(caminho, () => idas.entrar(fazer), PRAZO_DA_MUDANCA)
  if (feito.ok) return true
  console.error(`[do-gestor] ${falha}`, feito.motivo === 'erro' ? codigoDoErro(feito.erro) : feito.porque)
  return false
}
