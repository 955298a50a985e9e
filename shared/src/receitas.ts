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

/** O que um passo lê ou aperta, dito como uma pessoa diria: o que é, e o que está escrito em volta. */
export type AlvoDoPasso = {
  /** As palavras de um botão ou de um campo; do que se lê, e do que não tem palavras, a espécie: "(dinheiro)". */
  coisa: string
  /** Os títulos sob os quais está, do mais perto para o mais longe. */
  titulos?: string[]
  /** O que está no alto da coluna. */
  coluna?: string
  /** De um texto, que não tem espécie nem coluna, as caixas em que ele está na linha. */
  caminho?: string
  /** O que está escrito ao lado, e que ele não precisa escolher: o rótulo de um valor, como "Saldo". */
  rotulos?: Nome[]
  qual?: Qual
  /** O que ele podia escolher no lugar. */
  opcoes?: Qual[]
  /** O que a página dizia estar escolhido, como a loja, a aba ou o mês. */
  escolhidos?: string[]
  /** Os botões do alto da página, onde muito site diz de quem ela é. */
  alto?: string[]
  /** O que mais estava escrito ali, e o que disso ele quer igual. */
  escritos?: string[]
  iguais?: string[]
  /** Como o clique deixou uma caixa de marcar, ou algo que ele sempre inverte. */
  ligado?: boolean
  /** As palavras da opção escolhida em uma lista. */
  opcao?: string
}

/** Um texto em volta de uma coisa. Ele só lhe dá nome no lugar em que estava: o cliente de uma linha pode ser o vendedor de outra. */
export type Nome = {
  texto: string
  /** As caixas dele até a menor em que estão os dois, como "td/a". */
  caminho: string
  /** Nela, o alto da coluna dele ou, sem um, a vez dele entre os parecidos. */
  coluna?: string
  vez?: Vez
  /** Em uma caixa com várias coisas, as que são dele. */
  lado?: 'antes' | 'depois' | 'na linha'
}

/** De várias coisas iguais, a que o gestor quer. */
export type Qual =
  /** A que tem estas palavras em volta. */
  | { linha: Nome[]; vez?: Vez }
  | { ponta: Ponta; vez?: Vez }
  /** O dia de um calendário ou de uma coluna: "hoje", "2026-12-28" ou, em qualquer mês, "-28". A coluna tem linhas. */
  | { dia: string; linha?: Nome[]; vez?: Vez }

/** De duas na mesma linha, que nada distingue, a segunda. */
export type Vez = { numero: number; de: number }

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
  /** O passo conta a partir de 1; zero quer dizer que nenhum começou. `unico`: o botão está lá, e só mudou o que há ao lado. */
  falhou?: { passo: number; motivo: string; unico?: boolean }
  /** O que estava escrito hoje nas linhas em que ela clicou pelo lugar, e não pelo nome. */
  linhas?: string[]
  /** O que o site disse em caixas, como que o pedido foi aceito. */
  avisos?: string[]
  /** Ao último passo, que nenhum outro prova. */
  resposta?: RespostaDoSite
  /** O que se lia em volta do que o último passo apertou. */
  emVolta?: string
  duracaoMs: number
}

export type RespostaDoSite = {
  /** As linhas que apareceram na gravação e de novo, como estão agora. */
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
  /** O passo que está sendo feito ou, até a abertura contar disso, em que ela caiu com o aplicativo. */
  emCurso?: { passo: number; em: string }
  credencialId?: string
  /** Da que ainda não foi salva, a que vai dar lugar a ela. */
  noLugarDe?: string
}

/** O que faltar aqui fica como estava na receita de mesmo `id`. */
export type EntradaDeReceita = Pick<Receita, 'nome' | 'dominios' | 'passos'> &
  Partial<Pick<Receita, 'id' | 'parametros' | 'credencialId'>>

