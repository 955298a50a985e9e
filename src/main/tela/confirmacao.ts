import { primeirosCaracteres } from '#main/base/texto'
import { type Pergunta, perguntar } from '#main/plataforma/perguntas'
import { win } from './janela-principal'

const TETO_DO_TITULO = 300
const TETO_DO_DETALHE = 1_200

type Texto = Pick<Pergunta, 'titulo' | 'mensagem' | 'detalhe' | 'tipo'>

/** Só um clique em `sim` vale como sim: Enter, Esc e fechar a janela cancelam. */
export async function confirmar(sim: string, texto: Texto): Promise<boolean> {
  return (await perguntar({ ...texto, botoes: [sim, 'Cancelar'], padrao: 1, cancelar: 1, dona: win })) === 0
}

/** A página pergunta por aqui. */
export const confirmarPelaTela = (titulo: string, detalhe: string): Promise<boolean> =>
  confirmar('Confirmar', {
    mensagem: primeirosCaracteres(titulo, TETO_DO_TITULO),
    detalhe: primeirosCaracteres(detalhe, TETO_DO_DETALHE),
  })
