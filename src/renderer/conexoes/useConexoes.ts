import type { ListaDeConexoes, PedidoDeRevisao } from '#shared/conexoes'
import { avisarFalha, mostrarAviso } from '../pecas/avisos'
import { useLeitura } from '../pecas/useLeitura'

export type Conexoes = ListaDeConexoes & {
  /** Toda mudança aceita responde a lista inteira, recontada do arquivo. */
  trocar: (lista: ListaDeConexoes) => void
  reler: () => Promise<unknown>
  /** Para quem muda o cadastro de outra aba: a recusa vira um aviso. */
  revisar: (pedido: PedidoDeRevisao) => Promise<void>
}

const NAO_LIDAS: ListaDeConexoes = {
  conexoes: [],
  criadoras: null,
  problemas: [
    `O app não conseguiu ler as conexões cadastradas neste computador. O atendimento por menu continua funcionando, mas opção que consulta banco, API ou planilha não vai aparecer aqui até isto voltar. Feche e abra o Talvim; se continuar, escreva para ${CONTATO_DO_SUPORTE}.`,
  ],
}

/** Nada, enquanto a leitura não volta; a que falha vira uma lista vazia que diz o porquê. */
export function useConexoes(): Conexoes | undefined {
  const { valor, falhou, trocar, reler } = useLeitura({
    ler: talvim.conexoes.listar,
    rastro: '[configuracoes] não consegui ler as conexões',
    // Fora do Talvim ele pode ter movido, ou devolvido, o arquivo de uma planilha.
    relerCom: (aoVoltar) => {
      addEventListener('focus', aoVoltar)
      return () => removeEventListener('focus', aoVoltar)
    },
  })
  const lista = valor ?? (falhou ? NAO_LIDAS : undefined)
  async function revisar(pedido: PedidoDeRevisao): Promise<void> {
    const resposta = await talvim.conexoes
      .revisar(pedido)
      .catch(avisarFalha('Não consegui mudar este cadastro. Tente de novo.'))
    if (resposta?.ok) trocar(resposta)
    else if (resposta) mostrarAviso(resposta.erro)
  }
  return lista && { ...lista, trocar, reler, revisar }
}
