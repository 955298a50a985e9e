import { z } from 'zod'

// Quem só quer os tipos os lê em `decisoes.ts`: a página não carrega estas formas.

const sim = z.literal(true).optional()

const ARQUIVO = z.object({
  tipo: z.literal('arquivo'),
  caminho: z.string(),
  nome: z.string(),
  /** O conteúdo que ele pode abrir é o que sai. */
  retrato: z.string(),
  legenda: z.string().optional(),
  comDadoDaEmpresa: sim,
  /** O que um cliente ditou pode estar nele. */
  deUmCliente: sim,
})

const O_QUE_ESPERA = z.discriminatedUnion('tipo', [
  z.object({ tipo: z.literal('texto'), texto: z.string() }),
  ARQUIVO,
  z.object({ tipo: z.literal('ordem'), ordem: z.string() }),
])

const DESTINO = z.object({
  para: z.string(),
  slot: z.number(),
  /** O número inteiro e o nome; de um grupo, o nome inteiro. */
  nome: z.string(),
  /** Até quando ela tinha sido lida por quem lhe escreveu isto; ausente quando não tinha, e no texto que vai a várias. */
  leuAte: z.string().optional(),
  /** O id, em `emAberto`, de quem tem aqui a sua resposta. */
  responde: z.string().optional(),
  /** Ela diz que nada perguntou; ausente, diz o próprio texto. */
  soAvisa: z.boolean().optional(),
  /** Ele a desmarcou: nenhum sim dele vai a ela. */
  fora: sim,
  /**
   * Ausente enquanto espera por ele. `saindo`, achado assim ao abrir, quer dizer que ninguém sabe se chegou;
   * `ja-cuidou`, que ele respondeu à pessoa de outro jeito.
   */
  estado: z.enum(['saindo', 'saiu', 'incerto', 'nao-foi', 'ja-cuidou']).optional(),
  /** Por que não saiu da última vez. */
  falha: z.string().optional(),
})

/** O que uma Obrela quer mandar ou gravar, e que só o gestor solta. Fica na mensagem em que ele o lê. */
export const DECISAO = z.object({
  oQue: O_QUE_ESPERA,
  /** Quem recebe; ninguém, em uma ordem. */
  destinos: z.array(DESTINO),
  /** A outra pessoa que a fez escrever isto: o número e o nome. */
  porCausaDe: z.string().optional(),
  /** O texto pode ir ao celular dele, e ele responder de lá. */
  noCelular: sim,
  /** Nada do que ela tinha lido prende o que escreveu: relê-lo também não prende nada. */
  livre: sim,
  /** Com o sim, ela passa a avisá-los sozinha; ausente quando não é isso que a prende. */
  naoPerguntarMais: z.boolean().optional(),
  /** Quando quem a receberia, sozinho, escreveu pela última vez depois dela. */
  escreveuEm: z.string().optional(),
  /** O que houve, em uma frase; ausente enquanto espera por ele. */
  desfecho: z.string().optional(),
})
