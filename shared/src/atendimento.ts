import { SLOT_PADRAO } from '#shared/numeros'
import type { Expediente } from '#shared/obrelas'
import { CAMINHOS } from '#shared/telas'

export const TETO_OPCOES_MENU = 9
export const TETO_PALAVRAS_GATILHO = 20
export const TETO_CARACTERES_PALAVRA = 40
export const TETO_CARACTERES_ROTULO = 60
export const TETO_CARACTERES_TEXTO_OPCAO = 900
export const TETO_CARACTERES_FRASE = 400
export const TETO_CARACTERES_ALVO = 80
export const TETO_CARACTERES_INSTRUCAO = 300
export const TETO_CARACTERES_VALOR = 160
export const TETO_PARAMETROS_OPCAO = 9
export const TETO_NOME_PARAMETRO = 35

/** Vem no menu de fábrica. */
export const PEDIDO_DE_EXEMPLO =
  'Me conte em uma mensagem o que você precisa que eu registro e nossa equipe responde.'
/** Vem no menu de fábrica e diz ao gestor o que escrever: enquanto ele não escreve, a opção está sem resposta. */
export const RESPOSTA_DE_EXEMPLO = `Escreva aqui o horário e o endereço da sua empresa (${CAMINHOS.atendimento}).`

/** Quantas mensagens uma opção atende, fora uma para cada pergunta que ela faz. */
export const TURNOS_POR_OPCAO = 4

export type Faixa = readonly [minimo: number, maximo: number]
export const FAIXA_MINUTOS_PARADA: Faixa = [5, 1440]
export const FAIXA_MINUTOS_HUMANO: Faixa = [15, 1440]
export const FAIXA_SIMULTANEOS: Faixa = [1, 16]
export const FAIXA_TETO_DA_FILA: Faixa = [0, 200]
export const FAIXA_MINUTOS_DA_FILA: Faixa = [1, 60]
export const FAIXA_MENSAGENS_POR_HORA: Faixa = [0, 1000]
export const FAIXA_GATILHO: Faixa = [0, 10]

export const FERRAMENTAS_DA_OPCAO = ['consultar_banco', 'ler_planilha', 'chamar_api'] as const
export type FerramentaDaOpcao = (typeof FERRAMENTAS_DA_OPCAO)[number]

export type OrigemDoParametro =
  | { de: 'contato' }
  | { de: 'fixo'; valor: string }
  | { de: 'resposta'; pergunta: string }
  | { de: 'texto-livre' }

export type ParametroDaOpcao = { nome: string; origem: OrigemDoParametro }

export type ConsultaDaOpcao = {
  tipo: 'consultar'
  ferramenta: FerramentaDaOpcao
  alvo: string
  parametros: ParametroDaOpcao[]
  instrucao: string
}

/** Sem nada do cliente no pedido, a resposta é a mesma para todos. */
export const usaDadoDoCliente = ({ parametros }: Pick<ConsultaDaOpcao, 'parametros'>): boolean =>
  parametros.some(({ origem }) => origem.de !== 'fixo')

/** `ditos`: o que um cliente responderia, pelo nome de cada campo; no do número dele, o telefone. */
export type PedidoDeTeste = { obrelaId: string; consulta: ConsultaDaOpcao; ditos: Record<string, string> }
/** O que ele receberia. Sem linhas, a `mensagem` diz por quê. */
export type TesteDaOpcao = { mensagem: string; colunas: string[]; linhas: string[][] }

/** `esperaResposta`: a escolha do gestor; ausente, vale o que o aplicativo propõe. */
export type RespostaPronta = { tipo: 'responder'; texto: string; esperaResposta?: boolean }

export type AcaoDaOpcao = RespostaPronta | { tipo: 'humano' } | ConsultaDaOpcao

export type OpcaoDoMenu = { id: string; rotulo: string; acao: AcaoDaOpcao }

/** Zero em `semCasar` ou `repetida` desliga o gatilho. */
export type GatilhosDoRoteiro = { semCasar: number; repetida: number; palavras: string[] }

export type Roteiro = {
  slot: number
  ativo: boolean
  obrelaId: string
  saudacao: string
  avisoLgpd: string
  opcoes: OpcaoDoMenu[]
  gatilhos: GatilhosDoRoteiro
}

/** `atualizadoEm` vazio quer dizer que o gestor nunca configurou neste computador. */
export type ConfigAtendimento = {
  roteiros: Roteiro[]
  horarioHumano: Expediente
  /** O horário de fábrica foi junto com outra coisa que o gestor salvou. */
  horarioPorEscolher?: boolean
  foraDoHorarioTexto: string
  minutosAteEncerrar: number
  minutosComHumano: number
  atendimentosSimultaneos: number
  tetoDaFila: number
  minutosParaResponderNaFila: number
  limiteMensagensPorHora: number
  atualizadoEm: string
}

/** Até lá, o horário das pessoas da equipe é o de fábrica: ninguém o lê, e nada o segue. */
export const escolheuOHorario = ({
  horarioPorEscolher,
  atualizadoEm,
}: Pick<ConfigAtendimento, 'horarioPorEscolher' | 'atualizadoEm'>): boolean =>
  !(horarioPorEscolher ?? atualizadoEm === '')

