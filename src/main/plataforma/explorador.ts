import { execFile } from 'node:child_process'
import { readdir } from 'node:fs/promises'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import { ignorar } from '#main/base/erros'
import { sistema } from './aplicativo'
import { programaDoWindows } from './programas'

export type Lugar = { nome: string; caminho: string }

const LETRAS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ'
const PRAZO_DOS_ESCONDIDOS = 2_000

/** Onde pode haver um disco, sem tocar em nenhum. */
export async function lugaresDosDiscos(): Promise<Lugar[]> {
  if (sistema === 'windows')
    return [...LETRAS].map((letra) => ({ nome: `Disco ${letra}:`, caminho: `${letra}:\\` }))
  const pastas = sistema === 'mac' ? ['/Volumes'] : [`/media/${userInfo().username}`, '/mnt']
  const montados = await Promise.all(pastas.map(dentroDe))
  return [{ nome: 'Computador', caminho: '/' }, ...montados.flat()]
}

async function dentroDe(pasta: string): Promise<Lugar[]> {
  const nomes = (await readdir(pasta).catch(ignorar)) ?? []
  const visiveis = nomes.filter((nome) => !nome.startsWith('.')).sort()
  return visiveis.map((nome) => ({ nome, caminho: join(pasta, nome) }))
}

/** O que o explorador de arquivos do sistema não mostra de uma pasta que acabou de responder. */
export async function escondidosEm(pasta: string, nomes: string[]): Promise<string[]> {
  if (sistema !== 'windows') return nomes.filter((nome) => nome.startsWith('.'))
  return new Promise((responder) => {
    // O Node não lê este atributo. Com o "/u" os acentos chegam inteiros, e pelo `cwd` nenhum nome vira comando.
    const opcoes = {
      cwd: pasta,
      encoding: 'utf16le',
      timeout: PRAZO_DOS_ESCONDIDOS,
      windowsHide: true,
    } as const
    execFile(programaDoWindows('cmd'), ['/d', '/u', '/c', 'dir /b /a:h'], opcoes, (_erro, saida) =>
      responder(saida.split('\r\n')),
    )
  })
}
