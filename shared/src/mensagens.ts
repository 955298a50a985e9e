import type { Decisao } from './decisoes'

export type Autor = Readonly<{
  kind: 'ant' | 'gestor' | 'sistema'
  id: string
  name: string
  /** Só no feed: como o gestor cadastrou quem escreveu, com o telefone. */
  conhecido?: string
}>

export const O_GESTOR: Autor = { kind: 'gestor', id: 'gestor', name: 'Você' }
export const O_TALVIM: Autor = { kind: 'sistema', id: 'sistema', name: 'Talvim' }

export type ArquivoEntregue = Readonly<{ caminho: string; nome: string; operacao: 'criado' | 'atualizado' }>

/** Como a linha do gestor chegou pelo WhatsApp: o áudio ou documento guardado, ou texto digitado. */
export type Chegada = Readonly<{ audio?: number; documento?: number; digitada: boolean }>

/** Quem a escreveu pode não esperar por mais nada: ouviu uma das que a dividiam, ou a resposta pode ter chegado. */
export const A_CONFERIR = ['em-parte', 'sem-confirmacao'] as const
export type AConferir = (typeof A_CONFERIR)[number]

/** Quem espera pelo gestor: ninguém lhe respondeu, ou a conversa está com ele. */
export type ClienteSemResposta = {
  id: string
  chatId: string
  slot: number
  /** Assumi-lo calaria as Obrelas para o grupo todo. */
  emGrupo?: true
  /** O rótulo do número da empresa, quando ela tem mais de um. */
  numero?: string
  /** Como o gestor o lê, com o telefone. */
  nome: string
  /** Quando escreveu o que ainda espera. */
  desde: string
  /** O que uma Obrela perguntou sobre ele, por que o passou, ou a opção que ele escolheu. */
  assunto?: string
  /** Cada mensagem dele desde a última resposta, enquanto o feed a guarda. */
  escreveu: string[]
  /** O feed já esqueceu o começo, ou tudo. */
  leiaNoCelular?: true
  porque: string
  /** A conversa está com o gestor, e nessa hora volta às Obrelas. */
  comVoceAte?: string
  /** Só leu o menu, e não escolheu nada. */
  quieta?: true
}

/** O que ela tinha lido ao dizer algo: as espécies do ferrolho e, do que um contato contou, nunca qual deles. */
export type OQueElaLeu = Readonly<{ especies: readonly string[]; de?: 'algum' | 'gestor' | undefined }>

/** Guardada, nunca muda: uma mudança põe outra no lugar dela, e a gravação em curso leva a que havia. */
export type HillMessage = Readonly<{
  id: string
  channelId: string
  from: Autor
  text: string
  createdAt: string
  /** Só da que chegou atrasada pelo WhatsApp; `createdAt` é a chegada. */
  escritaEm?: string
  /** Só na conversa que o gestor tem com a Obrela pelo WhatsApp. */
  via?: Readonly<{ canal: 'whatsapp'; slot: number }>
  /** Ausente, nunca `false`: a linha trouxe dado dos sistemas da empresa e não volta como memória. */
  semMemoria?: true
  /** Quem a disse tinha lido o que outra pessoa pode ter escrito, e talvez o repita. */
  deFora?: true
  /** Sempre com `deFora`: foi o que um contato contou, e o arquivo em que a fala for anotada é só do gestor. */
  deContato?: true
  /** Nada do que ela tinha lido veio de um contato: os telefones e e-mails que ela cita ficam. */
  semContato?: true
  /** Só na dela. Sem isto, ela não a relê. */
  leu?: OQueElaLeu
  /** Só com o gestor: a conversa em que ele cadastrou uma conexão, ou o que ela disse de um papel que é só dele. */
  deConexao?: true
  /** A mensagem dele que esta responde: ele pode ter escrito outra enquanto esperava. */
  respondeA?: string
  /** Um pedido dele que ninguém terminou ainda: achado assim ao abrir, o aplicativo caiu no meio. */
  emAndamento?: true
  /** Só na do aplicativo que a mostra a ele. */
  decisao?: Decisao
  /** A conversa do contato de quem o recado fala, por três dias. */
  sobre?: string
  /** O nome que ele mostrava: o feed, que o sabe, esquece antes. */
  nomeDele?: string
  /** Quem ela atendia ao escrever o recado, como o gestor lê a pessoa; sai com `sobre`. */
  porCausaDe?: string
  /** O aplicativo a escreveu com os nomes e as palavras de contatos: esquecidos eles, fica só a primeira linha. */
  citaContatos?: true
  /** O id, em `emAberto`, de quem conta com a resposta dele a este recado: ele a deu quando já não está lá. */
  espera?: string
  /** Só no recado que pede uma autorização: ele a dá conversando, ou no cartão que vem com o recado. */
  pede?: 'conversa' | 'cartao'
  conteudoDeAudio?: readonly number[]
  arquivos?: readonly ArquivoEntregue[]
  /** O que ela mudou na agenda dele, em frases do aplicativo; não vira memória, e ela não aprende a escrevê-las. */
  naAgenda?: readonly string[]
  /** O que o gestor anexou nesta mensagem; quem atende outra pessoa só abre o que foi dado a ela. */
  anexos?: readonly string[]
  chegada?: Chegada
  arquivo?: string
  /** Só no feed: por que ninguém respondeu, e o que o gestor pode fazer. */
  semResposta?: string
  /** Só com `semResposta`. */
  aConferir?: AConferir
  /** Só no feed: a primeira Obrela que escreveu a esta pessoa depois dela. */
  respondida?: Readonly<{ por: string; em: string }>
  /** Só no feed: chegou com a conversa reservada para uma pessoa, e nenhuma Obrela a recebeu. */
  comHumano?: true
  favorite?: boolean
  pinned?: boolean
}>

