import { readFile, stat } from 'node:fs/promises'
import { codigoDoErro } from '#main/base/erros'
import { ateSoltarSemSegurar } from '#main/base/insistir'
import { motivoNaoVerificado } from '#main/caminhos/caminho-nao-verificado'
import { irAoDisco, type ResultadoDoDisco } from '#main/caminhos/disco'
import { porQueNaoSeLe } from '#main/caminhos/leitura'

const MEGA = 1024 * 1024
const TETO_ARQUIVO_PLANILHA = 8 * MEGA
/** A planilha que só está no OneDrive é baixada na hora. */
const PRAZO_DA_LEITURA = 20_000

/** Em curso: cada uma prende uma das poucas linhas do Node, e muitos clientes perguntam o preço ao mesmo tempo. */
const leituras = new Map<string, Promise<Buffer>>()

type Recusa = { ok: false; recusa: string }

export async function bytesDaPlanilha(caminho: string): Promise<{ ok: true; bytes: Buffer } | Recusa> {
  const olhada = await irAoDisco(caminho, () => stat(caminho))
  if (!olhada.ok)
    return semResposta(
      olhada,
      (erro) => `não consegui abrir o arquivo (${erro}) — ele pode ter sido movido ou renomeado`,
    )
  if (olhada.valor.isDirectory()) return recusar('o caminho cadastrado é uma pasta, não um arquivo')
  if (olhada.valor.size > TETO_ARQUIVO_PLANILHA)
    return recusar(
      `o arquivo tem ${Math.round(olhada.valor.size / MEGA)} MB e eu só abro planilha até ${TETO_ARQUIVO_PLANILHA / MEGA} MB`,
    )

  const leitura = await irAoDisco(caminho, () => lerUmaVez(caminho), PRAZO_DA_LEITURA)
  if (!leitura.ok) return semResposta(leitura, (erro) => `não consegui ler o arquivo (${erro})`)
  return { ok: true, bytes: leitura.valor }
}

function lerUmaVez(caminho: string): Promise<Buffer> {
  const leitura =
    leituras.get(caminho) ??
    ateSoltarSemSegurar(() => readFile(caminho)).finally(() => leituras.delete(caminho))
  leituras.set(caminho, leitura)
  return leitura
}

function semResposta(
  falha: ResultadoDoDisco<unknown> & { ok: false },
  frase: (erro: string) => string,
): Recusa {
  if (falha.motivo === 'nao-verificado') return recusar(motivoNaoVerificado(falha.porque, 'usar'))
  // No Windows, só quem tem o arquivo aberto sem o dividir com ninguém dá um EBUSY.
  if (codigoDoErro(falha.erro) === 'EBUSY')
    return recusar('a planilha está aberta em outro programa; feche-a')
  return recusar(frase(porQueNaoSeLe(falha.erro)))
}

const recusar = (recusa: string): Recusa => ({ ok: false, recusa })
