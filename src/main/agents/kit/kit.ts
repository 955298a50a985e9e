import { randomUUID } from 'node:crypto'
import { config } from 'zod'
import { ptBR } from 'zod/locales'
import { resolverAcesso } from '#main/agents/guarda/acesso'
import { PREFIXO_MCP } from '#main/agents/guarda/concessoes'
import type { ExecucaoGuardada } from '#main/agents/guarda/execucao-guardada'
import { criarGuarda } from '#main/agents/guarda/guarda'
import { criarGravacao } from '#main/agents/guarda/guarda-gravacao'
import { calaOQueOGestorDisse, escopoDa, ferrolhoDa } from '#main/agents/origens/servido'
import type { Colonia, GanchosDaExecucao, KitDaExecucao } from '#main/agents/runtime/contratos'
import { criarBases, pastaDeTrabalho } from '#main/caminhos/caminhos-da-ferramenta'
import { pastaAnexos, pastaDosArquivosDoGestor, pastaRecebidos } from '#main/conta/conta'
import { conversaDoRecebido } from '#main/entregas/recebidos-de'
import { store } from '#main/store/store'
import type { Ant } from '#shared/obrelas'
import { avisarOpcaoSemAlcance } from './conexoes/opcao-sem-alcance'
import { embutidasDaExecucao, proibidasDaExecucao } from './embutidas'
import type { FatosDaExecucao } from './fatos'
import type { ExecucaoDasFerramentas, SdkDoAgente } from './ferramenta'
import { ferramentasPelasCondicoes, NOSSAS_FERRAMENTAS } from './ferramentas'

const NOME_SERVIDOR = 'talvim'

// Ela conta ao gestor o que a ferramenta reclamou de um pedido incompleto.
config(ptBR())

type PedidoDoKit = {
  /** O registro dela agora: o gestor pode mudá-lo no meio da execução. */
  obterAnt: () => Ant
  colonia: Colonia
  ganchos: GanchosDaExecucao
  fatos: FatosDaExecucao
  cancelada?: () => boolean
}

export const nomeMcp = (curta: string): string => PREFIXO_MCP + curta

/** Um por execução: só lê a memória, e tudo o que precisa do disco espera a chamada. */
export function ferramentasDaObrela(pedido: PedidoDoKit, sdk: SdkDoAgente): KitDaExecucao {
  const { fatos, obterAnt } = pedido
  const cwd = pastaDeTrabalho()
  const obterAcesso = () => resolverAcesso(obterAnt())
  const semGuarda = {
    ...pedido,
    obterAcesso,
    ferrolho: ferrolhoDa(fatos),
    cwd,
    bases: criarBases(cwd),
  }
  const sessao = randomUUID()
  const guardada = comoAGuardaVe(semGuarda, sessao)
  const prepararGravacao = criarGravacao(guardada)
  const execucao: ExecucaoDasFerramentas = {
    ...semGuarda,
    prepararGravacao,
  }
  const registradas = ferramentasPelasCondicoes(fatos).map(({ definir }) => definir(execucao))
  avisarOpcaoSemAlcance(execucao)
  const nomes = new Set<string>(registradas.map(({ name }) => name))
  const ausentes = NOSSAS_FERRAMENTAS.map(({ nome }) => nome).filter((nome) => !nomes.has(nome))
  const servidor = sdk.createSdkMcpServer({
    name: NOME_SERVIDOR,
    tools: registradas,
    alwaysLoad: true,
  })
  const permitidasNoEscopo = escopoDa(fatos) && nomes

  return {
    sessao,
    servidores: { [NOME_SERVIDOR]: servidor },
    embutidas: embutidasDaExecucao(fatos),
    proibidas: proibidasDaExecucao(fatos, ausentes.map(nomeMcp)),
    permitidas: [...nomes].map(nomeMcp),
    canUseTool: criarGuarda({ ...guardada, permitidasNoEscopo }, prepararGravacao),
    cwd,
    // O agente lê sem perguntar em toda pasta desta lista.
    diretorios: [],
    acesso: fatos.acesso,
    ferrolho: execucao.ferrolho,
  }
}

function comoAGuardaVe(
  execucao: Omit<ExecucaoDasFerramentas, 'prepararGravacao'>,
  sessao: string,
): ExecucaoGuardada {
  const { fatos, obterAnt } = execucao
  return {
    ...execucao,
    antId: obterAnt().id,
    sessao,
    servido: fatos.servido,
    calaOQueOGestorDisse: calaOQueOGestorDisse(obterAnt(), fatos),
    arquivos: {
      anexos: pastaAnexos(),
      recebidos: pastaRecebidos(),
      doGestor: pastaDosArquivosDoGestor(),
      anexosDadosAEla: () => store.anexosDadosA(obterAnt().id).map(({ caminho }) => caminho),
      anexosParaClientes: () => store.anexosParaClientes(obterAnt().id),
      conversaDoRecebido,
    },
    ordemComToken: fatos.ordemComToken,
  }
}
