import { normalizarParaComparar } from '#shared/comparar'
import type { Avisado } from '#shared/obrelas'

/** Qualquer pessoa põe a empresa em um grupo e escolhe o nome dele: entre dois iguais, só vale o que o gestor marcou. */
export function grupoComONome(
  escrito: string,
  grupos: readonly Avisado[],
  marcados: readonly Pick<Avisado, 'chatId'>[] = [],
): Avisado | undefined {
  const dito = comoSeCompara(escrito)
  const nomes = [dito, dito.replace(/^grupo /, '')]
  const iguais = grupos.filter(({ nome }) => nomes.includes(comoSeCompara(nome)))
  const dele = iguais.filter(({ chatId }) => marcados.some((marcado) => marcado.chatId === chatId))
  return [dele, iguais].find(({ length }) => length === 1)?.[0]
}

/** Um nome só de desenhos não tem letras a comparar. */
const comoSeCompara = (nome: string): string => normalizarParaComparar(nome) || nome.trim()
