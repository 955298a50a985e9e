import { existsSync } from 'node:fs'
import { isDeepStrictEqual } from 'node:util'
import { apagarSobra, gravarArquivo, lerArquivo } from '#main/base/arquivos-do-cliente'
import { ehRegistro, listaDe } from '#main/base/texto'
import { gravacaoDoClienteTravada } from '#main/base/trava'
import { arquivoDoCliente, pastaDoGestor } from '#main/conta/conta'
import type { AlvoDoApagamento } from './apagar'
import { inteiroDesde } from './registros'

/** Só o que chegou até `ate`: o que o número novo mandar enquanto o disco não solta não vai junto. */
export type PorApagar = AlvoDoApagamento & { ate: number }

/** Fora da pasta dele, que é apagada inteira. */
const arquivoDasAnotacoes = (): string => arquivoDoCliente('do-gestor-por-apagar.json')

/** Antes de apagar, e sem espera: o aplicativo pode morrer no meio. `null` quando nada ficou anotado. */
export function anotarPorApagar(alvo: AlvoDoApagamento): PorApagar | null {
  if (!existsSync(pastaDoGestor())) return null
  const anotacao = { ...alvo, ate: Date.now() }
  return gravarArquivo(arquivoDasAnotacoes(), [...oQueFicouPorApagar(), anotacao]).ok ? anotacao : null
}

export function oQueFicouPorApagar(): PorApagar[] {
  const lido = lerArquivo(arquivoDasAnotacoes())
  return listaDe(lido.estado === 'lido' ? lido.valor : []).filter(ehPorApagar)
}

/** A anotação que o disco não deixar riscar só custa outra volta, sem nada a apagar. */
export function riscarPorApagar(feita: PorApagar): void {
  const todas = oQueFicouPorApagar()
  const restam = todas.filter((anotacao) => !isDeepStrictEqual(anotacao, feita))
  if (restam.length === todas.length || gravacaoDoClienteTravada()) return
  if (restam.length > 0) gravarArquivo(arquivoDasAnotacoes(), restam)
  else apagarSobra(arquivoDasAnotacoes())
}

/** Responde se o disco aceitou. */
export function levarPorApagarParaOutroId(de: string, para: string): boolean {
  const todas = oQueFicouPorApagar()
  if (!todas.some(({ antId }) => antId === de)) return true
  const comOIdNovo = todas.map((anotacao) =>
    anotacao.antId === de ? { ...anotacao, antId: para } : anotacao,
  )
  return gravarArquivo(arquivoDasAnotacoes(), comOIdNovo).ok
}

/** Um campo estragado não é um campo ausente: sem ele, a anotação apagaria mais do que o gestor pediu. */
function ehPorApagar(bruto: unknown): bruto is PorApagar {
  if (!ehRegistro(bruto)) return false
  const { antId = '', n = 1, slot = 0, ate } = bruto
  return typeof antId === 'string' && inteiroDesde(n, 1) && inteiroDesde(slot, 0) && inteiroDesde(ate, 0)
}
