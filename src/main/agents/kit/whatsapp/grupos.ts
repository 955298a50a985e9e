import { normalizarParaComparar } from '#shared/comparar'
import type { Avisado } from '#shared/obrelas'

/** Qualquer pessoa de um grupo escolhe o nome dele: entre dois iguais, só vale o que o gestor escolheu. */
export function grupoComONome(
  escrito: string,
  grupos: readonly Avisado[],
  escolhidos: readonly Avisado[] = [],
): Avisado | undefined {
  const dito = normalizarParaComparar(escrito)
  const iguais = grupos.filter(
    ({ nome }) =>
      nome === escrito || [dito, dito.replace(/^grupo /, '')].includes(normalizarParaComparar(nome)),
  )
  const exatos = iguais.filter(({ nome }) => nome === escrito)
  const dele = iguais.filter(({ chatId }) => escolhidos.some((escolhido) => escolhido.chatId === chatId))
  return [dele, exatos, iguais].find(({ length }) => length === 1)?.[0]
}
