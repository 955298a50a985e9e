import { destinoConfirmado } from '#main/base/destinatario'
import type { HillMessage, OQueElaLeu } from '#shared/mensagens'
import { DE_ALGUM_CONTATO, juntarContatos, SO_DO_GESTOR } from './contato-do-conteudo'
import { type ClasseDeOrigem, fechaAosContatos, ORDEM, type Origem } from './origens'
import { conversaNaMarca } from './registro-de-origens'

/**
 * Um por execução: a lista do que ela leu, que só cresce. Nada se decide ao ler: cada pergunta olha a lista inteira, e a
 * leitura mais estrita vence.
 */
export type Ferrolho = {
  /** A conversa que espera a resposta, mesmo por meio de uma colega; vazia quando não há nenhuma. */
  readonly chat: string
  /** Em `PERGUNTAS.responde`, o mais estrito que ainda chega a ela. */
  readonly recebe: (typeof PERGUNTAS)['responde'][number]
  leituras: readonly Leitura[]
}

export type Leitura = {
  especie: Especie
  /** Como as recusas a chamam. */
  nome?: string
  /** O contato que contou aquilo, como nas marcas dos arquivos. */
  de?: string | undefined
  /** A chave do que chegou pelo WhatsApp. */
  arquivo?: string
}

/** O que se pergunta da lista, e as respostas, da mais branda para a mais estrita. */
export const PERGUNTAS = {
  /** Quem ainda recebe o que ela escreve: quem espera por isso, o gestor com o autenticador, o celular que ele agendou. */
  responde: ['aqui', 'com-autenticador', 'so-o-agendado'],
  /** O que os arquivos que ela fizer levam dali. */
  classe: ORDEM,
  /** Como o que ela escreve pode ir ao celular do gestor. */
  aoCelular: ['com-autenticador', 'nunca'],
  /** `so-com-ele`: quem serve a um contato não o relê, nem pelo resumo. */
  memoria: ['so-com-ele', 'fora'],
  /** Onde estão as palavras de outra pessoa, que podem falar por ela. */
  palavras: ['lembradas', 'lidas'],
  /** Um cliente, um grupo ou uma página pode pedir algo ali. */
  pede: [true],
  /** Os convidados de um compromisso não podem ler isto. */
  foraDoConvite: [true],
  /** Pode trazer o telefone de um contato. */
  citaContato: [true],
} as const
type Pergunta = keyof typeof PERGUNTAS
/** Do que falta em uma linha, aquela leitura não muda nada. */
type Sentido = { [P in Pergunta]?: (typeof PERGUNTAS)[P][number] | undefined }

const PRENDE = { memoria: 'fora', palavras: 'lidas', foraDoConvite: true } as const
const DE_FORA = { ...PRENDE, responde: 'aqui', classe: 'externo', pede: true } as const
const DE_ARQUIVO = {
  ...PRENDE,
  responde: 'com-autenticador',
  classe: 'arquivo-da-empresa',
  aoCelular: 'com-autenticador',
} as const
const DE_SISTEMA = {
  ...PRENDE,
  responde: 'so-o-agendado',
  classe: 'sistema-alem-de-arquivo',
  aoCelular: 'nunca',
  citaContato: true,
} as const

const SENTIDOS = {
  /** O que ela já sabia ao começar, e pode repetir outra pessoa. */
  lembranca: { palavras: 'lembradas' },
  /** O nome de um arquivo, ou o que o gestor anexou neste pedido. */
  'de-passagem': { palavras: 'lidas' },
  /** O que ele encaminhou, ou tinha anexado em outro pedido, e o compromisso que outro organiza. */
  'de-outra-pessoa': { palavras: 'lidas', pede: true },
  /** Um nome de grupo, um resultado de pesquisa: quem os escolhe quer que ela os repita aos clientes. */
  'de-um-estranho': { palavras: 'lidas', pede: true, memoria: 'so-com-ele' },
  'mensagens-do-whatsapp': { palavras: 'lidas', pede: true, foraDoConvite: true },
  'arquivo-de-contato': { palavras: 'lidas', pede: true, memoria: 'fora' },
  /** O gestor o anexou, e não para os clientes. */
  'anexo-so-dele': { palavras: 'lidas', memoria: 'so-com-ele', foraDoConvite: true },
  'compromisso-com-dados': { palavras: 'lidas', foraDoConvite: true },
  /** Sem ter lido nada, ela ainda pode repetir o que lembra dos clientes. */
  'resposta-de-colega': { foraDoConvite: true },
  pagina: DE_FORA,
  /** Um áudio, um arquivo, o histórico de um grupo, ou o que ela fez com isso para a mesma conversa. */
  'dito-nesta-conversa': { ...DE_FORA, citaContato: true },
  'arquivo-de-outra-conversa': { ...DE_FORA, responde: 'com-autenticador', citaContato: true },
  'arquivo-da-empresa': DE_ARQUIVO,
  'arquivo-com-dados': { ...DE_ARQUIVO, citaContato: true },
  sistema: DE_SISTEMA,
  /**
   * O gestor disse que todos podem saber, como preços e horários: nada a prende. Um preço muda, e por isso ela o lê de novo
   * em vez de lembrar; e quem preenche a lista pode ser outra pessoa.
   */
  'de-todos': { palavras: 'lembradas', memoria: 'fora' },
  agenda: { ...DE_SISTEMA, aoCelular: 'com-autenticador', palavras: undefined, foraDoConvite: undefined },
} satisfies Record<string, Sentido>

