import { primeirosCaracteres } from '#main/base/texto'
import { perguntar } from '#main/plataforma/perguntas'
import { win } from './janela-principal'

const TETO_DO_TITULO = 300
const TETO_DO_DETALHE = 1_200

/** A página pergunta por aqui: só um clique em "Confirmar" vale como sim. */
export async function confirmarPelaTela(titulo: string, detalhe: string): Promise<boolean> {
  const escolha = await perguntar({
    mensagem: primeirosCaracteres(titulo, TETO_DO_TITULO),
    detalhe: primeirosCaracteres(detalhe, TETO_DO_DETALHE),
    botoes: ['Confirmar', 'Cancelar'],
    padrao: 1,
    cancelar: 1,
    dona: win,
  })
  return escolha === 0
}
