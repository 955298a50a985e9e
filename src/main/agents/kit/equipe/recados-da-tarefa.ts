import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'

/** Cada um notifica o gestor: quem escreve para a empresa não o soterra com uma mensagem. */
const TETO_DE_RECADOS = 5

const deixados = lembrancaDaExecucao(() => ({ quantos: 0 }))

/** Conta mais um; responde a frase da recusa quando já foram muitos. */
export function porQueNaoDeixarOutro(execucao: ExecucaoDasFerramentas): string | null {
  const daTarefa = deixados(execucao)
  if (daTarefa.quantos >= TETO_DE_RECADOS)
    return `O gestor NÃO recebeu este recado: nesta tarefa você já lhe deixou ${TETO_DE_RECADOS}, e mais do que isso ele não lê. Não deixe outro; termine.`
  daTarefa.quantos++
  return null
}
