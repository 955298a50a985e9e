import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { lerContaDoDisco, pastaDosArquivosDoGestor } from '#main/conta/conta'
import { guardarTranscricao, indexarDocumento } from '#main/gestor/mandou/guardar'
import { abrirStore } from '#main/store/store'

type Chegada = { haDias?: number; slot?: number; idNoFeed?: string }

const haTantosDias = (dias = 0): string => new Date(Date.now() - dias * 86_400_000).toISOString()

/** Daqui em diante, este processo guarda na conta desse aplicativo, que deve estar fechado. */
export function guardarNaContaDe({ pastaDeDados }: { pastaDeDados: string }): void {
  process.env.XDG_CONFIG_HOME = dirname(pastaDeDados)
  lerContaDoDisco()
  // O estado de verdade é do aplicativo: este só diz à lista que nenhum número foi citado.
  abrirStore((nome) => join(pastaDeDados, 'do-teste', nome)).gravarAgora()
}

export function guardarAudio(antId: string, texto: string, { haDias, slot = 0, idNoFeed }: Chegada = {}) {
  return guardarTranscricao(antId, { em: haTantosDias(haDias), slot, idNoFeed, duracao: 41, texto })
}

/** Como se tivesse acabado de ser baixado; responde o caminho. */
export function baixarDocumento(nome: string): string {
  const caminho = join(pastaDosArquivosDoGestor(), nome)
  mkdirSync(pastaDosArquivosDoGestor(), { recursive: true })
  writeFileSync(caminho, `conteúdo de ${nome}`)
  return caminho
}

export function guardarDocumento(antId: string, nome: string, { haDias, slot = 0 }: Chegada = {}) {
  const caminho = baixarDocumento(nome)
  return indexarDocumento(antId, { nome, caminho, em: haTantosDias(haDias), slot, bytes: 900 })
}