export type RespostaDeReceita = { ok: true; receita: Receita } | { ok: false; motivo: string }

export type ModoDaGravacao = 'leitura' | 'clique'

export type ComecoDaGravacao = { ok: true } | { ok: false; motivo: string }

export type GravacaoEncerrada = Pick<Receita, 'passos' | 'dominios'>

/** O que uma tela reaberta precisa para continuar de onde a gravação está. */
export type GravacaoNaTela = {
  gravando: boolean
  /** Também os da que já terminou, e espera o teste. */
  passos: PassoDaReceita[]
  /** O elemento marcado para leitura, à espera de um nome, e como a automação vai achá-lo. */
  leitura: { amostra: string; alvo: AlvoDoPasso; onde: string } | null
  /** O passo, contado de zero, que espera o seu novo alvo. */
  corrigindo: number | null
  modo: ModoDaGravacao
  /** Pelo gestor ou pelo freio; a gravação continua aberta. */
  janelaFechada: boolean
  /** Ele apertou "Terminei", e o site ainda pode estar respondendo ao último passo. */
  terminando: boolean
  /** Só na correção de uma receita salva. */
  receitaId?: string
  nome?: string
  erro?: string
  /** Terminada, e ainda não salva. */
  rascunho?: Receita
  /** O teste dela está correndo. */
  testando: boolean
}

/** A cada mudança da gravação. */
export type AvisoDeGravacao = GravacaoNaTela & { legiveis: string[] }

/** De "(figura 1x2y)", "figura"; de um botão com palavras, nada. */
export const especieDoAlvo = (alvo: AlvoDoPasso | undefined): string | undefined =>
  /^\((\p{L}+)[^)]*\)$/u.exec(alvo?.coisa ?? '')?.[1]

const NOME_DA_PONTA: Record<Ponta, string> = {
  primeira: 'a primeira linha',
  ultima: 'a última linha',
  penultima: 'a penúltima linha',
}

/** O que a tela mostra em cada opção, e o passo, depois do que ele faz. */
export const nomeDaEscolha = (qual: Qual): string =>
  nomeDaLinha(qual) || (qual.vez ? `o ${qual.vez.numero}º de ${qual.vez.de} iguais` : '')

function nomeDaLinha(qual: Qual): string {
  if ('dia' in qual) {
    const dia = qual.dia === 'hoje' ? 'o dia de hoje' : nomeDoDia(qual.dia)
    return qual.linha?.length ? `${dia}, na linha de «${juntos(qual.linha)}»` : dia
  }
  if ('linha' in qual) return qual.linha.length > 0 ? `a linha de «${juntos(qual.linha)}»` : ''
  return NOME_DA_PONTA[qual.ponta]
}

export const juntos = (nomes: Nome[]): string => nomes.map(({ texto }) => texto).join(' · ')

const nomeDoDia = (dia: string): string =>
  dia.startsWith('-') ? `o dia ${Number(dia.slice(1))} do mês` : `o dia ${comBarras(dia)}`

/** Um dia é sempre o mesmo ou, se era o da gravação, o de hoje. O que se quer vem primeiro. */
export function escolhasDoDia(
  dia: string,
  hoje: string,
  emVolta: { linha?: Nome[]; vez?: Vez } = {},
  emCalendario = false,
): Qual[] {
  const doMes = emCalendario ? [dia.slice(-3)] : []
  const dias = dia === hoje ? ['hoje', dia] : [...doMes, dia, 'hoje']
  return dias.map((escolhido) => ({ ...emVolta, dia: escolhido }))
}

/** "2026-12-28" vira "28/12/2026". */
export const comBarras = (dia: string): string => dia.split('-').toReversed().join('/')

/** "7", "1 ou 7", "tecla 7" e "0 5" são teclas; "12" é uma página ou um dia. */
export const ehTeclaDeSenha = (escrito: string): boolean =>
  /^((tecla|d[íi]gito|n[úu]mero)\s+)?\d(\s*(ou|e|[,/|-]|\s)\s*\d)*$/i.test(escrito)

