import type { AlvoDoPasso } from './receitas'

/** O que o processo principal e o script das automações dizem um ao outro, dentro da página de um site. */

export type ElementoDescrito = {
  tag: string
  ehSenha: boolean
  alvo: AlvoDoPasso
  amostra: string
  /** Há outro que não se distingue dele: lido depois, um poderia passar pelo outro. */
  repetido?: boolean
}

export type RecadoDoGravador =
  | { tipo: 'documento' }
  | { tipo: 'clique' | 'leitura'; elemento: ElementoDescrito }
  /** `campo` é o nome com que o formulário o envia; o `valor` de uma senha vem vazio. */
  | { tipo: 'valor'; elemento: ElementoDescrito; campo: string; valor: string; enter?: boolean }
  /** O botão em que o próprio navegador clica quando se aperta Enter em um campo. */
  | { tipo: 'clique-do-enter'; elemento: ElementoDescrito }
  /** Um clique em uma página que está dentro desta; o endereço dela, se ela tem um. */
  | { tipo: 'quadro'; endereco: string }

export type OrdemAoTocador = {
  acao: string
  alvo: AlvoDoPasso
  valor: string
  segredo: boolean
  /** O site que o processo principal conferiu: em qualquer outro, nada é feito. */
  host: string
}

export type FalhaDoTocador =
  'outro-site' | 'nao-achei' | 'sem-linha' | 'linhas-iguais' | 'vazio' | 'acao-desconhecida'

export type RespostaDoTocador =
  | { ok: true; valor?: string }
  | { ok: false; falha: FalhaDoTocador }
  | { ok: false; falha: 'excecao'; erro: string }
