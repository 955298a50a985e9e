import type { AlvoDoPasso, ModoDaGravacao } from './receitas'

/** O que o processo principal e o script das automações dizem um ao outro, dentro da página de um site. */

export type ElementoDescrito = {
  tag: string
  ehSenha: boolean
  alvo: AlvoDoPasso
  amostra: string
  /** Há outro que não se distingue dele: lido depois, um poderia passar pelo outro. */
  repetido?: boolean
  /** Marcado para ler, não tem um texto que valha. */
  ilegivel?: boolean
}

export type BotaoDaBarra = ModoDaGravacao | 'passos' | 'terminar' | 'mover'

/** O que a janela da gravação diz o tempo todo, por cima do site. */
export type BarraDaGravacao = {
  frase: string
  /** O que houve com o último gesto, até o próximo, e a resposta que o Talvim espera. */
  recado: string
  botoes: [botao: BotaoDaBarra, rotulo: string][]
  emCima: boolean
}

export type RecadoDoGravador =
  | { tipo: 'documento' }
  | { tipo: 'barra'; botao: BotaoDaBarra }
  /** Ele vai clicar, ou apertar Enter: o que está escrito na página, resumido. */
  | { tipo: 'gesto'; havia: string }
  /** `noCampo`: em um campo de escrever, e não em um botão que pode ter o mesmo nome. */
  | { tipo: 'clique'; elemento: ElementoDescrito; noCampo?: boolean }
  /** Quem corrige um clique também marca: `clicavel` é o que se clicaria ali. */
  | { tipo: 'leitura'; elemento: ElementoDescrito; clicavel: ElementoDescrito }
  /** Um clique no teclado que o site desenha para a senha: qual tecla, não sai da página. */
  | { tipo: 'teclado' }
  /** `campo` é o nome com que o formulário o envia; o `valor` de uma senha vem vazio; `dia`, o da opção escolhida. */
  | { tipo: 'valor'; elemento: ElementoDescrito; campo: string; valor: string; enter?: boolean; dia?: string }
  /** As teclas que voltam à página de antes. */
  | { tipo: 'volta' }
  /** O botão em que o próprio navegador clica quando se aperta Enter em um campo. */
  | { tipo: 'clique-do-enter'; elemento: ElementoDescrito }
  /** Um clique em uma página que está dentro desta: onde, e o endereço dela, se ela tem um. */
  | { tipo: 'quadro'; endereco: string; alvo: AlvoDoPasso }

/** O que estava escolhido na gravação e o que está agora; vazio, nada. */
export type OutraEscolha = { antes: string; agora: string }

export type OrdemAoTocador = {
  acao: string
  alvo: AlvoDoPasso
  valor: string
  segredo: boolean
  /** Depois de digitar, não sai dele. */
  ficaNoCampo?: boolean
  /** O site que o processo principal conferiu: em qualquer outro, nada é feito. */
  host: string
  /** Como "2026-12-28". */
  hoje: string
  /** O nome que a linha escolhida pelo lugar tinha na gravação e o da que está nele hoje. */
  nomes?: OutraEscolha[]
}

/** Nenhuma vem depois do gesto: por isso o passo é tentado de novo. */
export type FalhaDoTocador =
  | 'outro-site'
  | 'nao-achei'
  | 'repetido'
  | 'sem-dia'
  | 'outra-escolha'
  | 'pergunta'
  | 'desligado'
  | 'pede-login'
  | 'vazio'
  | 'acao-desconhecida'

export type RespostaDoTocador =
  /** `parado`: já estava como o clique o deixaria, e nada foi apertado. `linha`: o que há na que se achou pelo lugar. */
  | { ok: true; valor?: string; lugar?: string; linha?: string; nomes?: OutraEscolha[]; parado?: boolean }
  /** `pagina` é o título do que estava aberto; `faltou`, as palavras que já não estão nela; `unico`, só mudaram elas. */
  | {
      ok: false
      falha: FalhaDoTocador
      pagina: string
      faltou?: string[]
      unico?: boolean
      escolha?: OutraEscolha
    }
  | { ok: false; falha: 'excecao'; erro: string }

/** O que veio à página depois de um gesto: cada linha gravada, com a de agora, e as que não estavam na gravação. */
export type Aparecido = { vieram: [gravada: string, agora: string][]; outras: string[] }
