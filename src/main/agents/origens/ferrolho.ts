import { destinoConfirmado } from '#main/base/destinatario'
import type { HillMessage } from '#shared/mensagens'
import { juntarContatos } from './contato-do-conteudo'

/** Um por execução: diz para onde ainda pode sair o que ela leu, e só aperta. */
export type Ferrolho = {
  /** Vazio enquanto a execução não leu nada que restrinja; depois entra nas frases de recusa. */
  motivo: string
  /** A única conversa que ainda recebe envio; ausente ou vazia quer dizer nenhuma. */
  respostaAoChat?: string
  /** O arquivo recebido que abriu a execução, enquanto nada além dele a apertou. */
  arquivoRecebido?: string
  sistema?: true
  sistemaAlemDeArquivo?: true
  /** O que ela escreve pode repetir dado da empresa, e ao celular do gestor só chega assim. */
  aoCelular?: 'com-autenticador' | 'nunca'
  /** De que contato é o que ela escreve. Não prende envio nenhum: vai com os arquivos que ela faz. */
  contato?: string
  leuArquivoDeContato?: true
  /** Alguma leitura pode ter trazido o que um contato escreveu, mesmo sem se saber qual. */
  talvezDeContato?: true
  /** O que outra pessoa pode ter escrito, só na memória dela ou lido agora, mesmo que nenhum envio fique preso por isso. */
  deFora?: 'lembradas' | 'lidas'
  /** Ela leu um anexo do gestor que não é para os clientes. */
  anexoSoDele?: true
  /** O que ela leu além da agenda do gestor, e que não pode ir parar no convite de ninguém. */
  alemDaAgenda?: string
}

export type Leitura = {
  motivo: string
  /** A conversa que esta leitura ainda deixa receber; vazia quer dizer nenhuma. */
  liberaChat: string
  deSistema?: boolean | undefined
  soArquivoDaEmpresa?: boolean
  /** O gestor disse que é de todos, como preços e horários. */
  deTodos?: boolean
  arquivoRecebido?: string
  daAgenda?: boolean
  /** Com certeza não traz o que um contato escreveu: uma página da internet, por exemplo. */
  semContato?: boolean
}

export const ferrolhoAberto = (contato?: string): Ferrolho => ({ motivo: '', contato })

/** O que ela escrever daqui em diante também pode ser do mesmo contato, ou repetir as mesmas palavras. */
export function levarContato(
  ferrolho: Ferrolho,
  { contato, leuArquivoDeContato, talvezDeContato, deFora }: Partial<Ferrolho>,
): void {
  if (deFora) ferrolho.deFora = ferrolho.deFora === 'lidas' ? 'lidas' : deFora
  ferrolho.contato = juntarContatos(ferrolho.contato, contato)
  if (talvezDeContato) ferrolho.talvezDeContato = true
  if (leuArquivoDeContato) ferrolho.leuArquivoDeContato = true
}

/** Há na execução algo que não pode ficar na memória: o resumo dela entra no atendimento de qualquer contato. */
export const ficaForaDaMemoria = ({ motivo, leuArquivoDeContato }: Ferrolho): boolean =>
  motivo !== '' || leuArquivoDeContato === true

export type MarcasDeFora = Pick<
  HillMessage,
  'deFora' | 'deContato' | 'semContato' | 'semMemoria' | 'sobre' | 'citaContatos'
>

/** O que vai com o que ela escreve, para quem o reler. Se é memória, diz quem chama: depende de onde isso fica. */
export function marcasDeFora(ferrolho: Ferrolho | undefined, semMemoria: boolean | undefined): MarcasDeFora {
  const { motivo = '', contato, talvezDeContato, deFora } = ferrolho ?? {}
  const deContato = motivo !== '' || contato !== undefined
  return {
    ...((deFora || deContato) && { deFora: true }),
    ...(deContato && { deContato }),
    ...(ferrolho && !contato && !talvezDeContato && { semContato: true }),
    ...(semMemoria && { semMemoria }),
  }
}

/** Os recados e a conversa dele pelo WhatsApp só voltam a ele mesmo: ali, só o dado da empresa não é memória. */
export const marcasParaOGestor = (ferrolho?: Ferrolho): MarcasDeFora =>
  marcasDeFora(ferrolho, ferrolho?.sistema)

/** Para o que não prende envio nenhum; `alemDaAgenda` diz o que era, quando é assunto da empresa ou de um cliente. */
export function anotarLeitura(ferrolho: Ferrolho, alemDaAgenda?: string): void {
  ferrolho.deFora = 'lidas'
  if (alemDaAgenda) ferrolho.alemDaAgenda ??= alemDaAgenda
}

export function armarFerrolho(ferrolho: Ferrolho, leitura: Leitura): void {
  anotarLeitura(ferrolho, leitura.daAgenda ? undefined : leitura.motivo)
  if (!leitura.semContato) ferrolho.talvezDeContato = true
  const deSistema = leitura.deSistema === true
  if (deSistema) ferrolho.sistema = true
  if (deSistema && leitura.soArquivoDaEmpresa !== true) ferrolho.sistemaAlemDeArquivo = true
  if (deSistema && !leitura.deTodos) {
    const eDele = (leitura.soArquivoDaEmpresa || leitura.daAgenda) && ferrolho.aoCelular !== 'nunca'
    ferrolho.aoCelular = eDele ? 'com-autenticador' : 'nunca'
  }

  if (!ferrolho.motivo) {
    ferrolho.motivo = leitura.motivo
    ferrolho.respostaAoChat = leitura.liberaChat
    if (!deSistema && leitura.arquivoRecebido) ferrolho.arquivoRecebido = leitura.arquivoRecebido
    return
  }

  const antes = ferrolho.respostaAoChat ?? ''
  const continuaLiberada = destinoConfirmado(antes, leitura.liberaChat)
  const fechou = antes !== '' && !continuaLiberada
  if (!fechou && !deSistema) return

  ferrolho.motivo = leitura.motivo
  if (fechou) ferrolho.respostaAoChat = ''
  delete ferrolho.arquivoRecebido
}

type DeOutraExecucao = {
  trava: Ferrolho | undefined
  quem: string
  /** A conversa que ainda recebe o que veio de fora. */
  aberta?: string
  /** A do gestor, que ainda recebe o que saiu de um arquivo da empresa. */
  dele?: string
}

/** O que outra execução leu veio no que ela contou, e prende esta como se tivesse sido lido aqui. */
export function apertarComo(
  ferrolho: Ferrolho,
  { trava, quem, aberta = '', dele = '' }: DeOutraExecucao,
): void {
  if (!trava) return
  levarContato(ferrolho, trava)
  const { motivo, sistema, sistemaAlemDeArquivo, aoCelular } = trava
  if (!motivo) return
  const [deOnde, liberaChat] = sistemaAlemDeArquivo
    ? ['dos sistemas da empresa', '']
    : sistema
      ? ['de um arquivo da empresa', dele]
      : ['de fora', aberta]
  armarFerrolho(ferrolho, {
    motivo: `o que ${quem} leu ${deOnde}`,
    liberaChat,
    deSistema: sistema,
    soArquivoDaEmpresa: !sistemaAlemDeArquivo,
    deTodos: !aoCelular,
    // O que é de contato já veio por `levarContato`.
    semContato: true,
  })
}

export function ferrolhoLiberaPara(ferrolho: Ferrolho, para: string): boolean {
  return !ferrolho.motivo || destinoConfirmado(ferrolho.respostaAoChat ?? '', para)
}
