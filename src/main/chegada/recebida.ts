import { randomUUID } from 'node:crypto'
import type { MensagemEscrita } from '#main/agents/entradas/whatsapp/mensagem'
import { semInvisiveis } from '#main/agents/terceiros/citacao'
import { ehGrupo } from '#main/base/chats'
import { cortar, umaLinha } from '#main/base/texto'
import { type EventoWhatsApp, FORMATOS, type Formato } from '#main/integrations/eventos-do-whatsapp'
import { store } from '#main/store/store'
import type { OpcaoDoMenu } from '#shared/atendimento'
import { vigiarLimpeza } from './limpezas'
import { quandoFoiEscrita } from './quando-foi-escrita'
import { horaDaChegada } from './vistas'

/** Uma mensagem a caminho das Obrelas. */
export type Recebida = MensagemEscrita & {
  evento: EventoWhatsApp
  idNoFeed: string
  chegouEm: string
  emGrupo: boolean
  /** Em um grupo, só quem chamou uma Obrela que estava trabalhando. */
  esperaResposta: boolean
  /** O chat de quem escreveu: em um grupo, o da pessoa; vazio quando o serviço não diz. */
  autor: string
  /** O nome de quem escreveu; em `de`, seguido de " (grupo)" quando foi em um. */
  quem: string
  de: string
  /** Pelo número do chat ou, em um grupo, pelo de quem escreveu. */
  doGestor: boolean
  /** A pergunta da empresa que ela pode responder, quando o menu a lê. */
  respondeA?: string | undefined
  /** A do menu que ela escolheu, ou em que ele já estava. */
  opcao?: OpcaoDoMenu | null
  /** Depois de ela chegar, o que veio por este número foi apagado, ou o aplicativo começou a fechar. */
  foiLimpa(): boolean
}

/** O do próprio WhatsApp: nenhuma mensagem que um celular manda é cortada. */
const TETO_DO_TEXTO = 65_536
const TETO_DO_NOME = 120

export function lerRecebida(evento: EventoWhatsApp): Recebida {
  const { from: chatId, slot, participant = '' } = evento
  const emGrupo = ehGrupo(chatId)
  const autor = emGrupo ? participant : chatId
  const quem = nomeDeQuemEscreveu(evento)
  const doGestor = ehOGestor(autor)
  const chegouEm = horaDaChegada(evento)
  return {
    chatId,
    slot,
    evento,
    idNoFeed: randomUUID(),
    chegouEm,
    escritaEm: quandoFoiEscrita(evento, chegouEm),
    emGrupo,
    esperaResposta: !emGrupo && !doGestor,
    autor,
    quem,
    de: emGrupo ? `${quem} (grupo)` : quem,
    doGestor,
    texto: textoQueCabe(evento.body),
    tipo: formatoLegivel(evento),
    encaminhada: evento.encaminhada,
    nomeDaMidia: evento.midiaNome,
    foiLimpa: vigiarLimpeza(slot),
  }
}

export function textoQueCabe(texto: string): string {
  if (texto.length > TETO_DO_TEXTO) console.warn(`[whatsapp] cortei um texto de ${texto.length} caracteres`)
  return cortar(texto, TETO_DO_TEXTO)
}

export function formatoLegivel({
  tipo = 'chat',
  temMidia,
}: Pick<EventoWhatsApp, 'tipo' | 'temMidia'>): Formato | undefined {
  if (!temMidia && tipo === 'chat') return undefined
  return FORMATOS.get(tipo.toLowerCase()) ?? 'arquivo'
}

export const ehAudio = (evento: EventoWhatsApp): boolean => formatoLegivel(evento) === 'áudio'

/** Sem os invisíveis: com eles um nome some da tela, ou inverte o que vem depois dele. */
function nomeDeQuemEscreveu({ notifyName = '', participant, from }: EventoWhatsApp): string {
  const [numero] = (participant ?? from).split('@')
  return umaLinha(semInvisiveis(notifyName), TETO_DO_NOME) || umaLinha(numero, TETO_DO_NOME)
}

function ehOGestor(chatId: string): boolean {
  try {
    return store.ehONumeroDoGestor(chatId)
  } catch (erro) {
    console.error('[recebido] não consegui saber se é o gestor; tratando como terceiro:', erro)
    return false
  }
}
