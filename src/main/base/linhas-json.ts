import { type FileHandle, mkdir, open } from 'node:fs/promises'
import { dirname } from 'node:path'
import { registroDe } from './texto'

/** Mais um registro no fim de um arquivo que guarda um por linha. */
export async function acrescentarLinha(arquivo: string, registro: object): Promise<void> {
  await mkdir(dirname(arquivo), { recursive: true })
  await comArquivo(arquivo, 'a+', async (aberto) => {
    // Colada na meia linha de uma gravação interrompida, esta se perderia junto.
    const { fim } = await ultimosBytes(aberto, 1)
    await aberto.appendFile(`${fim === '' || fim === '\n' ? '' : '\n'}${JSON.stringify(registro)}\n`)
  })
}

/** `bytes` é o tamanho do arquivo inteiro. */
export function lerOFim(arquivo: string, teto: number): Promise<{ fim: string; bytes: number }> {
  return comArquivo(arquivo, 'r', (aberto) => ultimosBytes(aberto, teto))
}

/** Vazio para a linha em branco, e para o resto de uma gravação interrompida. */
export function registroDaLinha(linha: string): Record<string, unknown> {
  try {
    return registroDe(JSON.parse(linha))
  } catch {
    return {}
  }
}

async function comArquivo<T>(
  arquivo: string,
  modo: 'a+' | 'r',
  usar: (aberto: FileHandle) => Promise<T>,
): Promise<T> {
  const aberto = await open(arquivo, modo)
  try {
    return await usar(aberto)
  } finally {
    await aberto.close()
  }
}

async function ultimosBytes(aberto: FileHandle, teto: number): Promise<{ fim: string; bytes: number }> {
  const { size: bytes } = await aberto.stat()
  const quantos = Math.min(bytes, teto)
  const { buffer, bytesRead } = await aberto.read(Buffer.alloc(quantos), 0, quantos, bytes - quantos)
  return { fim: buffer.toString('utf8', 0, bytesRead), bytes }
}
