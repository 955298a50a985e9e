import { randomUUID } from 'node:crypto'
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { ignorar } from '#main/base/erros'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import { encerrarProcessosCom } from '#main/plataforma/processos'

/** Um arquivo para cada navegador oculto aberto, com o nome do rastro que ele leva na linha de comando. */
const pastaDosAbertos = (): string => join(pastaDeDados(), 'ocultos-abertos')

// Não pela pasta do perfil: a lista de processos do Windows estraga o acento de "C:\Users\João".
export const argumentoDoRastro = (rastro: string): string => `--talvim-oculto=${rastro}`

const PERFIL_TEMPORARIO = 'talvim-impressora-'

let limpeza: Promise<void> | undefined

/** Antes de abrir: se o aplicativo morrer, é por ele que a próxima abertura acha o navegador. */
export async function deixarRastro(): Promise<string> {
  // Um que sobrou ainda teria o perfil trancado.
  await limparSobrasDosOcultos().catch(ignorar)
  const rastro = randomUUID()
  await mkdir(pastaDosAbertos(), { recursive: true })
  await writeFile(join(pastaDosAbertos(), rastro), '')
  return rastro
}

/** Some com o rastro, ou na abertura seguinte se o aplicativo morrer. */
export async function criarPerfilTemporario(rastro: string): Promise<string> {
  const perfil = await mkdtemp(join(tmpdir(), PERFIL_TEMPORARIO))
  await writeFile(join(pastaDosAbertos(), rastro), basename(perfil))
  return perfil
}

/** Depois de o navegador sair. */
export async function apagarRastro(rastro: string): Promise<void> {
  const arquivo = join(pastaDosAbertos(), rastro)
  const perfil = basename(await readFile(arquivo, 'utf8').catch(() => ''))
  if (perfil.startsWith(PERFIL_TEMPORARIO)) await apagarDoNavegador(join(tmpdir(), perfil))
  await rm(arquivo, { force: true })
}

/** O Windows demora um instante a soltar os arquivos de um programa que fechou. */
export const apagarDoNavegador = (caminho: string): Promise<void> =>
  rm(caminho, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 })

export async function encerrarPeloRastro(rastros: string[]): Promise<void> {
  if (rastros.length === 0) return
  await encerrarProcessosCom(rastros.map(argumentoDoRastro))
  await Promise.all(rastros.map(apagarRastro))
}

/** Uma vez por processo. O navegador costuma sair sozinho quando o aplicativo morre; o que travou, não. */
export function limparSobrasDosOcultos(): Promise<void> {
  limpeza ??= readdir(pastaDosAbertos()).then(encerrarPeloRastro, ignorar)
  return limpeza
}