/** Uma mensagem que ainda traz o que ele solta, ou o que fez disso. */
export type ComDecisao = HillMessage & { decisao: Decisao }
export const temDecisao = (uma: HillMessage): uma is ComDecisao => uma.decisao !== undefined

/** A ação, como a tela a chama, e o que o relatório do dia conta dela. */
export type TipoDeRegistro =
  | 'tarefa-concluida'
  /** O gestor já a viu quando aconteceu: só é destaque do dia quando sobra lugar. */
  | 'tarefa-com-o-gestor'
  /** Trabalho que começou, parou ou continua: ainda não há tarefa feita. */
  | 'andamento'
  /** Alguém ficou sem o que pediu. O cliente que ainda espera já está na lista deles, e a sua linha é um `erro`. */
  | 'falha'
  /** Não deu certo, e ela pode ter refeito. */
  | 'erro'
  | 'whatsapp-recebido'
  | 'whatsapp-enviado'
  | 'arquivo-lido'
  | 'arquivo-escrito'
  | 'navegacao-web'
  | 'aprovacao-solicitada'
  | 'passe-para-humano'

/** De um contato é a linha que diz o nome, o número ou as palavras dele, ou o que foi feito por causa delas. */
export type SobreQuem = 'contato' | 'ninguem'

/** Como a mensagem, nunca muda depois de guardado. */
export type ActionLog = Readonly<{
  id: string
  antId: string
  at: string
  kind: TipoDeRegistro
  sobre: SobreQuem
  /** Como o gestor a lê. */
  summary: string
  /** Só para quem procura a causa. */
  detail?: string
}>

export type DailyReport = {
  antId: string
  date: string
  headline: string
  highlights: string[]
  /** Quem ficou sem resposta, ou sem o que pediu. */
  falhas: string[]
  logs: ActionLog[]
}

export type MarcaDeMensagem = 'favorite' | 'pinned'

export const MARCA_RECADO = '🔔 '
export const PEDE_APROVACAO = 'Preciso da sua aprovação'

/** O gestor também pode começar com um sino o que escreve a ela. */
export const ehRecado = ({ from, text }: HillMessage): boolean =>
  from.kind === 'ant' && text.startsWith(MARCA_RECADO)

/** Sem a marca não se sabe, e os telefones e e-mails que ela cita saem em um dia. */
export const podeCitarContato = ({ from, semContato }: HillMessage): boolean =>
  from.kind !== 'gestor' && semContato !== true

/** O texto guardado termina com os nomes dos anexos. */
export const ANTES_DOS_ANEXOS = '\n\n📎 '

const nomeNoDisco = (caminho: string): string => caminho.split(/[\\/]/).at(-1) ?? ''

/** O nome que as pessoas conhecem: no disco, o que o gestor manda ganha a hora na frente. */
export const nomeProprio = (caminho: string): string => nomeNoDisco(caminho).replace(/^\d{13}-/, '')

/** O texto guardado cita cada anexo pelo nome no disco. */
export function textoNaTela({ text, anexos = [] }: HillMessage): string {
  return anexos.reduce(
    (texto, caminho) => texto.replaceAll(nomeNoDisco(caminho), () => nomeProprio(caminho)),
    text,
  )
}
