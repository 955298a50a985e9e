import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { aosPoucos } from '#main/base/aos-poucos'
import { acrescentarLinha, lerOFim, registroDaLinha } from '#main/base/linhas-json'
import { Raia } from '#main/base/raia'
import { semEsperar } from '#main/base/sem-esperar'
import { primeirosCaracteres } from '#main/base/texto'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { irAoDisco, type ResultadoDoDisco } from '#main/caminhos/disco'
import { naoExiste } from '#main/caminhos/maquina'
import { arquivoDoCliente } from '#main/conta/conta'
import { grupoVigiado } from './indice'

export type LinhaDoHistoricoDoGrupo = {
  at: string
  quem: string
  texto: string
  /** Dita pela Obrela que guarda o grupo. */
  dela?: boolean
  doPatrao?: boolean
}

const PASTA_DOS_HISTORICOS = 'historico-grupos'
const TETO_DE_QUEM = 120
const TETO_DO_TEXTO = 4_000
const TETO_DA_LEITURA = 4 * 1024 * 1024

/** As linhas ficam na ordem em que chegaram, e uma atrasada não recria o arquivo que o gestor apagou. */
const raia = new Raia(Number.POSITIVE_INFINITY)

/** O que a empresa disse em um grupo; nada, quando ninguém o guarda. */
export function registrarNoHistoricoDoGrupo(
  chatId: string,
  linha: Omit<LinhaDoHistoricoDoGrupo, 'at'>,
): void {
  if (!grupoVigiado(chatId)) return
  semEsperar(
    registrar(chatId, { ...linha, at: new Date().toISOString() }),
    '[historico-grupo] falha ao gravar',
  )
}

/** Nunca rejeita: a linha que não coube no disco se perde, e a mensagem segue. */
export async function registrar(chatId: string, linha: LinhaDoHistoricoDoGrupo): Promise<void> {
  const guardada = comoEGuardada(linha)
  if (gravacaoDoClienteTravada() || !guardada.texto.trim()) return
  await naVez(chatId, '[historico-grupo] não gravou', (arquivo) => acrescentarLinha(arquivo, guardada))
}

/**
 * O fim do histórico, do mais antigo para o mais novo, com tudo o que já foi dado a `registrar`.
 * `menos` é a linha que fica de fora, do jeito que foi dada a ele: uma pergunta não responde a si mesma.
 */
export async function lerHistorico(
  chatId: string,
  menos?: LinhaDoHistoricoDoGrupo,
): Promise<LinhaDoHistoricoDoGrupo[]> {
  const { linhas } = await lerGuardado(chatId)
  if (!menos) return linhas
  const { at, quem, texto } = comoEGuardada(menos)
  const posicao = linhas.findLastIndex((uma) => uma.at === at && uma.quem === quem && uma.texto === texto)
  return posicao < 0 ? linhas : linhas.toSpliced(posicao, 1)
}

export async function tamanhoDoHistorico(chatId: string): Promise<{ linhas: number; bytes: number }> {
  const { linhas, bytes } = await lerGuardado(chatId)
  return { linhas: linhas.length, bytes }
}

/** Diz se o arquivo saiu mesmo do disco. */
export async function apagarHistorico(chatId: string): Promise<boolean> {
  if (gravacaoDoClienteTravada()) return false
  const apagou = await naVez(chatId, '[historico-grupo] não apagou', (arquivo) =>
    rm(arquivo, { force: true }),
  )
  return apagou.ok
}

/** Campo por campo: nada mais do que veio com a mensagem vai para o disco. */
function comoEGuardada({
  at,
  quem,
  texto,
  dela,
  doPatrao,
}: LinhaDoHistoricoDoGrupo): LinhaDoHistoricoDoGrupo {
  return {
    at,
    quem: primeirosCaracteres(quem, TETO_DE_QUEM),
    texto: primeirosCaracteres(texto.replace(/\r?\n/g, ' '), TETO_DO_TEXTO),
    ...(dela && { dela }),
    ...(doPatrao && { doPatrao }),
  }
}

async function naVez<T>(
  chatId: string,
  falha: string,
  fazer: (arquivo: string) => Promise<T>,
): Promise<ResultadoDoDisco<T>> {
  const chave = createHash('sha256').update(chatId).digest('hex').slice(0, 16)
  const arquivo = join(arquivoDoCliente(PASTA_DOS_HISTORICOS), `${chave}.jsonl`)
  const feito = await raia.entrar(() => irAoDisco(arquivo, () => fazer(arquivo)))
  if (!feito.ok) console.error(falha, feito.motivo === 'erro' ? feito.erro : feito.porque)
  return feito
}

async function lerGuardado(chatId: string): Promise<{ linhas: LinhaDoHistoricoDoGrupo[]; bytes: number }> {
  const lido = await naVez(chatId, '[historico-grupo] não leu', (arquivo) =>
    lerOFim(arquivo, TETO_DA_LEITURA).catch((erro: unknown) =>
      naoExiste(erro) ? null : Promise.reject(erro),
    ),
  )
  if (!lido.ok || !lido.valor) return { linhas: [], bytes: 0 }
  const { fim, bytes } = lido.valor
  const inteiras = fim.split('\n').slice(bytes > TETO_DA_LEITURA ? 1 : 0)
  return { linhas: await aosPoucos(inteiras, linhaDoDisco), bytes }
}

function linhaDoDisco(escrita: string): LinhaDoHistoricoDoGrupo[] {
  const { at, quem, texto, dela, doPatrao } = registroDaLinha(escrita)
  if (typeof at !== 'string' || typeof texto !== 'string') return []
  const marcas = { ...(dela === true && { dela }), ...(doPatrao === true && { doPatrao }) }
  return [{ at, quem: typeof quem === 'string' ? quem : '', texto, ...marcas }]
}
