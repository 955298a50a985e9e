import type { AcessoEfetivo } from '#main/agents/guarda/acesso'
import { type OrigemDaExecucao, PODERES } from '#main/agents/origens/origem-da-execucao'
import type {
  Colonia,
  DetalhesDaExecucao,
  EscopoDaOpcao,
  GanchosDaExecucao,
} from '#main/agents/runtime/contratos'
import { navegacaoLigada } from '#main/navegador/navegacao'

/** O que decide quais ferramentas uma execução tem; o prompt dela é escrito com os mesmos fatos. */
export type FatosDaExecucao = {
  origem: OrigemDaExecucao
  /** O retrato do começo da execução; as chamadas perguntam de novo. */
  acesso: AcessoEfetivo
  /** Só na execução de uma opção do menu de atendimento. */
  escopo?: EscopoDaOpcao | undefined
  /** O número da empresa por onde sai todo envio desta execução. */
  slotDaExecucao: number
  /** Aquele em que o pedido chegou, e por onde se pergunta o código ao gestor. */
  slotDaChegada: number
  /** O chat que esta execução responde; vazio quando ela não responde nenhum. */
  chatDaExecucao: string
  chatEhDoGestor: boolean
  /** O estranho a quem a execução serve, mesmo por meio de uma colega: ela não vê a conversa de mais ninguém. */
  contatoServido: string | undefined
  /** Ela serve a um pedido dele pelo WhatsApp, mesmo por meio de uma colega. */
  pelaLinhaDoGestor: boolean
  /** O chat dele, quando a mensagem é dele e o autenticador está ligado; senão, vazio. */
  gestorNoWhatsApp: string
  /** A vez dele no Obreleiro, a única em que se pede uma senha; fora dela, vazio. */
  turnoDoGestor: string
  /** Ele está no Talvim, na frente da tela. */
  gestorPresente: boolean
  /** Pelo WhatsApp, ele confirma por código o que só ele decide: uma ordem, um envio, um cancelamento. */
  ordemComToken: boolean
  /** Ela pode reabrir o que ele mandou pelo WhatsApp. */
  oQueEleMandou: boolean
  /** O arquivo que ele mandou com esta mesma mensagem; senão, vazio. */
  arquivoQueChegou: string
  /** No começo da execução; cada leitura pergunta de novo. */
  navegacaoLigada: boolean
}

type Servicos = {
  colonia: Pick<Colonia, 'pedirTokenDoGestor'>
  ganchos: Pick<GanchosDaExecucao, 'abrirOQueOGestorMandou'>
}

/** Uma vez por execução: o prompt e as ferramentas recebem o mesmo resultado. */
export function fatosDaExecucao(
  acesso: AcessoEfetivo,
  origem: OrigemDaExecucao,
  detalhes: DetalhesDaExecucao,
  { colonia, ganchos }: Servicos,
): FatosDaExecucao {
  const { escopo, slot = 0, chatId = '', ehDoGestor = false, semHumano = false } = detalhes
  const gestorNoWhatsApp = detalhes.gestorNoWhatsApp ?? ''
  return {
    origem,
    acesso,
    escopo,
    slotDaExecucao: slot,
    slotDaChegada: detalhes.slotDaChegada ?? slot,
    chatDaExecucao: chatId,
    chatEhDoGestor: ehDoGestor,
    contatoServido: contatoServido(origem, detalhes),
    pelaLinhaDoGestor: pelaLinhaDoGestor(origem, detalhes),
    gestorNoWhatsApp,
    turnoDoGestor: detalhes.turno ?? '',
    gestorPresente: PODERES[origem].comoGestor && !semHumano,
    ordemComToken:
      PODERES[origem].gestorPeloNumero && gestorNoWhatsApp !== '' && !!colonia.pedirTokenDoGestor,
    oQueEleMandou: !!ganchos.abrirOQueOGestorMandou,
    arquivoQueChegou: ehDoGestor ? (detalhes.arquivoQueChegou ?? '').trim() : '',
    navegacaoLigada: navegacaoLigada(),
  }
}

function contatoServido(
  origem: OrigemDaExecucao,
  { ehDoGestor, chatId = '', contatoDeQuemChamou }: DetalhesDaExecucao,
): string | undefined {
  return {
    todas: undefined,
    'so-a-sua': ehDoGestor ? undefined : chatId,
    'as-de-quem-chamou': contatoDeQuemChamou,
  }[PODERES[origem].veConversas]
}

export const pelaLinhaDoGestor = (origem: OrigemDaExecucao, detalhes: DetalhesDaExecucao): boolean =>
  (PODERES[origem].gestorPeloNumero ? detalhes.ehDoGestor : detalhes.linhaDoGestorDeQuemChamou) === true
