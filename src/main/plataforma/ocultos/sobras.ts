import { randomUUID } from 'node:crypto'
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pastaDeDados } from '#main/plataforma/aplicativo'
import { encerrarProcessosCom } from '#main/plataforma/processos'

/** Um arquivo vazio para cada navegador oculto aberto, com o nome do rastro que ele leva na linha de comando. */
const pastaDosAbertos = (): string => join(pastaDeDados(), 'ocultos-abertos')

// Não pela pasta do perfil: a lista de processos do Windows estraga o acento de "C:\Users\João".
export const argumentoDoRastro = (rastro: string): string => `--talvim-oculto=${rastro}`

let limpeza: Promise<void> | undefined

/** Antes de abrir: se o aplicativo morrer, é por ele que a próxima abertura acha o navegador. */
export async function deixarRastro(): Promise<string> {
  // Um que sobrou ainda teria o perfil trancado.
  await limparSobrasDosOcultos().catch(() => {})
  const rastro = randomUUID()
  await mkdir(pastaDosAbertos(), { recursive: true })
  await writeFile(join(pastaDosAbertos(), rastro), '')
  return rastro
}

export const apagarRastro = (rastro: string): Promise<void> =>
  rm(join(pastaDosAbertos(), rastro), { force: true })

export async function encerrarPeloRastro(rastros: string[]): Promise<void> {
  if (rastros.length === 0) return
  await encerrarProcessosCom(rastros.map(argumentoDoRastro))
  await Promise.all(rastros.map(apagarRastro))
}

/** Uma vez por processo. O navegador costuma sair sozinho quando o aplicativo morre; o que travou, não. */
export function limparSobrasDosOcultos(): Promise<void> {
  limpeza ??= readdir(pastaDosAbertos()).then(encerrarPeloRastro, () => {})
  return limpeza
}
