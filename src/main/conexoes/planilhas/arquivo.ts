/*
 * Turns a path into the file's bytes or into a refusal worded for the user. It looks at the file
 * first, so a folder or an oversized file is refused before any reading; a failed look skips the
 * read and goes down the same error path.
 */
import { readFile, stat } from 'node:fs/promises'
import { ateSoltarSemSegurar } from '#main/base/insistir'
import { motivoNaoVerificado } from '#main/caminhos/caminho-nao-verificado'
import { irAoDisco } from '#main/caminhos/disco'
import { emMb } from '#main/caminhos/escrita'
import { porQueNaoSeLe } from '#main/caminhos/leitura'
import { recusar } from './grade'

const TETO = 8 * 1024 * 1024
/** A planilha que só está no OneDrive é baixada na hora. */
const PRAZO_DA_LEITURA = 20_000

/** Em curso: cada uma prende uma das poucas linhas do Node, e muitos clientes perguntam o preço ao mesmo tempo. */
const leituras = new Map<string, Promise<Buffer>>()

export async function bytesDaPlanilha(caminho: string) {
  const olhada = await irAoDisco(caminho, () => stat(caminho))
  if (olhada.ok && olhada.valor.isDirectory())
    return recusar('o caminho cadastrado é uma pasta, não um arquivo')
  if (olhada.ok && olhada.valor.size > TETO)
    return recusar(`o arquivo tem ${emMb(olhada.valor.size)} MB e eu só abro planilha até ${emMb(TETO)} MB`)
  // The longer deadline covers the read alone, not the look before it.
  const lida = olhada.ok ? await irAoDisco(caminho, () => lerUmaVez(caminho), PRAZO_DA_LEITURA) : olhada
  if (lida.ok) return { ok: true, bytes: lida.valor } as const
  if (lida.motivo === 'nao-verificado') return recusar(motivoNaoVerificado(lida.porque, 'usar'))
  const porque = porQueNaoSeLe(lida.erro)
  return recusar(
    olhada.ok
      ? `não consegui ler o arquivo (${porque})`
      : `não consegui abrir o arquivo (${porque}) — ele pode ter sido movido ou renomeado`,
  )
}

/**
 * Simultaneous calls for one path get the same Buffer, so no caller may change it. The entry
 * leaves the map on success or failure, and the next call reads the disk again.
 */
function lerUmaVez(caminho: string): Promise<Buffer> {
  const leitura =
    leituras.get(caminho) ??
    ateSoltarSemSegurar(() => readFile(caminho)).finally(() => leituras.delete(caminho))
  leituras.set(caminho, leitura)
  return leitura
}
