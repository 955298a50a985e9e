import { PREFIXO_MCP } from '#main/agents/guarda/concessoes'
import { campoDeTexto } from '#main/agents/guarda/entrada-da-ferramenta'
import { ehRespostaGuardada } from '#main/agents/guarda/respostas-guardadas'
import { type Ferrolho, leu } from '#main/agents/origens/ferrolho'
import { contatoServido, type Servido } from '#main/agents/origens/servido'
import type { Conversa } from '#main/base/conversa'
import { chaveTexto, dentroDe, nomeDoArquivo } from '#main/caminhos/caminhos'
import type { OQueEspera } from '#shared/decisoes'
import { pdfDoHtml } from '#shared/entregas'
import type { ArquivoEntregue, SobreQuem } from '#shared/mensagens'

export type Escrita = {
  arquivo: string
  copia: string | null
  /** Sem cópia, porque nada do que estava ali saiu. */
  soCresceu?: boolean
}

/** Sem `desfecho`, a ferramenta ainda não respondeu: o arquivo pode ter mudado ou não. */
type EscritaAutorizada = Escrita & { desfecho?: 'gravada' | 'falhou' }

export type AcaoNaAgenda = 'criou' | 'alterou' | 'cancelou'

export type AlvoDaMudanca =
  | { oQue: 'compromisso' | 'banco' | 'sistema' | 'colega'; nome: string }
  /** Uma mensagem ou um arquivo pelo WhatsApp. */
  | { oQue: 'envio' }

/** O que mudou fora dos arquivos e dos envios confirmados; quem faz a mudança é que conta, depois dela feita. */
export type Efeito =
  | { tipo: 'agenda'; acao: AcaoNaAgenda; titulo: string; quando: string }
  | { tipo: 'ordem'; ordem: string }
  | { tipo: 'passe' | 'grupo-guardado' | 'grupo-largado' }
  | ({ tipo: 'mudanca-sem-confirmacao' } & AlvoDaMudanca)
  | { tipo: 'dados' | 'cadastro'; lugar: string }

/** O que só quem escreve sabe: o id da espera que o texto termina, e se ele só avisa. Sem isto, diz o próprio texto. */
export type SobreOTexto = { responde?: string | undefined; soAvisa?: boolean | undefined }

/**
 * O que ela quis mandar ou gravar, e que só sai com o gestor; `para` falta em uma ordem. `trava` é o que ela já tinha
 * lido ao escrever: o que leu depois não está ali. `leuAte` é até quando leu quem a recebe.
 */
export type PedidoDeDecisao = SobreOTexto & {
  oQue: OQueEspera
  para?: Conversa
  trava?: Ferrolho
  leuAte?: string
}

/** `recusa`: a guarda é que não deixou. */
export type FalhaDaFerramenta = { erro: string; recusa: string | undefined }

export type EnvioSemSucesso = 'barrado' | 'sem-confirmacao' | 'ja-respondido'

/** O que uma execução fez de verdade. Nada aqui vem do que o modelo diz que fez. */
export type Coleta = {
  servido: Servido
  /** O que a tentativa anterior do mesmo pedido já tinha feito, em frases. */
  antes: readonly string[]
  /** Antes disto ela não pode ter feito nada. */
  modeloRespondeu?: true
  /** A última do modelo, por id: em uma só, ele pede várias ferramentas sem ter lido a resposta de nenhuma. */
  fala?: string
  /** O da execução, depois que ela o tem. */
  ferrolho?: Ferrolho
  lidos: Set<string>
  buscas: Set<string>
  escritasAutorizadas: Map<string, EscritaAutorizada>
  /** Pelo caminho em minúsculas. */
  escritos: Map<string, Escrita>
  /** PDFs, imagens e artes que o aplicativo montou a pedido dela. */
  gerados: Set<string>
  web: Set<string>
  whatsapp: Set<string>
  /** A pedido do gestor, o que saiu na hora. */
  escreveu: PedidoDeDecisao[]
  /** O que ela escreveu à própria conversa da execução. */
  ditoAoChat: string[]
  /** O último, pelo WhatsApp. */
  envioSemSucesso?: EnvioSemSucesso
  porQueBarrado?: string
  /** O ferrolho segurou o que ela quis responder à própria conversa da execução. */
  respostaPresa?: true
  /** O que espera o gestor decidir. */
  aDecidir: PedidoDeDecisao[]
  /** Por "<nome> → <destino>". */
  arquivosEnviados: Map<string, { nome: string; destino: string }>
  efeitos: Efeito[]
  colegas: Set<string>
  /** Toda resposta das ferramentas de sistemas, recusas também. */
  conexoes: string[]
  /** O que entrou na medição de consumo, recusas também. */
  medidas: number
  consultas: number
  /** Ao menos um disse algo, ainda que não tenha achado nada. */
  respondeuUmSistema: boolean
  /** Ela terminou uma tarefa agendada sem nada a dizer ao gestor. */
  nadaAContar?: true
  /** O que a guarda disse a cada uso que negou. */
  negados: Map<string, string>
  /** A primeira falha de cada ferramenta. */
  falhas: Map<string, FalhaDaFerramenta>
}

/** Até o nome do arquivo que ela fez pode ser o de quem lhe escreveu. */
export const sobreQuem = (coleta: Coleta): SobreQuem =>
  contatoServido(coleta) || (coleta.ferrolho && leu(coleta.ferrolho, 'arquivo-de-contato'))
    ? 'contato'
    : 'ninguem'