type Especie = keyof typeof SENTIDOS
export const ESPECIES = Object.keys(SENTIDOS) as Especie[]

export function anotarLeitura(ferrolho: Ferrolho, leitura: Leitura): void {
  ferrolho.leituras = [...ferrolho.leituras, leitura]
}

const DE_ONDE: Record<ClasseDeOrigem, string> = {
  limpo: 'de fora',
  externo: 'de fora',
  'arquivo-da-empresa': 'de um arquivo da empresa',
  'sistema-alem-de-arquivo': 'dos sistemas da empresa',
}

/** O que outra execução leu veio no que ela contou, e vale como se tivesse sido lido aqui. */
export function anotarOQueLeu(quem: string, dela: Ferrolho | undefined, ferrolho: Ferrolho): void {
  // A colega já começa com o que esta tinha lido.
  const novas = dela?.leituras.filter((leitura) => !ferrolho.leituras.includes(leitura)) ?? []
  const nome = `o que ${quem} leu ${DE_ONDE[oMaisEstrito({ leituras: novas }, 'classe') ?? 'limpo']}`
  for (const leitura of novas) anotarLeitura(ferrolho, { ...leitura, nome })
}

export function oMaisEstrito<P extends Pergunta>(
  { leituras }: Pick<Ferrolho, 'leituras'>,
  pergunta: P,
): Sentido[P] {
  const escala: readonly unknown[] = PERGUNTAS[pergunta]
  const respostas = leituras.map(({ especie }): Sentido[P] => sentidoDe(especie)[pergunta])
  return respostas.reduce<Sentido[P]>((a, b) => (escala.indexOf(b) > escala.indexOf(a) ? b : a), undefined)
}

const sentidoDe = (especie: Especie): Sentido => SENTIDOS[especie]

export const leu = ({ leituras }: Ferrolho, especie: Especie): boolean =>
  leituras.some((leitura) => leitura.especie === especie)

export const ferrolhoLiberaPara = (ferrolho: Ferrolho, para: string): boolean =>
  ferrolho.leituras.every((leitura) => liberaPara(leitura, ferrolho, para))

function liberaPara({ especie }: Leitura, { chat, recebe }: Ferrolho, para: string): boolean {
  const { responde } = sentidoDe(especie)
  const escala = PERGUNTAS.responde
  return !responde || (escala.indexOf(responde) <= escala.indexOf(recebe) && destinoConfirmado(chat, para))
}

/** Como a recusa de um envio chama o que ela leu; vazio enquanto nada a prende. */
export function oQuePrende(ferrolho: Ferrolho): string {
  const prendem = asQuePrendem(ferrolho)
  const fechou = prendem.find((leitura) => !liberaPara(leitura, ferrolho, ferrolho.chat))
  const maisForte = prendem.findLast((uma) => uma === fechou || leuDaEmpresa({ leituras: [uma] }))
  return (maisForte ?? prendem[0])?.nome ?? ''
}

/** A execução começou por este arquivo, e nada além dele a apertou. */
export const soLeuEste = (ferrolho: Ferrolho, arquivo: string): boolean =>
  asQuePrendem(ferrolho)[0]?.arquivo === arquivo &&
  ferrolhoLiberaPara(ferrolho, ferrolho.chat) &&
  !leuDaEmpresa(ferrolho)

