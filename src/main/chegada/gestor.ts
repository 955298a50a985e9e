import { atenderOGestor } from '#main/agents/entradas/whatsapp/gestor/atendimento'
import type { MensagemDoGestor } from '#main/agents/entradas/whatsapp/gestor/mensagem'
import { paradaParaOGestor } from '#main/agents/execucao/parada'
import { getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { explicarNoFeed } from '#main/tela/mensagens'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { apelidadasComONomeDela } from '#shared/chamada'
import type { Ant } from '#shared/obrelas'
import { oQueFaltaNoWhatsApp } from './acesso'
import {
  atendePeloOutroNome,
  avisarQueElaEstaParada,
  avisarQueNinguemRespondeOGestor,
  chamouQuemNaoEstaContratada,
  chamouQuemNaoPode,
  chamouUmApelidoRepetido,
} from './avisos-ao-gestor'
import type { Recebida } from './recebida'
import { responderPeloAplicativo } from './resposta-ao-gestor'

type QuemResponde = Pick<MensagemDoGestor, 'comoChegou'> & { ant: Ant }

/** Sendo dele, para aqui, mesmo sem quem a responda: nenhuma ordem permanente a vê. */
export function atenderOGestorNoWhatsApp(chegou: Recebida): PorQueParou | undefined {
  if (!ehDele(chegou)) return undefined
  const quem = obrelaQueRespondeOGestor(chegou)
  if (typeof quem === 'string') return quem
  acionar(quem, chegou)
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

function obrelaQueRespondeOGestor(recebida: Recebida): QuemResponde | PorQueParou {
  const quem = store.quemOGestorChamou(recebida.texto)
  const { obrelaId, nome, porque } = quem
  if (porque === 'nao-contratada') return ninguem(recebida, 'sistema', chamouQuemNaoEstaContratada(nome))
  if (quem.porque === 'apelido-repetido')
    return ninguem(recebida, 'sistema', chamouUmApelidoRepetido(nome, quem.nomes))
  const ant = store.getAnt(obrelaId)
  if (!ant?.hired) {
    responderPeloAplicativo(recebida)
    return 'gestor-sem-obrela'
  }
  const falta = oQueFaltaNoWhatsApp(ant)
  if (falta)
    return ninguem(recebida, ant.id, lembrandoOApelido(chamouQuemNaoPode(nome, falta), ant, recebida))
  return { ant, comoChegou: porque === 'chamada' ? porque : 'conversa-em-curso' }
}

/** Ele pode ter chamado esta pensando em outra, a que deu o mesmo nome. */
function lembrandoOApelido(motivo: string, chamada: Ant, { texto }: Recebida): string {
  const apelidadas = apelidadasComONomeDela(texto, chamada, store.listAnts())
  return [motivo, ...apelidadas.map(atendePeloOutroNome)].join(' ')
}

function ninguem(recebida: Recebida, obrelaId: string, motivo: string): PorQueParou {
  avisarQueNinguemRespondeOGestor(obrelaId, motivo)
  responderPeloAplicativo(recebida, motivo)
  explicarNoFeed(recebida.idNoFeed, motivo)
  return 'gestor-chamou-quem-nao-responde'
}

function acionar({ ant, comoChegou }: QuemResponde, recebida: Recebida): void {
  try {
    const mensagem = { ...recebida, comoChegou, nomeDaMidia: recebida.evento.midiaNome }
    if (atenderOGestor(getRuntime(ant.id), mensagem)) store.lembrarConversaDoGestor(ant.id)
    else {
      avisarQueElaEstaParada(ant)
      responderPeloAplicativo(recebida, lembrandoOApelido(paradaParaOGestor(ant), ant, recebida))
    }
  } catch (erro) {
    console.error('[gestor] falha ao atender a mensagem do gestor:', ant.id, erro)
  }
}