export const falaDeSenha = (texto: string): boolean => /senha|password|passwd|\bpwd\b/i.test(texto)

export const usaTeclado = (passos: readonly PassoDaReceita[]): boolean =>
  passos.some(({ acao }) => acao === 'teclado')

export const pedeSenha = (passos: readonly PassoDaReceita[]): boolean => passos.some(({ segredo }) => segredo)

const TETO_DO_NOME = 80

/** É com um clique, ou um Enter, que se manda o site fazer algo. */
export const ehAperto = ({ acao, enter }: PassoDaReceita): boolean => acao === 'clicar' || enter === true

/** Pelo nome do botão; sem um que caiba em uma frase, pelo número do passo. Nada, na automação que só lê. */
export function ultimoAperto(passos: readonly PassoDaReceita[]): { nome: string; feito: string } | undefined {
  const indice = passos.findLastIndex(ehAperto)
  if (indice < 0) return undefined
  const { alvo, enter } = passos[indice] ?? {}
  const temNome = alvo?.coisa && alvo.coisa.length <= TETO_DO_NOME && !especieDoAlvo(alvo) && !enter
  return temNome
    ? { nome: `«${alvo.coisa}»`, feito: 'clicado' }
    : { nome: `o passo ${indice + 1}`, feito: 'feito' }
}

/** O único botão assim da página, seja o que for que há ao lado dele. */
const semOQueHaAoLado = (passo: PassoDaReceita): PassoDaReceita =>
  passo.alvo ? { ...passo, alvo: { ...passo.alvo, titulos: [], rotulos: [] } } : passo

/** O que o site mostrou agora também está certo: das próximas vezes, só se espera o que havia nas duas. */
export function aceitarResposta(
  passos: PassoDaReceita[],
  { falhou, ...resultado }: ResultadoDaReceita,
): { passos: PassoDaReceita[]; resultado: ResultadoDaReceita | undefined } {
  if (falhou?.unico)
    return {
      passos: passos.map((passo, i) => (i + 1 === falhou.passo ? semOQueHaAoLado(passo) : passo)),
      resultado: undefined,
    }
  const { vieram = [], outras = [] } = resultado.resposta ?? {}
  const ultimo = passos.at(-1)
  return {
    passos: ultimo ? passos.with(-1, { ...ultimo, resposta: vieram }) : passos,
    resultado: { ...resultado, ok: true, resposta: { vieram, outras, faltam: [] } },
  }
}

/** O que estava escrito no alto das páginas em que ela faz algo. */
export const escritosNoAlto = (passos: readonly PassoDaReceita[]): string[] => [
  ...new Set(passos.flatMap(({ alvo }) => alvo?.escritos ?? [])),
]

export const iguaisNoAlto = (passos: readonly PassoDaReceita[]): string[] => [
  ...new Set(passos.flatMap(({ alvo }) => alvo?.iguais ?? [])),
]

/** Com outra coisa no lugar deles, a automação para. */
export const exigirNoAlto = (passos: readonly PassoDaReceita[], iguais: string[]): PassoDaReceita[] =>
  passos.map((passo) => {
    const { alvo } = passo
    if (!alvo) return passo
    return { ...passo, alvo: { ...alvo, iguais: alvo.escritos?.filter((texto) => iguais.includes(texto)) } }
  })

const COM_ALVO = ['clicar', 'digitar', 'escolher', 'aguardar', 'ler', 'ler_tabela']

/** Gravada por um Talvim que descrevia as coisas de outro jeito: não dá para repeti-la, nem para corrigir um passo só. */
export const ehDeAntes = (passos: readonly PassoDaReceita[]): boolean =>
  passos.some(({ acao, alvo }) => COM_ALVO.includes(acao) && alvo?.coisa === undefined)
