import { z } from 'zod'
import { podeNavegarNaWeb } from '#main/agents/kit/condicoes'
import { ferramenta } from '#main/agents/kit/ferramenta'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import { citarTextoDeTerceiro } from '#main/agents/terceiros/citacao'
import { primeirosCaracteres } from '#main/base/texto'
import { pesquisar } from '#main/navegador/busca'
import { linhaNumerada, listasDaExecucao } from './pagina'

const TAMANHO_DA_CONSULTA = 80

export const pesquisarNaWeb = ferramenta({
  nome: 'pesquisar_na_web',
  tentativa: 'pesquisar na internet',
  quando: podeNavegarNaWeb,
  descricao:
    'Pesquisa na internet e devolve uma lista NUMERADA de resultados. Depois use abrir_resultado com o número para ler a página. Use quando o gestor pedir informação que você não tem — não invente e não afirme conteúdo de página que você não abriu.',
  campos: { consulta: z.string().describe('O que pesquisar, como você digitaria num buscador') },
  async usar({ consulta }, execucao) {
    const busca = await pesquisar(execucao.obterAnt().id, consulta)
    if (!busca.ok) return `Não consegui pesquisar: ${busca.motivo}`

    anotarLeitura(execucao.ferrolho, { especie: 'de-um-estranho' })
    const { resultados, resumoDaBusca } = busca
    listasDaExecucao(execucao).resultados = resultados
    execucao.ganchos.aoPesquisarNaWeb(consulta, resultados.length)
    return [
      `Resultados para "${primeirosCaracteres(consulta, TAMANHO_DA_CONSULTA)}" (abra com abrir_resultado, pelo número):`,
      ...resultados.map(({ n, titulo, url }) => linhaNumerada(n, titulo, url)),
      '',
      'O que a própria página de busca mostrou (pode conter a resposta direta):',
      citarTextoDeTerceiro(resumoDaBusca),
      '',
      'Se a resposta já está aí, use-a citando a fonte e a hora. Se não está, ABRA o resultado que interessa: título de busca não é resposta, e você ainda não leu nenhuma dessas páginas.',
    ].join('\n')
  },
})
