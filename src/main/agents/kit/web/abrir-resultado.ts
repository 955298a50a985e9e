import { z } from 'zod'
import { podeNavegarNaWeb } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { abrirPagina, emUmaLinha, listasDaExecucao } from './pagina'

export const abrirResultado = ferramenta({
  nome: 'abrir_resultado',
  tentativa: 'abrir uma página',
  quando: podeNavegarNaWeb,
  descricao:
    'Abre e LÊ um resultado da última pesquisa, pelo número. É assim que você lê a página de verdade (o que aparece depois de os scripts dela rodarem), em vez de adivinhar pelo título.',
  campos: { numero: z.number().int().describe('O número do resultado na lista da pesquisa') },
  usar({ numero }, execucao) {
    const { resultados } = listasDaExecucao(execucao)
    if (resultados.length === 0)
      return 'Não há lista de resultados nesta tarefa: use pesquisar_na_web primeiro.'
    const resultado = resultados.find(({ n }) => n === numero)
    if (!resultado) return `Não existe resultado ${numero}. A lista tem 1 a ${resultados.length}.`
    return abrirPagina(resultado.url, `Não consegui abrir "${emUmaLinha(resultado.titulo)}"`, execucao)
  },
})
