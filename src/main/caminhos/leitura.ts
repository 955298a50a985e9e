import { readFile, stat } from 'node:fs/promises'
import { irAoDisco, type ResultadoDoDisco } from './disco'
import { emMb, prazoDaCopia } from './escrita'

/** Um arquivo comum inteiro, de até `teto` bytes; o maior nem começa a ser lido. */
export function lerArquivoAteOTeto(caminho: string, teto: number): Promise<ResultadoDoDisco<Buffer>> {
  const ler = async () => {
    const info = await stat(caminho)
    if (!info.isFile()) throw new Error('não é um arquivo comum')
    if (info.size > teto) throw new Error(`o arquivo passa de ${emMb(teto)} MB`)
    return readFile(caminho)
  }
  return irAoDisco(caminho, ler, prazoDaCopia(teto))
}
