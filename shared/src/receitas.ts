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

/**
 * Onde está o que um passo lê ou clica. Em uma tabela, lista ou calendário vale o que o gestor escolheu (`qual`); fora
 * deles, o texto, o rótulo, o id ou o lugar.
 */
export type AlvoDoPasso = {
  texto?: string
  rotulo?: string
  id?: string
  css?: string
  /** Contadas a partir de 1; `dentroDe` é a legenda da tabela, e `celulas`, quantas havia na linha. */
  tabela?: { linha: number; coluna: number; dentroDe?: string; celulas?: number }
  qual?: Qual
  /** O que ele podia escolher no lugar. */
  opcoes?: Qual[]
  /** Quantos elementos há dele até a linha. */
  altura?: number
  /** O que só a linha clicada tinha: a página pode repeti-lo depois, como no título do que ela abre. */
  escritos?: string[]
  /** O título da coluna; de uma tabela inteira, os de todas. */
  colunas?: string[]
  /** O título sob o qual ele está. */
  secao?: string
  /** De um botão, também o título da página toda. */
  pagina?: string
  /** De um botão fora de uma lista, o que está escrito no começo da caixa dele, como o nome de uma conta. */
  caixa?: string
  /** O que a página mostrava como escolhido para ele, como a loja, o aluno ou o mês. */
  escolhidos?: string[]
  /** Como "2026-12-28": por ele se lê uma data que muda com os dias. */
  gravadoEm?: string
  /** Entre títulos que só diferem em números ou datas: este mesmo, ou o que estiver na ponta. */
  secaoPor?: 'nome' | 'primeira' | 'ultima'
  /** De vários que só o lugar distingue, este. */
  vez?: { numero: number; de: number }
  /** De etapas como as de um pedido, o jeito da que está destacada: é ela que se lê. */
  destaque?: string
  /** Na gravação, o lugar na página já o distinguia. */
  lugarUnico?: boolean
  /** Como o clique deixou uma caixa de marcar, ou algo que ele sempre inverte. */
  ligado?: boolean
  /** As palavras da opção escolhida em uma lista. */
  opcao?: string
  /** O que reconhece um botão sem palavra nenhuma; em um campo ou em um quadro, o nome que o site lhe dá. */
  desenho?: string
}

/** De várias coisas iguais, a que o gestor quer. */
export type Qual =
  /** A linha, ou o cartão, que tem estes textos. */
  | { linha: string[] }
  | { ponta: Ponta }
  /** O dia de um calendário ou de uma coluna: "hoje", ou uma data como "2026-12-28". A coluna pode ter várias linhas. */
  | { dia: string; linha?: string[] }

/** A penúltima, quando o site põe o total depois dela. */
export const PONTAS = ['primeira', 'ultima', 'penultima'] as const
export type Ponta = (typeof PONTAS)[number]

/** O que ele respondeu, na gravação, a uma caixa que o site abriu. */
export type RespostaAoSite = {
  pergunta: string
  aceita: boolean
  /** O que ele escreveu na caixa. */
  texto?: string
}

export type PassoDaReceita = {
  /** O arquivo pode trazer uma que esta versão não conhece: ela é mostrada, e falha ao rodar. */
  acao: AcaoDoPasso | (string & {})
  /** Sem um, abre-se a página que estiver no quadro que o `alvo` diz. */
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
  /** As do site por causa deste passo. */
  perguntas?: RespostaAoSite[]
  /** De um clique ou de um Enter, as linhas que apareceram na página por causa dele. */
  resposta?: string[]
}

export type ParametroDaReceita = { nome: string; padrao?: string }

export type DadoLido = {
  nome: string
  valor: string
  /** O título e a linha, ou o cartão, em que o valor estava. Os resultados de antes não o têm. */
  lugar?: string
}

export type ResultadoDaReceita = {
  ok: boolean
  em: string
  /** Depois de uma falha, os que foram lidos antes dela. */
  dados: DadoLido[]
  /** O passo conta a partir de 1; zero quer dizer que nenhum começou. */
  falhou?: { passo: number; motivo: string }
  /** O que o site disse em caixas, como que o pedido foi aceito. */
  avisos?: string[]
  /** Ao último passo, que nenhum outro prova. */
  resposta?: RespostaDoSite
  duracaoMs: number
}

