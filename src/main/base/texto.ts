import type { Faixa } from '#shared/atendimento'
import { normalizarParaComparar } from '#shared/comparar'

export const MARCA_VALOR_CORTADO = '…[cortado]'

export function apara(valor: unknown): string {
  return typeof valor === 'string' ? valor.trim() : ''
}

/** Um objeto, nunca uma lista nem `null`. */
export function ehRegistro(valor: unknown): valor is Record<string, unknown> {
  return typeof valor === 'object' && valor !== null && !Array.isArray(valor)
}

/** O que não é registro lê como um registro vazio. */
export function registroDe(valor: unknown): Record<string, unknown> {
  return ehRegistro(valor) ? valor : {}
}

export function listaDe(valor: unknown): unknown[] {
  return Array.isArray(valor) ? valor : []
}

export function umaLinha(valor: unknown, teto = Number.POSITIVE_INFINITY): string {
  return typeof valor === 'string' ? cortar(valor.replace(/\s+/g, ' ').trim(), teto) : ''
}

/** Um texto do gestor com parágrafos: no máximo uma linha em branco entre eles. */
export function textoDoGestor(valor: unknown, teto: number): string {
  if (typeof valor !== 'string') return ''
  const linhas = valor
    .replace(/\r/g, '')
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
  return cortar(linhas.replace(/\n{3,}/g, '\n\n').trim(), teto)
}

/** O resultado, com a marca do corte, nunca passa do teto. */
export function cortar(texto: string, teto: number): string {
  if (texto.length <= teto) return texto
  const limite = teto - MARCA_VALOR_CORTADO.length
  return primeirosCaracteres(texto, limite).trimEnd() + MARCA_VALOR_CORTADO
}

/** Um emoji ocupa duas unidades: meio emoji estragaria o texto em todo lugar que o mostra. */
export function primeirosCaracteres(texto: string, teto: number): string {
  const partido = /[\uD800-\uDBFF]/.test(texto.charAt(teto - 1)) && /[\uDC00-\uDFFF]/.test(texto.charAt(teto))
  return texto.slice(0, partido ? teto - 1 : teto)
}

/** Para um aviso na tela: para em uma palavra inteira, e mostra que há mais. */
export function comecoDe(texto: string, teto: number): string {
  if (texto.length <= teto) return texto
  const inicio = primeirosCaracteres(texto, teto)
  return `${inicio.replace(/\s+\S*$/, '') || inicio}…`
}

/** As frases inteiras que cabem; se nem a primeira cabe, o começo dela. */
export function primeirasFrases(texto: string, teto: number): string {
  if (texto.length <= teto) return texto
  return /^.*[.!?](?=\s)/s.exec(texto.slice(0, teto + 1))?.[0] ?? comecoDe(texto, teto)
}

export const palavrasDe = (texto: string): string[] =>
  normalizarParaComparar(texto).split(' ').filter(Boolean)

/** Uma lista que se lê como uma frase; as palavras, na forma de comparar. */
export const conjuntoDePalavras = (escritas: string): ReadonlySet<string> =>
  new Set(escritas.trim().split(/\s+/))

const ENUMERACAO = new Intl.ListFormat('pt-BR')

/** "Ana, Bia e Caio". */
export const enumerar = (itens: Iterable<string>): string => ENUMERACAO.format(itens)

export const emLista = (frases: readonly string[]): string => frases.map((frase) => `· ${frase}`).join('\n')

export const emFormaDeId = (nome: string): string => normalizarParaComparar(nome).replaceAll(' ', '-')

export function idLocalDoNome(nome: string, ocupado: (id: string) => boolean, base = 'obrela'): string {
  const semente = emFormaDeId(nome) || base
  let id = semente
  for (let n = 2; ocupado(id); n++) id = `${semente}-${n}`
  return id
}

export function paraNumero(valor: unknown): number {
  return typeof valor === 'object' && valor !== null ? Number.NaN : Number(valor)
}

export function numeroNaFaixa(valor: unknown, [minimo, maximo]: Faixa, padrao: number): number {
  const numero = paraNumero(valor)
  return Number.isFinite(numero) ? Math.min(maximo, Math.max(minimo, Math.round(numero))) : padrao
}
