import { readFile, stat } from 'node:fs/promises'
import { mensagemDoErro } from '#main/base/erros'
import { discoNaoDevolve } from '#main/base/setor-ruim'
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

/** O Windows responde o mesmo por um disco estragado e pelo arquivo que o OneDrive não baixou. */
export const porQueNaoSeLe = (erro: unknown): string =>
  discoNaoDevolve(erro)
    ? 'o conteúdo dele não veio; se ele está só no OneDrive, o gestor precisa abri-lo uma vez neste computador, com a internet funcionando'
    : mensagemDoErro(erro)
