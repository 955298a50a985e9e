import type { Ferrolho } from '#main/agents/origens/ferrolho'
import type { Servido } from '#main/agents/origens/servido'
import type { Bases } from '#main/caminhos/caminhos-da-ferramenta'
import type { SituacaoDoItem } from '#main/gestor/mandou/consultar'
import type { AcessoEfetivo } from './acesso'

export type Entrada = Record<string, unknown>

export type SituacaoDoDocumento = {
  situacao: SituacaoDoItem['situacao']
  /** Os nomes de quem tem o documento, quando é de outra. */
  quem: string
}

type GanchosDaGuarda = {
  /** O que ela precisa ler antes de mudar um arquivo. */
  antesDeMudar: () => Promise<string | null>
  aoAutorizarEscrita: (usoId: string, arquivo: string, copia: string | null) => void
  aoNegar: (usoId: string, recusa: string) => void
  /** Só a execução que atende o próprio gestor tem este. */
  situacaoDoArquivoDoGestor?: (chave: string) => Promise<SituacaoDoDocumento>
}

/** As pastas que o aplicativo enche, e de quem é cada arquivo delas. */
type ArquivosDoAplicativo = {
  anexos: string
  recebidos: string
  doGestor: string
  anexosDadosAEla: () => string[]
  anexosParaClientes: () => readonly string[]
  conversaDoRecebido: (caminho: string) => string
}

/** Uma execução, como a guarda a vê: a quem ela serve e o que já foi lido. */
export type ExecucaoGuardada = {
  antId: string
  /** A sessão do agente, que dá nome à pasta das respostas longas desta execução. */
  sessao: string
  servido: Servido
  calaOQueOGestorDisse: boolean
  /** Refeito a cada decisão: o que o gestor tira no meio da tarefa vale no próximo uso. */
  obterAcesso: () => AcessoEfetivo
  /** Já mandaram parar: o agente leva um instante para obedecer, e ainda pode pedir uma ferramenta. */
  cancelada?: () => boolean
  cwd: string
  bases: Bases
  ferrolho: Ferrolho
  ganchos: GanchosDaGuarda
  colonia: { textosDosContatos: () => string[] }
  arquivos: ArquivosDoAplicativo
  /** Só na opção do menu: os nomes curtos do que existe nela. */
  permitidasNoEscopo?: ReadonlySet<string> | undefined
  /** Longe do teclado, o gestor confirma por código a ordem permanente que dita. */
  ordemComToken: boolean
}
