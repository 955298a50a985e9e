type AcaoDoPasso =
  | 'abrir'
  | 'clicar'
  | 'digitar'
  | 'escolher'
  | 'aguardar'
  | 'rolar'
  | 'ler'
  | 'ler_tabela'
  /** O teclado que um banco desenha para a senha. Só marca o lugar: o que se digitou nele não é guardado. */
  | 'teclado'

/** As formas de achar um elemento, na ordem em que são tentadas. */
export type AlvoDoPasso = {
  texto?: string
  rotulo?: string
  id?: string
  css?: string
  /** Contadas a partir de 1; `dentroDe` é a legenda da tabela. */
  tabela?: { linha: number; coluna: number; dentroDe?: string }
  /** O que se lê é achado só por ele. As gravações antigas têm `null` no que não estava em linha nenhuma. */
  dado?: DadoDaLinha | null
  /** Os nomes da linha de um botão que a página repete. */
  linha?: string[]
  /** O título sob o qual o botão está, ou o texto que abre a caixa dele; vazio, se não há. Antes não se gravava. */
  secao?: string
  /** Havia outros com as mesmas palavras. */
  entreIguais?: boolean
  /** As palavras da opção escolhida em uma lista. */
  opcao?: string
  /** O que reconhece um botão ou um campo sem palavra nenhuma. */
  desenho?: string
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
  /** O que há escrito mais perto dele, quando a linha não tem colunas com título. */
  vizinho?: string
  /** O título sob o qual ele está. */
  secao?: string
  /** O que a página dizia de si, como "empresa" e "embalagem": com outra, o mesmo rótulo é de outra coisa. */
  identidades?: Record<string, string>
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

/** "7", "1 ou 7", "tecla 7" e "0 5" são teclas; "12" é uma página ou um dia. */
export const ehTeclaDeSenha = (escrito: string): boolean =>
  /^((tecla|d[íi]gito|n[úu]mero)\s+)?\d(\s*(ou|e|[,/|-]|\s)\s*\d)*$/i.test(escrito)

export const usaTeclado = (passos: readonly PassoDaReceita[]): boolean =>
  passos.some(({ acao }) => acao === 'teclado')

export const pedeSenha = (passos: readonly PassoDaReceita[]): boolean => passos.some(({ segredo }) => segredo)
