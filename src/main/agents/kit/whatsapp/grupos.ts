import type { GrupoDoWhatsApp } from '#main/agents/runtime/contratos'
import { normalizarParaComparar } from '#shared/comparar'

/** Qualquer pessoa de um grupo escolhe o nome dele: só vale o nome inteiro, e que nenhum outro tem. */

export type Grupo = Pick<GrupoDoWhatsApp, 'chatId' | 'nome'>

const PALAVRA = /[\p{L}\p{N}]+/gu
const DEPOIS_DE_GRUPO = /(?<!\p{L})grupo(s?) (?:d[aeo]s? )?(?=([^\n]+))/giu

export function grupoComONome(escrito: string, grupos: readonly Grupo[]): Grupo | undefined {
  const dito = normalizarParaComparar(escrito)
  return grupos.find(
    ({ nome }) =>
      soUmTem(nome, grupos) && [dito, dito.replace(/^grupo /, '')].includes(normalizarParaComparar(nome)),
  )
}

/** Ele escreveu o nome inteiro, logo depois de "grupo". */
export const eleNomeou = ({ nome }: Grupo, palavras: string, grupos: readonly Grupo[]): boolean =>
  soUmTem(nome, grupos) &&
  [...palavras.matchAll(DEPOIS_DE_GRUPO)].some(([, varios, dito = '']) =>
    (varios ? dito.split(/,|\se\s/) : [dito]).some((trecho) => comecaComONome(trecho, nome)),
  )

/** "Cozinha" também é um pedaço de "Cozinha Padaria Sol": só ele sabe de qual falou. */
function soUmTem(nome: string, grupos: readonly Grupo[]): boolean {
  const este = normalizarParaComparar(nome)
  const comEle = grupos.filter((outro) => ` ${normalizarParaComparar(outro.nome)} `.includes(` ${este} `))
  return este !== '' && comEle.length === 1
}

/** A maiúscula, ou as aspas, dizem que é um nome: "o grupo da cozinha" não é o que um estranho chamou assim. */
function comecaComONome(trecho: string, nome: string): boolean {
  const quantas = nome.match(PALAVRA)?.length ?? 0
  const ditas = [...trecho.matchAll(PALAVRA)].slice(0, quantas)
  const [primeira, ultima] = [ditas[0], ditas.at(-1)]
  if (!primeira || !ultima) return false
  if (/^\p{Ll}/u.test(primeira[0]) && !/["“]$/.test(trecho.slice(0, primeira.index))) return false
  const depois = trecho.slice(ultima.index + ultima[0].length)
  const escrito = ditas.map(([palavra]) => palavra).join(' ')
  return normalizarParaComparar(escrito) === normalizarParaComparar(nome) && !/^\s+\p{Lu}/u.test(depois)
}
