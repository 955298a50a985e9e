import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { store } from '#main/store/store'
import { normalizarParaComparar } from '#shared/comparar'
import type { Avisado } from '#shared/obrelas'

/** De todos os números dela; vazia também quando o serviço não responde. */
export const gruposDaEmpresa = lembrancaDaExecucao(
  async ({ colonia }: ExecucaoDasFerramentas): Promise<Avisado[]> =>
    (await colonia.listarGruposDoWhatsApp?.(store.numerosDeWhatsApp().map(({ slot }) => slot))) ?? [],
)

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
