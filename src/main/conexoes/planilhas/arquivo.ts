import { readFile, stat } from 'node:fs/promises'
import { motivoNaoVerificado } from '#main/caminhos/caminho-nao-verificado'
import { irAoDisco, type ResultadoDoDisco } from '#main/caminhos/disco'
import { erroEmUmaLinha } from '#main/conexoes/registro/campos'

const MEGA = 1024 * 1024
const TETO_ARQUIVO_PLANILHA = 8 * MEGA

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

  const leitura = await irAoDisco(caminho, () => readFile(caminho))
  if (!leitura.ok) return semResposta(leitura, (erro) => `não consegui ler o arquivo (${erro})`)
  return { ok: true, bytes: leitura.valor }
}

function semResposta(
  falha: ResultadoDoDisco<unknown> & { ok: false },
  frase: (erro: string) => string,
): Recusa {
  if (falha.motivo === 'nao-verificado') return recusar(motivoNaoVerificado(falha.porque, 'usar'))
  return recusar(frase(erroEmUmaLinha(falha.erro)))
}

const recusar = (recusa: string): Recusa => ({ ok: false, recusa })
