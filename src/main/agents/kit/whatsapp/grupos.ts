import { normalizarParaComparar } from '#shared/comparar'
import type { Avisado } from '#shared/obrelas'

/** Qualquer pessoa dá um nome a um grupo: entre dois iguais, só vale o que o gestor marcou, que atende também pelo antigo. */
export function grupoComONome(
  escrito: string,
  grupos: readonly Avisado[],
  marcados: readonly Pick<Avisado, 'chatId' | 'nome'>[] = [],
): Avisado | undefined {
  const dito = comoSeCompara(escrito)
  const nomes = [dito, dito.replace(/^grupo /, '')]
  const temONome = ({ nome }: { nome: string }) => nomes.includes(comoSeCompara(nome))
  const marcas = ({ chatId }: Avisado) => marcados.filter((marcado) => marcado.chatId === chatId)
  const iguais = grupos.filter((grupo) => [grupo, ...marcas(grupo)].some(temONome))
  const dele = iguais.filter((grupo) => temONome(grupo) && marcas(grupo).length > 0)
  return [dele, iguais].find(({ length }) => length === 1)?.[0]
}

/** Um nome só de desenhos não tem letras a comparar. */
const comoSeCompara = (nome: string): string => normalizarParaComparar(nome) || nome.trim()
