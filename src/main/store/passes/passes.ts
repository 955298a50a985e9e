import { chaveDeChat, dataLegivel, expirou, horaMais } from '#main/base/chats'
import { apara, ehRegistro, numeroNaFaixa, umaLinha } from '#main/base/texto'
import { comDesconhecidos } from '#main/store/estado/conserto'
import type { Mapa } from '#main/store/estado/estado'
import { type ConfigAtendimento, FAIXA_MINUTOS_HUMANO } from '#shared/atendimento'
import type { Completo } from '#shared/campos'
import { fimNoHorario } from '#shared/expediente'
import { SLOT_PADRAO } from '#shared/numeros'
import type { PasseParaHumano, QuemPediu } from '#shared/passes'
import { CAMINHOS } from '#shared/telas'

const PRAZO_ATENDIMENTO_HUMANO_MS = 6 * 60 * 60_000
const TETO_CARACTERES_MOTIVO = 120
const TETO_CARACTERES_NOME = 120

/** `origem` "piloto" só vem do portão do piloto, que pede em nome do gestor. */
export type PedidoDePasse = {
  por?: string
  obrelaId?: string
  motivo?: string
  /** No lugar da frase de sempre: o menu diz por que a passou. */
  noRelatorio?: string | undefined
  /** Ausente, é o número em que o contato escreveu por último. */
  slot?: number
  origem?: string
}

type Inicio = Pick<PasseParaHumano, 'desde' | 'soNoHorario'>
/** Sem um horário das pessoas, o prazo corre o tempo todo. */
export type Prazo = { ms: number; horario: ConfigAtendimento['horarioHumano'] | null }

/** Lido a cada uso: mudar o ajuste muda na hora o prazo de todo passe vivo. */
export function prazoDoPasse(atendimento: ConfigAtendimento | null): number {
  const padrao = PRAZO_ATENDIMENTO_HUMANO_MS / 60_000
  return numeroNaFaixa(atendimento?.minutosComHumano, FAIXA_MINUTOS_HUMANO, padrao) * 60_000
}

export function passeVenceu(passe: PasseParaHumano, agora: number, prazo: Prazo): boolean {
  return expirou(passe.desde, agora, quantoDura(passe, prazo))
}

const quandoVolta = (passe: Inicio, prazo: Prazo): string => horaMais(passe.desde, quantoDura(passe, prazo))

function quantoDura({ desde, soNoHorario }: Inicio, { ms, horario }: Prazo): number {
  if (!soNoHorario || !horario) return ms
  const inicio = Date.parse(desde)
  return fimNoHorario(horario, inicio, ms) - inicio
}

/** O relógio do computador voltou: o passe que só começaria adiante começa agora, e dura no máximo o de sempre. */
export function comecadoAteAgora(passe: PasseParaHumano, agora: number, prazo: Prazo): PasseParaHumano {
  if (Date.parse(passe.desde) <= agora) return passe
  const desde = new Date(agora).toISOString()
  return { ...passe, desde, devolveEm: quandoVolta({ ...passe, desde }, prazo) }
}

export function passesVencidos(
  passes: Mapa<PasseParaHumano>,
  agora: number,
  prazo: Prazo,
): PasseParaHumano[] {
  return Object.values(passes).filter((passe) => passeVenceu(passe, agora, prazo))
}

export function passesVivos(passes: Mapa<PasseParaHumano>, agora: number, prazo: Prazo): PasseParaHumano[] {
  return (
    Object.values(passes)
      .filter((passe) => !passeVenceu(passe, agora, prazo))
      .sort((a, b) => Date.parse(a.desde) - Date.parse(b.desde))
      // O horário da equipe pode ter mudado depois que ele foi gravado.
      .map((passe) => ({ ...passe, devolveEm: quandoVolta(passe, prazo) }))
  )
}

/** O passe do disco como ele tem de ser; `null` o tira, em vez de prender a conversa para sempre. */
export function sanearPasse(chave: string, bruto: unknown, prazo: Prazo): PasseParaHumano | null {
  const chat = chaveDeChat(chave)
  if (!chat || !ehRegistro(bruto)) return null
  const desde = dataLegivel(bruto.desde)
  if (apara(bruto.chatId).toLowerCase() !== chat || !desde) return null
  return comDesconhecidos(montarPasse(chat, desde, prazo, bruto), bruto)
}

export function montarPasse(
  chatId: string,
  desde: string,
  prazo: Prazo,
  pedido: Partial<Record<keyof PasseParaHumano, unknown>>,
): Completo<PasseParaHumano> {
  const soNoHorario = pedido.soNoHorario === true || undefined
  return {
    chatId,
    desde,
    devolveEm: quandoVolta({ desde, soNoHorario }, prazo),
    soNoHorario,
    // Quem pediu sem se dizer gestor fica com a leitura de menos direitos.
    por: pedido.por === 'gestor' ? 'gestor' : 'obrela',
    obrelaId: apara(pedido.obrelaId) || undefined,
    motivo: umaLinha(pedido.motivo, TETO_CARACTERES_MOTIVO) || undefined,
    nome: umaLinha(pedido.nome, TETO_CARACTERES_NOME) || undefined,
    escreveuEm: dataLegivel(pedido.escreveuEm) || undefined,
    origem: pedido.origem === 'piloto' ? 'piloto' : undefined,
    slot: Number.isInteger(pedido.slot) ? Number(pedido.slot) : SLOT_PADRAO,
  }
}

/** Até ele voltar, com as noites e os domingos que ficarem no meio. */
export const horasDoPasse = (passe: Inicio, prazo: Prazo): number =>
  Math.max(1, Math.round(quantoDura(passe, prazo) / 3_600_000))

export const NINGUEM_DISSE = 'A conversa esteve com uma pessoa da empresa, e ninguém disse que respondeu.'

/** Os relatórios contam só o fato: nunca a conversa, o contato ou o motivo. */
export const FRASE_DA_ENTREGA: Record<QuemPediu | 'piloto', (horas: number) => string> = {
  piloto: (horas) =>
    `Uma conversa do WhatsApp ficou reservada para uma pessoa: o modo piloto está ligado e este número não está na sua lista de contatos liberados. Nenhuma Obrela recebeu a mensagem. Ela volta às Obrelas em ${horas} h (ou quando você devolver) — mas enquanto o piloto estiver ligado, a mensagem seguinte desse número é reservada de novo. Para a Obrela atender esse contato, libere o número em ${CAMINHOS.atendimento}.`,
  gestor: (horas) =>
    `Você assumiu uma conversa do WhatsApp: as Obrelas não recebem as mensagens dela até você devolver (ou pelo prazo de ${horas} h).`,
  obrela: (horas) =>
    `Passou uma conversa do WhatsApp para uma pessoa: as Obrelas não respondem nela até alguém devolver (ou pelo prazo de ${horas} h).`,
}

/** `porque` é uma frase fixa, sem nada do contato. */
export function passouPeloMenu(porque: string, humanoNoHorario = true): string {
  const foraDoHorario = humanoNoHorario ? '' : ' Foi FORA do horário de atendimento humano.'
  return `Atendimento por menu: passei uma conversa para uma pessoa — ${porque}.${foraDoHorario}`
}

export function fraseDaDevolucao(por: string, horas: number): string {
  return por === 'gestor'
    ? 'Você devolveu uma conversa do WhatsApp para as Obrelas.'
    : `Uma conversa do WhatsApp voltou sozinha para as Obrelas: passou de ${horas} h com atendimento humano sem ninguém devolver.`
}
