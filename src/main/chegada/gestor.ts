import { atenderOGestor } from '#main/agents/entradas/whatsapp/gestor/atendimento'
import type { MensagemDoGestor } from '#main/agents/entradas/whatsapp/gestor/mensagem'
import { getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import type { Ant } from '#shared/obrelas'
import { oQueFaltaNoWhatsApp } from './acesso'
import {
  avisarQueElaEstaParada,
  avisarQueNinguemRespondeOGestor,
  chamouQuemNaoEstaContratada,
  chamouQuemNaoPode,
} from './avisos-ao-gestor'
import type { Recebida } from './recebida'

type QuemResponde = Pick<MensagemDoGestor, 'comoChegou'> & { ant: Ant }

/** Sendo dele, para aqui, mesmo sem quem a responda: nenhuma ordem permanente a vê. */
export function atenderOGestorNoWhatsApp(recebida: Recebida): PorQueParou | undefined {
  if (!ehDele(recebida)) return undefined
  const quem = obrelaQueRespondeOGestor(recebida.texto)
  if (!quem) return 'gestor-sem-obrela'
  acionar(quem, recebida)
  return 'do-gestor'
}

/** De novo: o cadastro pode ter mudado enquanto a mensagem esperava a transcrição. */
function ehDele({ chatId }: Recebida): boolean {
  try {
    return store.ehONumeroDoGestor(chatId)
  } catch (erro) {
    console.error('[gestor] não consegui ler o cadastro para rotear a mensagem:', erro)
    return false
  }
}

function obrelaQueRespondeOGestor(texto: string): QuemResponde | null {
  const { obrelaId, nome, porque } = store.quemOGestorChamou(texto)
  if (porque === 'nao-contratada')
    avisarQueNinguemRespondeOGestor('sistema', chamouQuemNaoEstaContratada(nome))
  const ant = store.getAnt(obrelaId)
  if (!ant?.hired) return null
  const falta = oQueFaltaNoWhatsApp(ant)
  if (!falta) return { ant, comoChegou: porque === 'chamada' ? porque : 'conversa-em-curso' }
  avisarQueNinguemRespondeOGestor(ant.id, chamouQuemNaoPode(nome, falta))
  return null
}

function acionar({ ant, comoChegou }: QuemResponde, recebida: Recebida): void {
  const mensagem = { ...recebida, comoChegou, nomeDaMidia: recebida.evento.midiaNome }
  try {
    if (atenderOGestor(getRuntime(ant.id), mensagem)) store.lembrarConversaDoGestor(ant.id)
    else avisarQueElaEstaParada(ant)
  } catch (erro) {
    console.error('[gestor] falha ao atender a mensagem do gestor:', ant.id, erro)
  }
}