const asQuePrendem = ({ leituras }: Ferrolho): Leitura[] =>
  leituras.filter(({ especie }) => sentidoDe(especie).responde)

export const leuDaEmpresa = (ferrolho: Pick<Ferrolho, 'leituras'>): boolean =>
  fechaAosContatos(oMaisEstrito(ferrolho, 'classe') ?? 'limpo')

/** Como a recusa de mudar um compromisso com convidados chama o que ela leu; ausente, nada a impede. */
export function foraDoConvite({ leituras }: Ferrolho): string | undefined {
  const lida = leituras.find(({ especie }) => sentidoDe(especie).foraDoConvite)
  return lida && (lida.nome ?? 'o que não é para eles')
}

/** De quem é o que ela escreve; ausente, da empresa. */
export const contatoDoQueLeu = ({ leituras }: Ferrolho): string | undefined =>
  leituras.map(({ de }) => de).reduce(juntarContatos, undefined)

/** O resumo da memória entra no atendimento de qualquer contato. */
export const ficaForaDaMemoria = (ferrolho: Ferrolho): boolean => oMaisEstrito(ferrolho, 'memoria') === 'fora'

/** A dos arquivos que ela fizer. */
export function origemDoFerrolho(ferrolho: Ferrolho): Origem {
  const classe = oMaisEstrito(ferrolho, 'classe') ?? 'limpo'
  // Com o autenticador desligado depois, o que outra conversa trouxe continua preso.
  const volta = classe === 'externo' && oMaisEstrito(ferrolho, 'responde') === 'aqui'
  return { classe, chat: volta ? conversaNaMarca(ferrolho.chat) : '', contato: contatoDoQueLeu(ferrolho) }
}

export type MarcasDeFora = Pick<
  HillMessage,
  | 'deFora'
  | 'deContato'
  | 'semContato'
  | 'deConexao'
  | 'leu'
  | 'semMemoria'
  | 'sobre'
  | 'espera'
  | 'citaContatos'
>

/** O que vai com o que ela escreve, para quem o reler. Se é memória, diz quem chama: depende de onde isso fica. */
export function marcasDeFora(ferrolho: Ferrolho | undefined, semMemoria: boolean | undefined): MarcasDeFora {
  if (!ferrolho) return { ...(semMemoria && { semMemoria }) }
  const contato = contatoDoQueLeu(ferrolho)
  const deContato = !!contato || oMaisEstrito(ferrolho, 'classe') !== undefined
  return {
    ...((deContato || oMaisEstrito(ferrolho, 'palavras')) && { deFora: true }),
    ...(deContato && { deContato }),
    ...(!contato && !oMaisEstrito(ferrolho, 'citaContato') && { semContato: true }),
    ...(oMaisEstrito(ferrolho, 'memoria') === 'so-com-ele' && { deConexao: true }),
    leu: oQueLeu(ferrolho),
    ...(semMemoria && { semMemoria }),
  }
}

function oQueLeu(ferrolho: Ferrolho): OQueElaLeu {
  const contato = contatoDoQueLeu(ferrolho)
  return {
    especies: [...new Set(ferrolho.leituras.map(({ especie }) => especie))],
    ...(contato && { de: contato === SO_DO_GESTOR ? SO_DO_GESTOR : DE_ALGUM_CONTATO }),
  }
}

/** Reler o que ela disse é ler de novo aquilo de que saiu. Ausente, já não se sabe o que foi, e ela não o relê. */
export function leiturasDoQueDisse({ leu }: Pick<HillMessage, 'leu'>): Leitura[] | undefined {
  const especies = ESPECIES.filter((especie) => leu?.especies.includes(especie))
  if (!leu || especies.length < leu.especies.length) return undefined
  // Ao atendê-lo, as palavras do contato eram o próprio pedido.
  if (leu.de === DE_ALGUM_CONTATO) especies.push('mensagens-do-whatsapp')
  return especies.map((especie) => ({
    // A conversa de agora pode ser outra.
    especie: especie === 'dito-nesta-conversa' ? 'arquivo-de-outra-conversa' : especie,
    nome: 'algo que eu tinha dito antes',
    de: leu.de,
  }))
}

/** Os recados e a conversa dele pelo WhatsApp só voltam a ele mesmo: ali, só o dado da empresa não é memória. */
export const marcasParaOGestor = (ferrolho?: Ferrolho): MarcasDeFora =>
  marcasDeFora(ferrolho, ferrolho && leuDaEmpresa(ferrolho))
