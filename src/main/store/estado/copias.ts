import {
  closeSync,
  copyFileSync,
  existsSync,
  fsyncSync,
  linkSync,
  mkdirSync,
  openSync,
  renameSync,
  writeFileSync,
} from 'node:fs'
import { open } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { apagarArquivo } from '#main/base/apagar'
import { apagarSobra } from '#main/base/arquivos-do-cliente'
import { renomear } from '#main/base/insistir'
import { porDeLado } from '#main/base/setor-ruim'

/** O arquivo de estado e os que ficam ao lado dele. */
export type ArquivosDoEstado = {
  arquivo: string
  /** Inteiro, é sempre mais novo que o arquivo: toda gravação passa por ele. */
  temporario: string
  /** O que a gravação em lote ainda está escrevendo. */
  lote: string
  copia: string
  /** Existe enquanto a cópia guarda algo que foi apagado e não se deixa trocar nem apagar. */
  copiaVencida: string
  corrompido: string
  /** O que o gestor mandou às Obrelas, e os meses dos relatórios: só há isto onde já houve uma equipe. */
  deUmaEquipe: string[]
}

const LETRAS_POR_PASSO = 512 * 1024

export const arquivosDoEstado = (arquivo: string): ArquivosDoEstado => ({
  arquivo,
  temporario: `${arquivo}.tmp`,
  lote: `${arquivo}.lote`,
  copia: `${arquivo}.bak`,
  copiaVencida: `${arquivo}.bak.vencida`,
  corrompido: `${arquivo}.corrompido`,
  deUmaEquipe: ['do-gestor', 'registros'].map((pasta) => join(dirname(arquivo), pasta)),
})

export const rascunhoDe = (destino: string): string => `${destino}.tmp`

/** O que ficou de uma gravação anterior só é coberto por outro inteiro; o que falha não fica. */
export function gravarTemporario({ temporario }: ArquivosDoEstado, pedacos: Iterable<string>): void {
  const destino = existsSync(temporario) ? rascunhoDe(temporario) : temporario
  try {
    mkdirSync(dirname(destino), { recursive: true })
    escrever(destino, pedacos)
    if (destino !== temporario) renomear(destino, temporario)
  } catch (erro) {
    apagarSobra(destino)
    throw erro
  }
}

/** Enquanto o disco escreve um trecho, as conversas seguem. Responde quantas letras escreveu até largarem. */
export async function escreverLote(
  { lote }: ArquivosDoEstado,
  pedacos: Iterable<string>,
  aindaVale: () => boolean,
): Promise<number> {
  mkdirSync(dirname(lote), { recursive: true })
  const aberto = await open(lote, 'w')
  let letras = 0
  try {
    for (const trecho of emTrechos(pedacos)) {
      // Largado enquanto abria, ele nasce depois de apagado, e já não pode levar nada.
      if (!aindaVale()) return letras
      await aberto.writeFile(trecho)
      letras += trecho.length
    }
    if (aindaVale()) await aberto.sync()
  } finally {
    await aberto.close()
  }
  return letras
}

/** A gravação troca o arquivo, nunca o conteúdo dele: um segundo nome guarda o anterior sem copiar nada. */
export function guardarAnterior(arquivos: ArquivosDoEstado): void {
  const criar = (rascunho: string) => {
    try {
      linkSync(arquivos.arquivo, rascunho)
    } catch {
      // Há discos que não têm segundo nome.
      copyFileSync(arquivos.arquivo, rascunho)
    }
  }
  // Quem chamou insiste: o lote não pode segurar ninguém por um arquivo preso.
  trocarCopia(arquivos, criar, renameSync)
}

export function copiarParaACopia(arquivos: ArquivosDoEstado, origem: string): void {
  trocarCopia(arquivos, (rascunho) => copyFileSync(origem, rascunho))
}

/** Melhor ficar sem cópia até a próxima gravação do que ver voltar dela o que foi apagado. */
export function descartarCopia({ copia, copiaVencida }: ArquivosDoEstado): void {
  try {
    apagarArquivo(copia)
  } catch {
    writeFileSync(copiaVencida, '', { flush: true })
  }
}

/** Copiado: movido, um fim no meio esconderia que houve um estado. Responde se dá para ler o que ficou de lado. */
export function separarIlegivel({ corrompido }: ArquivosDoEstado, ilegivel: string): boolean {
  if (!existsSync(ilegivel)) return true
  try {
    return porDeLado(ilegivel, corrompido)
  } catch {
    // Só se move o que não se deixa copiar, como em um disco cheio.
    renomear(ilegivel, corrompido)
    return true
  }
}

function escrever(destino: string, pedacos: Iterable<string>): void {
  const aberto = openSync(destino, 'w')
  try {
    for (const pedaco of pedacos) writeFileSync(aberto, pedaco)
    // Sem isto, uma queda de energia pode deixar vazios o arquivo e a cópia.
    fsyncSync(aberto)
  } finally {
    closeSync(aberto)
  }
}

/** Juntos, para que cada ida ao disco valha a pena. */
function* emTrechos(pedacos: Iterable<string>): Generator<string> {
  let trecho = ''
  for (const pedaco of pedacos) {
    trecho += pedaco
    if (trecho.length < LETRAS_POR_PASSO) continue
    yield trecho
    trecho = ''
  }
  yield trecho
}

/** Um disco que enche no meio não pode deixar pela metade a única cópia. */
function trocarCopia(
  { copia, copiaVencida }: ArquivosDoEstado,
  criar: (rascunho: string) => void,
  trocar = renomear,
): void {
  const rascunho = rascunhoDe(copia)
  try {
    // O que sobrou pode ser um segundo nome do arquivo de estado: escrever nele mudaria os dois.
    apagarArquivo(rascunho)
    criar(rascunho)
    trocar(rascunho, copia)
  } finally {
    apagarSobra(rascunho)
  }
  apagarArquivo(copiaVencida)
}
