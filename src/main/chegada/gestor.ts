import { atenderOGestor } from '#main/agents/entradas/whatsapp/gestor/atendimento'
import type { MensagemDoGestor } from '#main/agents/entradas/whatsapp/gestor/mensagem'
import { paradaParaOGestor } from '#main/agents/execucao/parada'
import { soAgradece } from '#main/decisoes/ler-resposta'
import { oQueEleResponde, responderDoCelular, segurarNoCelular } from '#main/decisoes/resposta-do-celular'
import { colonia, getRuntime } from '#main/equipe/runtimes'
import type { MensagemGuardada } from '#main/store/gestor/celular'
import { store } from '#main/store/store'
import { explicarNoFeed } from '#main/tela/mensagens'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { apelidadasComONomeDela } from '#shared/chamada'
import { normalizarParaComparar } from '#shared/comparar'
import { type Ant, nomesDaObrela } from '#shared/obrelas'
import { oQueFaltaNoWhatsApp } from './acesso'
import {
  atendePeloOutroNome,
  avisarQueElaEstaParada,
  avisarQueNinguemRespondeOGestor,
  chamouQuemNaoEstaContratada,
  chamouQuemNaoPode,
  chamouUmApelidoRepetido,
} from './avisos-ao-gestor'
import { vigiarLimpeza } from './limpezas'
import { escreveuEm } from './quando-foi-escrita'
import type { Recebida } from './recebida'
import {
  largarGuardadas,
  mostrarDeNovo,
  perguntarDeQuemE,
  responderPeloAplicativo,
} from './resposta-ao-gestor'

/** Sendo dele, para aqui, mesmo sem quem a responda: nenhuma ordem permanente a vê. */
export function atenderOGestorNoWhatsApp(chegou: Recebida): PorQueParou | undefined {
  if (!ehDele(chegou)) return undefined
  if (!chegou.tipo && soAgradece(chegou.texto) && store.celularDoGestor().respondidos.length > 0)
    return 'respondeu-ao-aplicativo'
  const respondendoA = segurarNoCelular()
  if (respondeuAoAplicativo(chegou)) return 'respondeu-ao-aplicativo'
  return levarAQuemEleFala(chegou, respondendoA)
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

function respondeuAoAplicativo(recebida: Recebida): boolean {
  // Uma transcrição erra, e a que chegou atrasada responde ao que ele lia antes.
  const { tipo, escritaEm, texto, evento, chegouEm } = recebida
  const resposta = tipo || escritaEm ? undefined : oQueEleResponde(texto, escreveuEm(evento, chegouEm))
  if (!resposta) return false
  if (resposta.tipo === 'decidir') {
    const { chatId, slot } = recebida
    responderDoCelular({ chatId, slot, colonia }, resposta, getRuntime)
    // Entre um número e um nome, ele escolheu o número.
    largarGuardadas(recebida, ({ ouNumero }) => !ouNumero)
    return true
  }
  if (resposta.tipo === 'mostrar' && resposta.talvezParaEla) guardar(recebida, true)
  mostrarDeNovo(recebida, resposta)
  return true
}

function levarAQuemEleFala(recebida: Recebida, respondendoA: string | undefined): PorQueParou {
  const quem = store.quemOGestorChamou(recebida.texto, respondendoA)
  const semNome = recebida.arquivo && quem.porque !== 'chamada'
  const arquivos = store.trocarArquivosSemNome(
    semNome ? { ...paraGuardar(recebida), comQuemFicou: quem.obrelaId } : undefined,
  )
  switch (quem.porque) {
    case 'nao-contratada':
      return ninguem(recebida, 'sistema', chamouQuemNaoEstaContratada(quem.nome))
    case 'apelido-repetido':
      return ninguem(recebida, 'sistema', chamouUmApelidoRepetido(quem.nome, quem.nomes))
    case 'nao-chamou':
      guardar(recebida, store.celularDoGestor().perguntados.length > 0)
      perguntarDeQuemE(recebida, quem.entre)
      return 'gestor-sem-obrela'
    case 'chamada':
    case 'conversa-em-curso': {
      const ant = store.getAnt(quem.obrelaId)
      if (!ant) return 'gestor-sem-obrela'
      const falta = oQueFaltaNoWhatsApp(ant)
      if (falta)
        return ninguem(
          recebida,
          ant.id,
          lembrandoOApelido(chamouQuemNaoPode(quem.nome, falta), ant, recebida),
        )
      const guardadas = soDisseONome(recebida, ant) ? store.guardadasDoGestor() : []
      if (guardadas.length > 0) store.largarGuardadas()
      else largarGuardadas(recebida, ({ arquivo }) => !arquivo || quem.porque !== 'chamada')
      const antes =
        quem.porque === 'chamada' ? arquivos.filter(({ comQuemFicou }) => comQuemFicou !== ant.id) : []
      const mensagens =
        guardadas.length > 0
          ? guardadas.map(comoChegou)
          : [{ ...daRecebida(recebida, quem.porque), antes: antes.map(comoChegou) }]
      for (const mensagem of mensagens) acionar(ant, mensagem, recebida)
      return 'do-gestor'
    }
  }
}

const soDisseONome = ({ texto }: Recebida, ant: Ant): boolean =>
  nomesDaObrela(ant).map(normalizarParaComparar).includes(normalizarParaComparar(texto))

const daRecebida = (recebida: Recebida, comoChegou: MensagemDoGestor['comoChegou']): MensagemDoGestor => ({
  ...recebida,
  comoChegou,
  nomeDaMidia: recebida.evento.midiaNome,
})

/** Até ele dizer o nome dela. `ouNumero`: ele também pode responder à pergunta do aplicativo. */
function guardar(recebida: Recebida, ouNumero: boolean): void {
  store.guardarDoGestor({ ...paraGuardar(recebida), ouNumero })
}

const paraGuardar = ({ evento, foiLimpa: _, ...recebida }: Recebida): MensagemGuardada => ({
  ...recebida,
  nomeDaMidia: evento.midiaNome,
})

/** Os campos são os de `paraGuardar`. */
const comoChegou = (guardada: MensagemGuardada): MensagemDoGestor => ({
  ...(guardada as MensagemGuardada & Pick<MensagemDoGestor, 'tipo' | 'nomeDaMidia'>),
  comoChegou: 'conversa-em-curso',
  foiLimpa: vigiarLimpeza(guardada.slot),
})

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

function acionar(ant: Ant, mensagem: MensagemDoGestor, recebida: Recebida): void {
  try {
    const runtime = getRuntime(ant.id)
    if (atenderOGestor(runtime, mensagem)) store.lembrarConversaDoGestor(ant.id)
    else {
      avisarQueElaEstaParada(ant)
      responderPeloAplicativo(recebida, lembrandoOApelido(paradaParaOGestor(ant), ant, recebida))
    }
  } catch (erro) {
    console.error('[gestor] falha ao atender a mensagem do gestor:', ant.id, erro)
  }
}
