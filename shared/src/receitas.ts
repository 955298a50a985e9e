type AcaoDoPasso = 'abrir' | 'clicar' | 'digitar' | 'escolher' | 'aguardar' | 'rolar' | 'ler' | 'ler_tabela'

/** As formas de achar um elemento, na ordem em que são tentadas. */
export type AlvoDoPasso = {
  texto?: string
  rotulo?: string
  id?: string
  css?: string
  /** Contadas a partir de 1; `dentroDe` é a legenda da tabela. */
  tabela?: { linha: number; coluna: number; dentroDe?: string }
  /** Com ele, as outras formas não contam. `null` diz que o elemento não estava em linha nenhuma. */
  dado?: DadoDaLinha | null
}

/** O que está em uma linha de tabela, de lista ou de cartões, achado pelo nome dela e não pelo lugar. */
export type DadoDaLinha = {
  /** Os nomes da linha e, depois, os das seções em volta dela. */
  linhas: string[][]
  /** Outro texto da linha, quando há mais de uma com o mesmo nome. */
  tambem?: string
  /** O título da coluna dele, com o que há escrito junto do preço, e os das colunas dos nomes da linha; vazios, se não há. */
  coluna: string
  colunasDosNomes: string[]
  forma: string
  /** Qual dos que têm essa forma na linha, contados a partir de 1, e quantos eram. */
  vez: number
  de: number
}

export type PassoDaReceita = {
  /** O arquivo pode trazer uma que esta versão não conhece: ela é mostrada, e falha ao rodar. */
  acao: AcaoDoPasso | (string & {})
  url?: string
  alvo?: AlvoDoPasso
  /** Começado por ":", é o nome de um parâmetro. */
  valor?: string
  /** Digita a senha guardada, e nunca leva `valor`. */
  segredo?: boolean
  /** Depois de digitar, aperta Enter. */
  enter?: boolean
  nome?: string
  segundos?: number
}

export type ParametroDaReceita = { nome: string; padrao?: string }

export type DadoLido = { nome: string; valor: string }

export type ResultadoDaReceita = {
  ok: boolean
  em: string
  /** Depois de uma falha, os que foram lidos antes dela. */
  dados: DadoLido[]
  /** O passo conta a partir de 1; zero quer dizer que nenhum começou. */
  falhou?: { passo: number; motivo: string }
  duracaoMs: number
}

export type Receita = {
  id: string
  nome: string
  dominios: string[]
  parametros: ParametroDaReceita[]
  passos: PassoDaReceita[]
  criadaEm: string
  atualizadaEm: string
  ultima?: ResultadoDaReceita
  credencialId?: string
}

export type RascunhoDeReceita = Pick<Receita, 'nome' | 'dominios' | 'passos'>

/** O que faltar aqui fica como estava na receita de mesmo `id`. */
export type EntradaDeReceita = RascunhoDeReceita &
  Partial<Pick<Receita, 'id' | 'parametros' | 'credencialId'>>

export type RespostaDeReceita = { ok: true; receita: Receita } | { ok: false; motivo: string }

export type ModoDaGravacao = 'leitura' | 'clique'

export type ComecoDaGravacao = { ok: true } | { ok: false; motivo: string }

export type GravacaoEncerrada = Pick<Receita, 'passos' | 'dominios'>

/** O elemento marcado para leitura, à espera de um nome. */
type LeituraSemNome = { amostra: string }

/** O que uma tela reaberta precisa para continuar de onde a gravação está. */
export type GravacaoNaTela = {
  gravando: boolean
  passos: PassoDaReceita[]
  leitura: LeituraSemNome | null
  /** O passo, contado de zero, que espera o seu novo alvo. */
  corrigindo: number | null
  modo: ModoDaGravacao
  /** Pelo gestor ou pelo freio; a gravação continua aberta. */
  janelaFechada: boolean
  /** Só na correção de uma receita salva. */
  receitaId?: string
  nome?: string
}

export type AvisoDeGravacao = {
  passos: PassoDaReceita[]
  legiveis: string[]
  leitura: LeituraSemNome | null
  /** Ausente não muda o que a tela mostra; `null` quer dizer que nenhum passo espera mais. */
  corrigindo?: number | null
  modo?: ModoDaGravacao
  janelaFechada?: boolean
  receitaId?: string
  nome?: string
  erro?: string
}

export const pedeSenha = (passos: readonly PassoDaReceita[]): boolean => passos.some(({ segredo }) => segredo)
