import { readFile, stat } from 'node:fs/promises'
import { codigoDoErro, mensagemDoErro } from '#main/base/erros'
import { ateSoltarSemSegurar } from '#main/base/insistir'
import { discoNaoDevolve } from '#main/base/setor-ruim'
import { irAoDisco, type ResultadoDoDisco } from './disco'
import { emMb, prazoDaCopia } from './escrita'

/** Um arquivo comum inteiro, de até `teto` bytes; o maior nem começa a ser lido. */
export function lerArquivoAteOTeto(caminho: string, teto: number): Promise<ResultadoDoDisco<Buffer>> {
  const ler = async () => {
    const info = await stat(caminho)
    if (!info.isFile()) throw new Error('não é um arquivo comum')
    if (info.size > teto) throw new Error(`o arquivo passa de ${emMb(teto)} MB`)
    return ateSoltarSemSegurar(() => readFile(caminho))
  }
  return irAoDisco(caminho, ler, prazoDaCopia(teto))
}

/** Vai ao gestor e à Obrela. */
export function porQueNaoSeLe(erro: unknown): string {
  // O Windows responde o mesmo por um disco estragado e pelo arquivo que o OneDrive não baixou.
  if (discoNaoDevolve(erro))
    return 'o conteúdo dele não veio; se ele está só no OneDrive, o gestor precisa abri-lo uma vez neste computador, com a internet funcionando'
  return DO_SISTEMA.get(codigoDoErro(erro)) ?? mensagemDoErro(erro)
}

const NAO_DEIXOU =
  'o computador não me deixou abri-lo; pode faltar permissão, ou um antivírus pode estar com ele'

/** No Windows, só quem tem o arquivo aberto sem o dividir com ninguém dá um EBUSY. */
const DO_SISTEMA = new Map<unknown, string>([
  ['EBUSY', 'ele está aberto em outro programa, como o Excel; é preciso fechá-lo lá'],
  ['EPERM', NAO_DEIXOU],
  ['EACCES', NAO_DEIXOU],
])
