import type { AlvoDoPasso } from './receitas'

/** O que o processo principal e o script das automações dizem um ao outro, dentro da página de um site. */

export type ElementoDescrito = {
  tag: string
  ehSenha: boolean
  alvo: AlvoDoPasso
  amostra: string
}

export type RecadoDoGravador =
  | { tipo: 'documento' }
  | { tipo: 'clique' | 'leitura'; elemento: ElementoDescrito }
  /** `campo` é o nome com que o formulário o envia; o `valor` de uma senha vem vazio. */
  | { tipo: 'valor'; elemento: ElementoDescrito; campo: string; valor: string }

export type OrdemAoTocador = {
  acao: string
  alvo: AlvoDoPasso
  valor: string
  segredo: boolean
  /** O site que o processo principal conferiu: em qualquer outro, nada é feito. */
  host: string
}

export type FalhaDoTocador = 'outro-site' | 'nao-achei' | 'vazio' | 'acao-desconhecida'

export type RespostaDoTocador =
  | { ok: true; valor?: string }
  | { ok: false; falha: FalhaDoTocador }
  | { ok: false; falha: 'excecao'; erro: string }
