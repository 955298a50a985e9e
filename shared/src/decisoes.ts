/** O que uma Obrela quer mandar ou gravar, e que só o gestor solta. Fica na mensagem em que ele o lê. */
export type Decisao = Readonly<{
  /** Por ele se responde do celular, e nunca é de outra. Zero em uma de antes dos números. */
  numero: number
  oQue: OQueEspera
  /** Quem recebe; ninguém, em uma ordem. */
  destinos: readonly DestinoDaDecisao[]
  /** O texto pode ir ao celular dele, e ele responder de lá. */
  noCelular?: true
  /** Nada do que ela tinha lido prende o que escreveu: relê-lo também não prende nada. */
  livre?: true
  /** Ele respondeu por escrito, e ainda pode se corrigir; `desfeita`, ela voltou a esperar. */
  respondida?: 'sim' | 'nao' | 'desfeita'
  /** O que houve, em uma frase; ausente enquanto espera por ele. */
  desfecho?: string
}>

export type OQueEspera = ParaMandar | Readonly<{ tipo: 'ordem'; ordem: string }>

export type ParaMandar =
  | Readonly<{ tipo: 'texto'; texto: string }>
  | Readonly<{
      tipo: 'arquivo'
      caminho: string
      nome: string
      /** O conteúdo que ele pode abrir é o que sai. */
      retrato: string
      legenda?: string
      comDadoDaEmpresa?: true
      /** Feito enquanto ela atendia um cliente. */
      deUmCliente?: true
    }>

export type DestinoDaDecisao = Readonly<{
  para: string
  slot: number
  /** O nome e o número inteiro; de um grupo, o nome inteiro. */
  nome: string
  /** Ausente enquanto espera por ele. */
  estado?: EstadoDoDestino
  /** Por que não saiu da última vez. */
  falha?: string
}>

/** `saindo`, achado assim ao abrir, quer dizer que ninguém sabe se chegou. */
export type EstadoDoDestino = 'saindo' | 'saiu' | 'incerto' | 'nao-foi'

/** O que ele decide em um clique; `menos` são os destinos que ele deixou de fora. */
export type RespostaDaDecisao = { sim: boolean; menos: string[] }

export const HORAS_DE_UMA_DECISAO = 72

export const aindaEspera = (decisao: Decisao | undefined): decisao is Decisao =>
  decisao !== undefined && decisao.desfecho === undefined

/** Um arquivo e uma ordem ele só solta de lá com o código do autenticador. */
export const pedeCodigo = ({ oQue }: Decisao): boolean => oQue.tipo !== 'texto'

export const soltaDoCelular = (decisao: Decisao, comAutenticador: boolean): boolean =>
  decisao.noCelular === true && (comAutenticador || !pedeCodigo(decisao))

export const quemEspera = ({ destinos }: Decisao): DestinoDaDecisao[] =>
  destinos.filter(({ estado }) => estado === undefined)
