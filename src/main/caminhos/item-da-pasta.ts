import type { Dirent } from 'node:fs'
import { lstat } from 'node:fs/promises'
import { irAoDisco } from './disco'

/** No Windows, a lista de uma pasta chama de atalho também o que o OneDrive guarda; o `lstat` sabe a diferença. */
export async function itemDeVerdade(
  item: Dirent,
  caminho: string,
): Promise<Pick<Dirent, 'isFile' | 'isDirectory'>> {
  if (!item.isSymbolicLink()) return item
  const olhado = await irAoDisco(caminho, () => lstat(caminho))
  return olhado.ok ? olhado.valor : item
}

/** O que o Office e o Windows deixam ao lado dos arquivos de alguém. */
export const ehDeOutroPrograma = (nome: string): boolean =>
  /^(?:~\$|\.~lock\.|(?:desktop\.ini|thumbs\.db)$)|\.tmp$/i.test(nome)