/**
 * O que a empresa lhe disse por último, quando não foi o menu nem o que uma opção precisa saber para consultar. O `aviso`
 * alguém lhe escreveu sem perguntar nada; a `equipe` pode ter perguntado.
 */
export const ULTIMAS_FALAS = ['resposta', 'pergunta', 'aviso', 'equipe', 'pedido-de-recado'] as const
export type UltimaFala = (typeof ULTIMAS_FALAS)[number]

/** O que a opção que consulta sabe de um cliente, enquanto está aberta. */
export type NaOpcao = {
  /** Quantas mensagens dele ela já atendeu. */
  mensagens: number
  /** O campo que a próxima preenche. */
  pergunta?: string
  /** Em pares: um campo pode se chamar "constructor". */
  respostas: [campo: string, resposta: string][]
}

/** Onde a conversa de um cliente está no menu. */
export type PontoDoMenu = {
  chatId: string
  desde: string
  ultimaEm: string
  menuVisto: string
  /** Quando ele saiu: o que o cliente já escrevia não é uma escolha errada. */
  menuVistoEm?: string
  semCasar: number
  repetida: number
  marcas: string[]
  /** A opção que lhe perguntou algo, ou que ainda não respondeu. */
  opcaoId?: string
  naOpcao?: NaOpcao
  ultimaFala?: UltimaFala
  /** Só quando ele conta com alguém: a resposta dele pode vir dias depois. */
  falaEm?: string
  /** Ele já ouviu, nesta conversa, que a equipe vai ler o que escreve. */
  sabeDaEquipe?: true
}

export type SituacaoDoContato = 'primeiro-contato' | 'retomada' | 'reinicio'
export type MotivoDaTransferencia = 'pediu-gente' | 'sem-casar' | 'pergunta-repetida' | 'opcao-do-menu'

/**
 * Em `esperar`, ele ainda pode estar escrevendo: o que disser em pedaços é uma mensagem só. Em `calar-se`, o menu que
 * acabou de sair já responde.
 */
type AcaoDoMenu =
  | 'apresentar-menu'
  | 'repetir-menu'
  | 'seguir-opcao'
  | 'transferir'
  | 'para-a-equipe'
  | 'despedir-se'
  | 'esperar'
  | 'calar-se'

export type VereditoDoMenu = {
  situacao: SituacaoDoContato
  acao: AcaoDoMenu
  opcao: OpcaoDoMenu | null
  /** A opção começa com esta mensagem: nada do que ela guardou antes serve. */
  comeca: boolean
  /** Em uma transferência, `null` quer dizer que o menu não tinha o que oferecer. */
  motivo: MotivoDaTransferencia | null
  resposta: string
  /** O texto pronto que lhe perguntava algo, quando esta mensagem pode ser a resposta. */
  respondeA?: string
  humanoNoHorario: boolean
  /** A marca das opções com que ele foi decidido: são as que o cliente lê, mesmo que o gestor já tenha salvado outras. */
  lista: string
  ponto: PontoDoMenu
}

/** Todo roteiro começa com eles, que erram para o lado de chamar uma pessoa. */
export const gatilhosDeFabrica = (): GatilhosDoRoteiro => ({
  semCasar: 2,
  repetida: 2,
  palavras: ['atendente', 'humano', 'pessoa', 'alguém', 'gerente', 'supervisor', 'reclamação', 'advogado'],
})

export function roteiroVazio(slot: number): Roteiro {
  return {
    slot,
    ativo: false,
    obrelaId: '',
    saudacao: '',
    avisoLgpd: '',
    opcoes: [],
    gatilhos: gatilhosDeFabrica(),
  }
}

/** Um número sem roteiro lê um vazio: nunca herda o menu de outro número. */
export function roteiroDoNumero(config: Pick<ConfigAtendimento, 'roteiros'>, slot: number): Roteiro {
  const procurado = Number.isInteger(slot) ? slot : SLOT_PADRAO
  return config.roteiros.find((roteiro) => roteiro.slot === procurado) ?? roteiroVazio(procurado)
}

/** A mesma regra na prévia da tela e no menu que o cliente recebe. */
export function entraNoMenu({ rotulo, acao }: OpcaoDoMenu): boolean {
  if (!rotulo.trim()) return false
  if (acao.tipo === 'humano') return true
  return acao.tipo === 'consultar' ? acao.alvo.trim() !== '' : temResposta(acao.texto)
}

const PEDE_ALGO = /\?|\b(?:me conte|me diga|me confirme|informe|mande)\b/i

/** Um palpite, que quem escreveu o texto pode desfazer. */
export const fazPergunta = (texto: string): boolean => PEDE_ALGO.test(texto)

/** A "Quantos botijões?", um "2" não escolhe a opção 2. */
export const perguntaAlgo = ({ texto, esperaResposta = fazPergunta(texto) }: RespostaPronta): boolean =>
  esperaResposta

export const temResposta = (texto: string): boolean => texto.trim() !== '' && texto !== RESPOSTA_DE_EXEMPLO
