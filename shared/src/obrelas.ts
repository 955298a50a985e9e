export const PAPEIS = ['secretaria', 'sdr', 'financeiro', 'social'] as const
type Papel = (typeof PAPEIS)[number]

const ROTULO_DE_PAPEL: Record<Papel, string> = {
  secretaria: 'Secretária',
  sdr: 'SDR / Vendas',
  financeiro: 'Assistente Financeiro',
  social: 'Social & Conteúdo',
}

export const STATUS_DA_OBRELA = ['pausada', 'trabalhando', 'fora-do-expediente'] as const
export type StatusDaObrela = (typeof STATUS_DA_OBRELA)[number]

/** `days` vai de 0 (domingo) a 6; `start` e `end` são "HH:MM". */
export type Expediente = { days: number[]; start: string; end: string; timezone: string }

export const TETO_DO_APELIDO = 24

/** O que o catálogo sugere; o gestor decide por cima em `acessoCliente`. */
export type PermissoesDoCatalogo = {
  whatsappLer?: boolean
  whatsappEnviar?: boolean
  falarComObrelas?: boolean
  web?: boolean
  pastas?: string[]
  escrever?: boolean
}

export type PastaLiberada = {
  caminho: string
  modo: 'ler' | 'ler-escrever'
  /** Aonde ela levava quando o gestor a liberou: trocada depois por um atalho, a liberação não vai junto. */
  destino?: string
}
export type NumeroLiberado = number | { slot: number; ler?: boolean; responder?: boolean }

/** Ausente em `numeros` quer dizer o número principal; a lista vazia, nenhum. */
export type AcessoCliente = {
  pastas?: PastaLiberada[]
  numeros?: NumeroLiberado[]
  whatsappLer?: boolean
  whatsappEnviar?: boolean
  falarComObrelas?: boolean
  web?: boolean
  agenda?: boolean
  historicoGrupo?: boolean
}

/**
 * Uma pessoa ou um grupo a quem ela escreve sozinha, mesmo por causa da mensagem de um cliente. O aviso sai pelo número
 * da empresa que o grupo tem, ou em que ela fala com a pessoa.
 */
export type Avisado = { chatId: string; slot: number; nome: string }

/**
 * `pessoa`: ausente em um grupo; o nome que o gestor lhe deu, com o número, ou vazio. `nasOrdens`: elas trazem o número,
 * ou o nome inteiro. `agora`: o nome do grupo, que tinha outro quando ele o marcou ou escreveu as ordens. `fora`: nenhum
 * número da empresa está no grupo agora.
 */
export type AvisadoNaTela = Avisado & {
  pessoa?: string | undefined
  agora?: string | undefined
  escolhido: boolean
  nasOrdens: boolean
  fora: boolean
}

export type Ant = {
  id: string
  name: string
  role: Papel
  papel?: string
  avatar: string
  tagline: string
  skills: string[]
  prompt?: string
  modelo?: string
  modeloLeitura?: string
  cor?: string
  permissoes?: PermissoesDoCatalogo
  status: StatusDaObrela
  hired: boolean
  schedule: Expediente
  instrucoes?: string
  avisados?: Avisado[]
  /** Os grupos que as ordens citam, com o nome que tinham: qualquer pessoa pode trocá-lo, ou dá-lo a outro. */
  gruposCitados?: Avisado[]
  apelido?: string
  memoriaDias?: number
  guardarWhatsAppDoGestor?: boolean
  apresentou?: boolean
  /** Saiu da equipe quando respondia a clientes, e o gestor ainda não ouviu o que ficou sem ninguém. */
  deixouClientes?: boolean
  /** O que ela fez continua em Relatórios depois que ela sai. */
  jaFoiDaEquipe?: boolean
  acessoCliente?: AcessoCliente
  /** Do que ele anexou na conversa com ela, os caminhos do que serve também aos clientes; o mais novo no fim. */
  anexosParaClientes?: string[]
}

type ComNome = Pick<Ant, 'name' | 'apelido'>
type ComPapel = { papel?: string; role?: string }

/** O nome que as pessoas e as colegas leem. O `name`, do catálogo, é das pastas e da troca de id. */
export function nomeDaObrela(obrela: ComNome): string {
  return obrela.apelido?.trim() || obrela.name
}

/** Os dois nomes a que ela atende; um só, sem apelido. */
export const nomesDaObrela = (obrela: ComNome): string[] => [...new Set([nomeDaObrela(obrela), obrela.name])]

/** Sem elas, não age sozinha nem responde cliente. */
export const temOrdens = ({ instrucoes }: Pick<Ant, 'instrucoes'>): boolean => Boolean(instrucoes?.trim())

export function especialidadeDaObrela(obrela: ComPapel): string {
  const papel = obrela.papel?.trim() ?? ''
  const rotulo = rotuloDoPapel((papel || obrela.role || '').toLowerCase())
  return rotulo ?? papel.charAt(0).toUpperCase() + papel.slice(1)
}

export function nomeComEspecialidade(obrela: ComNome & ComPapel): string {
  const especialidade = especialidadeDaObrela(obrela)
  return especialidade ? `${nomeDaObrela(obrela)} (${especialidade})` : nomeDaObrela(obrela)
}

export function paraPapel(texto: string): Papel {
  const papel = texto.trim().toLowerCase()
  return PAPEIS.find((conhecido) => conhecido === papel) ?? 'secretaria'
}

function rotuloDoPapel(papel: string): string | undefined {
  return Object.hasOwn(ROTULO_DE_PAPEL, papel) ? ROTULO_DE_PAPEL[papel as Papel] : undefined
}

/** Só de quem não atende a nenhum pedido agora. */
export const comoEstaAgora = ({ status }: Pick<Ant, 'status'>): string | undefined =>
  ({ trabalhando: undefined, pausada: 'pausada', 'fora-do-expediente': 'fora do expediente' })[status]
