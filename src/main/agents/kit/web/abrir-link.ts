import { z } from 'zod'
import { podeNavegarNaWeb } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { abrirPagina, listasDaExecucao } from './pagina'

export const abrirLink = ferramenta({
  nome: 'abrir_link',
  tentativa: 'abrir uma página',
  quando: podeNavegarNaWeb,
  descricao: 'Abre e LÊ um link da última página que você abriu, pelo número da lista de links.',
  campos: { numero: z.number().int().describe('O número do link na lista da página lida') },
  usar({ numero }, execucao) {
    const { links } = listasDaExecucao(execucao)
    if (links.length === 0) return 'Não há lista de links nesta tarefa: abra uma página primeiro.'
    const link = links.find(({ n }) => n === numero)
    if (!link) return `Não existe link ${numero}. A lista tem 1 a ${links.length}.`
    return abrirPagina(link.url, 'Não consegui abrir esse link', execucao)
  },
})