export type RespostaDoSite = {
  /** As linhas que apareceram na gravação e de novo agora. */
  vieram: string[]
  /** As que só apareceram na gravação. */
  faltam: string[]
  /** As que só apareceram agora. */
  outras: string[]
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
type LeituraSemNome = { amostra: string; alvo: AlvoDoPasso }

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
  /** A receita salva que esta gravação vai substituir. */
  noLugarDe?: string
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

const NOME_DA_PONTA: Record<Ponta, string> = {
  primeira: 'a primeira linha',
  ultima: 'a última linha',
  penultima: 'a penúltima linha',
}

/** O que a tela mostra em cada opção, e o passo, depois do que ele faz. */
export function nomeDaEscolha(qual: Qual): string {
  if ('dia' in qual) {
    const dia = qual.dia === 'hoje' ? 'o dia de hoje' : `o dia ${comBarras(qual.dia)}`
    return qual.linha ? `${dia}, na linha de «${qual.linha.join(' · ')}»` : dia
  }
  if ('linha' in qual) return `a linha de «${qual.linha.join(' · ')}»`
  return NOME_DA_PONTA[qual.ponta]
}

/** Um dia é sempre o mesmo ou, se era o da gravação, o de hoje. */
export const escolhasDoDia = (
  dia: string,
  hoje: string,
  linha?: string[],
): { qual: Qual; opcoes: Qual[] } => ({
  qual: { dia: dia === hoje ? 'hoje' : dia, linha },
  opcoes: [
    { dia: 'hoje', linha },
    { dia, linha },
  ],
})

/** Em um calendário, ele apertou o próprio dia, e não um botão que há nele. */
export const ehONumeroDoDia = ({ qual, texto = '' }: AlvoDoPasso): boolean =>
  qual !== undefined && 'dia' in qual && /^\d{1,2}$/.test(texto)

/** "2026-12-28" vira "28/12/2026". */
export const comBarras = (dia: string): string => dia.split('-').toReversed().join('/')

/** "7", "1 ou 7", "tecla 7" e "0 5" são teclas; "12" é uma página ou um dia. */
export const ehTeclaDeSenha = (escrito: string): boolean =>
  /^((tecla|d[íi]gito|n[úu]mero)\s+)?\d(\s*(ou|e|[,/|-]|\s)\s*\d)*$/i.test(escrito)

export const falaDeSenha = (texto: string): boolean => /senha|password|passwd|\bpwd\b/i.test(texto)

export const usaTeclado = (passos: readonly PassoDaReceita[]): boolean =>
  passos.some(({ acao }) => acao === 'teclado')

export const pedeSenha = (passos: readonly PassoDaReceita[]): boolean => passos.some(({ segredo }) => segredo)

/** O que o site respondeu agora também está certo: das próximas vezes, só se espera o que apareceu nas duas. */
export function aceitarResposta(
  passos: PassoDaReceita[],
  { falhou: _falhou, ...resultado }: ResultadoDaReceita,
): { passos: PassoDaReceita[]; resultado: ResultadoDaReceita } {
  const { vieram = [], outras = [] } = resultado.resposta ?? {}
  const ultimo = passos.at(-1)
  return {
    passos: ultimo ? passos.with(-1, { ...ultimo, resposta: vieram }) : passos,
    resultado: { ...resultado, ok: true, resposta: { vieram, outras, faltam: [] } },
  }
}

const COM_ALVO = ['clicar', 'digitar', 'escolher', 'aguardar', 'ler', 'ler_tabela']

/** Gravada por um Talvim que descrevia as coisas de outro jeito: não dá para repeti-la, nem para corrigir um passo só. */
export const ehDeAntes = (passos: readonly PassoDaReceita[]): boolean =>
  passos.some(({ acao, alvo }) => COM_ALVO.includes(acao) && alvo?.css === undefined)
