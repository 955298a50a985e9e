import { randomUUID } from 'node:crypto'
import * as sdk from '@anthropic-ai/claude-agent-sdk'
import { z } from 'zod'
import { ganchosDaExecucao } from '#main/agents/execucao/ganchos'
import { antesDeMudar, elaComecou, elaEscreveu, oQueHaDeNovo } from '#main/agents/execucao/novidades'
import { oQueJaFiz } from '#main/agents/execucao/relato'
import { resolverAcesso } from '#main/agents/guarda/acesso'
import type { NomeDaFerramenta } from '#main/agents/guarda/concessoes'
import { fatosDaExecucao } from '#main/agents/kit/fatos'
import type { SdkDoAgente } from '#main/agents/kit/ferramenta'
import { ferramentasDaObrela } from '#main/agents/kit/kit'
import { anotarLeitura } from '#main/agents/origens/ferrolho'
import type { Servido } from '#main/agents/origens/servido'
import { novaColeta } from '#main/agents/runtime/coleta'
import type { Colonia, GanchosDaExecucao } from '#main/agents/runtime/contratos'
import type { AcessoCliente, Ant } from '#shared/obrelas'
import { coloniaDeTeste } from './colonia'
import { NA_TELA } from './servidos'

export type Situacao = {
  servido?: Servido
  acesso?: AcessoCliente
  colonia?: Partial<Colonia>
  ganchos?: Partial<GanchosDaExecucao>
  cancelada?: () => boolean
  /** Onde ela já tem as palavras de outra pessoa. */
  deFora?: 'lembradas' | 'lidas'
}

type Definicoes = NonNullable<Parameters<SdkDoAgente['createSdkMcpServer']>[0]['tools']>

const EQUIPE = [
  { id: 'ziva', nome: 'Ziva', papel: 'Secretária', tagline: 'Cuida dos recados' },
  { id: 'tevo', nome: 'Tevo', papel: 'Assistente Financeiro', tagline: 'Cuida das contas' },
]

const nada = () => {}
const SEM_RELATO: Omit<GanchosDaExecucao, 'antesDeMudar' | 'oQueHaDeNovo' | 'aoSair'> = {
  leuAte: '',
  aoPedirAprovacao: nada,
  aoAutorizarEscrita: nada,
  aoNegar: nada,
  aoDeixarParaEle: nada,
  aoFalarComColega: nada,
  aoAnotarOrdem: nada,
  aoPassarConversa: nada,
  aoNaoTerOQueContar: () => true,
  aoGuardarGrupo: nada,
  aoTentarMudar: () => nada,
  aoAnotarNoArquivo: nada,
  aoGerarPdf: nada,
  aoEntregarImagem: nada,
  aoEnviarWhatsApp: nada,
  aoEnviarArquivoNoWhatsApp: nada,
  aoFicarSemConfirmacao: nada,
  aoRecusarEnvio: nada,
  aoPrenderEnvio: nada,
  aoPesquisarNaWeb: nada,
  aoLerPagina: nada,
  aoConsultarAgenda: nada,
  aoMexerNaAgenda: nada,
  aoChamarApi: nada,
  aoUsarConexao: nada,
  aoCadastrarConexao: nada,
  audiosDaFala: () => undefined,
}

export function fatosDeTeste({ servido = NA_TELA, acesso, ganchos }: Situacao) {
  return fatosDaExecucao(resolverAcesso({ id: 'ziva', acessoCliente: acesso }), servido, ganchos)
}

/** Os ganchos de verdade, e o que ela contaria se a execução parasse agora. */
export function comRelato() {
  const coleta = novaColeta(NA_TELA)
  const runtime = { log: () => {}, coletasEmVoo: new Set([coleta]) }
  return { ganchos: ganchosDaExecucao(runtime as never, coleta), relato: () => oQueJaFiz(coleta) }
}

/** O kit de uma execução da Ziva, com a colônia no lugar do aplicativo. */
export function montarKit(situacao: Situacao = {}) {
  const ziva = { id: 'ziva', name: 'Ziva', acessoCliente: situacao.acesso } as Ant
  const colonia = coloniaDeTeste({ listarEquipe: () => EQUIPE, ...situacao.colonia })
  const coleta = novaColeta(situacao.servido ?? NA_TELA)
  const quem = { runtime: { ant: ziva }, coleta, doGestor: {} }
  elaComecou(quem)
  const ganchos: GanchosDaExecucao = {
    ...SEM_RELATO,
    ...situacao.ganchos,
    antesDeMudar: () => antesDeMudar(quem),
    oQueHaDeNovo: (conversa) => oQueHaDeNovo(quem, conversa),
    aoSair: (conversa, texto) => elaEscreveu(quem, conversa, texto),
  }
  let definicoes: Definicoes = []
  const kit = ferramentasDaObrela(
    { obterAnt: () => ziva, colonia, ganchos, fatos: fatosDeTeste(situacao), cancelada: situacao.cancelada },
    {
      createSdkMcpServer: (opcoes) => {
        definicoes = opcoes.tools ?? []
        return sdk.createSdkMcpServer(opcoes)
      },
    },
  )
  coleta.ferrolho = kit.ferrolho
  if (situacao.deFora)
    anotarLeitura(kit.ferrolho, { especie: situacao.deFora === 'lidas' ? 'de-passagem' : 'lembranca' })
  return {
    kit,
    ziva,
    /** Como o agente chama: os argumentos passam antes pela forma declarada. */
    async usar(nome: NomeDaFerramenta, entrada: Record<string, unknown> = {}): Promise<string> {
      const definicao = definicoes.find((uma) => uma.name === nome)
      if (!definicao) throw new Error(`${nome} não existe nesta execução`)
      // Cada chamada de um teste já leu a resposta da anterior.
      coleta.fala = randomUUID()
      const resultado = await definicao.handler(z.object(definicao.inputSchema).parse(entrada), {})
      const [resposta] = resultado.content
      return resposta?.type === 'text' ? resposta.text : ''
    },
  }
}
