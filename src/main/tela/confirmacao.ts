import { primeirosCaracteres } from '#main/base/texto'
import { type Pergunta, perguntar } from '#main/plataforma/perguntas/perguntas'
import { win } from './janela-principal'

const TETO_DO_TITULO = 300
const TETO_DO_DETALHE = 1_200

type Confirmacao = Pick<Pergunta, 'titulo' | 'mensagem' | 'detalhe' | 'tipo'> & {
  cancelarVemAntes?: boolean
}

/** Só um clique em `sim` vale como sim: Enter, Esc e fechar a janela cancelam. */
export async function confirmar(
  sim: string,
  { cancelarVemAntes = false, ...texto }: Confirmacao,
): Promise<boolean> {
  const botoes = cancelarVemAntes ? ['Cancelar', sim] : [sim, 'Cancelar']
  const cancelar = botoes.indexOf('Cancelar')
  const escolha = await perguntar({ ...texto, botoes, padrao: cancelar, cancelar, dona: win })
  return escolha === botoes.indexOf(sim)
}

/** A página pergunta por aqui. */
export const confirmarPelaTela = (titulo: string, detalhe: string): Promise<boolean> =>
  confirmar('Confirmar', {
    mensagem: primeirosCaracteres(titulo, TETO_DO_TITULO),
    detalhe: primeirosCaracteres(detalhe, TETO_DO_DETALHE),
  })
