import { closeSync, copyFileSync, fstatSync, linkSync, openSync, readSync, writeFileSync } from 'node:fs'
import { apagarArquivo } from './apagar'
import { codigoDoErro } from './erros'
import { renomear } from './insistir'

/** O disco não devolve o arquivo, e esperar não muda isso. Os que o Node não conhece são os de um disco estragado. */
export const discoNaoDevolve = (erro: unknown): boolean =>
  /^(EIO|UNKNOWN|Unknown system error.*)$/.test(String(codigoDoErro(erro)))

const BLOCO = 4_096
/** Cada leitura que falha pode levar segundos, e em um disco que parou falhariam todas. */
const TETO_DE_FALHAS = 16

/** O que não se deixa ler vira zeros, que nenhum JSON aceita. `null`: o disco não devolveu nada. */
export function lerOQueDer(arquivo: string): Buffer | null {
  let aberto: number | undefined
  try {
    aberto = openSync(arquivo, 'r')
    return lerPorBlocos(aberto, Buffer.alloc(fstatSync(aberto).size))
  } catch (erro) {
    if (discoNaoDevolve(erro)) return null
    throw erro
  } finally {
    if (aberto !== undefined) closeSync(aberto)
  }
}

/**
 * Guarda ao lado uma cópia do arquivo, ou do que ainda se lê dele, antes de outro tomar o lugar.
 * `false`: nada se lê, e o que ficou ao lado é o próprio arquivo, para quando o disco voltar.
 */
export function porDeLado(arquivo: string, aoLado: string): boolean {
  try {
    copyFileSync(arquivo, aoLado)
    return true
  } catch (erro) {
    if (!discoNaoDevolve(erro)) throw erro
  }
  const lido = lerOQueDer(arquivo)
  if (lido) writeFileSync(aoLado, lido, { mode: 0o600, flush: true })
  else darOutroNome(arquivo, aoLado)
  return lido !== null
}

/** Com dois nomes, um fim no meio não faz parecer que nunca houve arquivo. */
function darOutroNome(arquivo: string, outro: string): void {
  apagarArquivo(outro)
  try {
    linkSync(arquivo, outro)
  } catch {
    // Há discos que não têm segundo nome.
    renomear(arquivo, outro)
  }
}

function lerPorBlocos(aberto: number, conteudo: Buffer): Buffer | null {
  let falhas = 0
  let lidos = 0
  for (let inicio = 0; inicio < conteudo.length && falhas < TETO_DE_FALHAS; inicio += BLOCO) {
    try {
      lidos += readSync(aberto, conteudo, inicio, Math.min(BLOCO, conteudo.length - inicio), inicio)
    } catch (erro) {
      if (!discoNaoDevolve(erro)) throw erro
      falhas++
    }
  }
  return lidos > 0 ? conteudo : null
}