export const novaColeta = (servido: Servido, antes: readonly string[] = []): Coleta => ({
  servido,
  antes,
  lidos: new Set(),
  buscas: new Set(),
  escritasAutorizadas: new Map(),
  escritos: new Map(),
  gerados: new Set(),
  web: new Set(),
  whatsapp: new Set(),
  escreveu: [],
  ditoAoChat: [],
  aDecidir: [],
  arquivosEnviados: new Map(),
  efeitos: [],
  colegas: new Set(),
  conexoes: [],
  medidas: 0,
  consultas: 0,
  respondeuUmSistema: false,
  negados: new Map(),
  falhas: new Map(),
})

/** Um uso cuja resposta voltou sem erro. Uma recusa nossa também volta assim, e por isso não conta efeito. */
export function coletarUso(coleta: Coleta, usoId: string, ferramenta: string, entrada: unknown): void {
  const campo = (...nomes: string[]) => campoDeTexto(entrada, ...nomes)
  const entreAspas = (nome: string) => `"${campo(nome)}"`
  const conexao = (nome: string, comNome: string, semNome: string) =>
    coleta.conexoes.push(campo(nome) ? `${comNome} ${entreAspas(nome)}` : semNome)

  switch (ferramenta.replace(PREFIXO_MCP, '')) {
    case 'Read':
    case 'NotebookRead':
      // O resto de uma resposta que ela já tinha recebido não é um arquivo que ela abriu.
      if (!ehRespostaGuardada(campo('file_path')))
        acrescentar(coleta.lidos, campo('file_path', 'notebook_path'))
      break
    case 'Glob':
    case 'Grep':
      acrescentar(coleta.buscas, campo('pattern') && entreAspas('pattern') + emPasta(campo('path')))
      break
    case 'procurar_arquivo':
      acrescentar(coleta.buscas, campo('padrao') && entreAspas('padrao') + emPasta(campo('pasta')))
      break
    case 'Write':
    case 'Edit':
    case 'MultiEdit':
    case 'NotebookEdit':
      coletarEscrita(coleta, usoId, campo('file_path', 'notebook_path'))
      break
    case 'WebSearch':
      acrescentar(coleta.web, campo('query') && `pesquisou ${entreAspas('query')}`)
      break
    case 'WebFetch':
      acrescentar(coleta.web, campo('url'))
      break
    case 'consultar_banco':
      conexao('consulta', 'consulta', 'consulta sem nome')
      break
    case 'consultar_banco_livre':
      conexao('banco', 'SQL livre no banco', 'SQL livre sem banco')
      break
    case 'ler_planilha':
      conexao('planilha', 'planilha', 'planilha sem nome')
      break
    case 'chamar_api':
      conexao('endpoint', 'integração', 'integração sem nome')
      break
  }
}

/** Um uso cuja resposta voltou com erro. */
export function coletarFalha(coleta: Coleta, usoId: string, ferramenta: string, erro: string): void {
  const autorizada = coleta.escritasAutorizadas.get(usoId)
  if (autorizada) autorizada.desfecho = 'falhou'
  if (!coleta.falhas.has(ferramenta))
    coleta.falhas.set(ferramenta, { erro, recusa: coleta.negados.get(usoId) })
}

/** Ela só recebeu recusas e falhas. */
export const nenhumSistemaRespondeu = ({ medidas, respondeuUmSistema }: Coleta): boolean =>
  medidas > 0 && !respondeuUmSistema

/** Uma chamada a um sistema da empresa, com qualquer desfecho. `mudouEm` diz onde ela mudou dados. */
export function coletarConexao(coleta: Coleta, respondeu: boolean, mudouEm = ''): void {
  coleta.medidas++
  if (!respondeu) return
  if (mudouEm) coleta.efeitos.push({ tipo: 'dados', lugar: mudouEm })
  else coleta.consultas++
}

/** Os arquivos que ficaram nas pastas de entrega dela, cada um uma vez. O HTML que virou PDF é só o rascunho dele. */
export function entreguesNaExecucao(coleta: Coleta, pastasEntrega: readonly string[]): ArquivoEntregue[] {
  const bases = pastasEntrega.map((pasta) => chaveTexto(pasta))
  const chavesDosGerados = new Set([...coleta.gerados].map((arquivo) => chaveTexto(arquivo)))
  const entregues = new Map<string, ArquivoEntregue>()
  const gerados = [...coleta.gerados].map((arquivo): Escrita => ({ arquivo, copia: null }))
  for (const { arquivo, copia, soCresceu } of [...coleta.escritos.values(), ...gerados]) {
    const chave = chaveTexto(arquivo)
    if (entregues.has(chave) || !bases.some((base) => dentroDe(chave, base))) continue
    const pdf = pdfDoHtml(chave)
    if (pdf && chavesDosGerados.has(pdf)) continue
    const operacao = copia || soCresceu ? 'atualizado' : 'criado'
    entregues.set(chave, { caminho: arquivo, nome: nomeDoArquivo(arquivo), operacao })
  }
  return [...entregues.values()]
}

/** A primeira gravação de um arquivo vence: é dela a cópia do original. */
function coletarEscrita(coleta: Coleta, usoId: string, pedido: string): void {
  const autorizada = coleta.escritasAutorizadas.get(usoId)
  if (autorizada) autorizada.desfecho = 'gravada'
  anotarEscrita(coleta, { arquivo: autorizada?.arquivo ?? pedido, copia: autorizada?.copia ?? null })
}

export function anotarEscrita({ escritos }: Coleta, escrita: Escrita): void {
  const chave = escrita.arquivo.toLowerCase()
  if (chave && !escritos.has(chave)) escritos.set(chave, escrita)
}

function acrescentar(lista: Set<string>, item: string): void {
  if (item) lista.add(item)
}

const emPasta = (pasta: string): string => (pasta ? ` em ${pasta}` : '')
