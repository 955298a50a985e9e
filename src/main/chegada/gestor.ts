import { atenderOGestor } from '#main/agents/entradas/whatsapp/gestor/atendimento'
import type { MensagemDoGestor } from '#main/agents/entradas/whatsapp/gestor/mensagem'
import { paradaParaOGestor } from '#main/agents/execucao/parada'
import { semEsperar } from '#main/base/sem-esperar'
import { autoriza, comecaRespondendo, dizOQueFaltava } from '#main/colonia/resposta-dele'
import {
  type Desfecho,
  dizerDesfecho,
  EM_PEDACOS_MS,
  nomesQueEsperam,
  respostaDoEnvio,
} from '#main/colonia/sim-do-envio'
import { getRuntime } from '#main/equipe/runtimes'
import { tokenAtivo } from '#main/gestor/token/autenticador'
import { store } from '#main/store/store'
import { explicarNoFeed } from '#main/tela/mensagens'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { apelidadasComONomeDela } from '#shared/chamada'
import type { Ant } from '#shared/obrelas'
import { CAMINHOS, TELAS } from '#shared/telas'
import { oQueFaltaNoWhatsApp } from './acesso'
import { avisarQuemEscreveu } from './aviso-do-aplicativo'
import {
  atendePeloOutroNome,
  avisarQueElaEstaParada,
  avisarQueNinguemRespondeOGestor,
  chamouQuemNaoEstaContratada,
  chamouQuemNaoPode,
  chamouUmApelidoRepetido,
} from './avisos-ao-gestor'
import { acabouDeLer, type PerguntaAberta, quemLhePerguntou } from './perguntas-abertas'
import {
  aQuemPerguntouPorEles,
  type Entrega,
  type ParaEla,
  perguntarDeQual,
  quaisEleAponta,
  quaisEleEscolheu,
} from './qual-das-perguntas'
import type { Recebida } from './recebida'
import { responderPeloAplicativo } from './resposta-ao-gestor'

const NAO_PERGUNTEI = '[gestor] não consegui responder a ele no WhatsApp:'
const SO_COM_O_AUTENTICADOR = `Ainda não mandei: pelo WhatsApp, o seu “pode” só vale com o autenticador ligado, em ${CAMINHOS.gestor}. No ${TELAS.obreleiro}, no computador, basta responder “pode”.`

type QuemResponde = Pick<MensagemDoGestor, 'comoChegou'> & { ant: Ant }

/** Sendo dele, para aqui, mesmo sem quem a responda: nenhuma ordem permanente a vê. */
export function atenderOGestorNoWhatsApp(chegou: Recebida): PorQueParou | undefined {
  if (!ehDele(chegou)) return undefined
  const { paraElas, duvida } = quaisEleEscolheu(chegou) ?? aQuemEleResponde(chegou)
  if (duvida) semEsperar(avisarQuemEscreveu(chegou, perguntarDeQual(duvida), NAO_PERGUNTEI), NAO_PERGUNTEI)
  const pararam = paraElas.map(entregarAEla)
  return pararam.includes('do-gestor') ? 'do-gestor' : (pararam[0] ?? 'gestor-sem-obrela')
}

function entregarAEla({ obrelaId, recebida }: ParaEla): PorQueParou {
  const quem = obrelaQueRespondeOGestor(recebida, obrelaId)
  if (typeof quem === 'string') return quem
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

function obrelaQueRespondeOGestor(recebida: Recebida, escolhida: string): QuemResponde | PorQueParou {
  const quem = store.quemOGestorChamou(recebida.texto)
  const { obrelaId, nome, porque } = quem
  if (porque === 'nao-contratada') return ninguem(recebida, 'sistema', chamouQuemNaoEstaContratada(nome))
  if (quem.porque === 'apelido-repetido')
    return ninguem(recebida, 'sistema', chamouUmApelidoRepetido(nome, quem.nomes))
  const ant = store.getAnt(escolhida || obrelaId)
  if (!ant?.hired) {
    responderPeloAplicativo(recebida)
    return 'gestor-sem-obrela'
  }
  const falta = oQueFaltaNoWhatsApp(ant)
  if (falta)
    return ninguem(recebida, ant.id, lembrandoOApelido(chamouQuemNaoPode(nome, falta), ant, recebida))
  return { ant, comoChegou: porque === 'chamada' ? porque : 'conversa-em-curso' }
}

/** Quem ele chama pelo nome ouve tudo; depois, quem ele aponta ou quem perguntou pelo cliente de que ele fala. */
function aQuemEleResponde(recebida: Recebida): Entrega {
  if (!['conversa-em-curso', 'nao-chamou'].includes(store.quemOGestorChamou(recebida.texto).porque))
    return aQuemFalava(recebida)
  const abertas = quemLhePerguntou()
  const apontadas = abertas.length > 1 && quaisEleAponta(recebida, abertas)
  if (Array.isArray(apontadas)) return { paraElas: apontadas }
  const pelosNomes = aQuemPerguntouPorEles(recebida, abertas, aQuemAcabouDePerguntar)
  // "A da Olga e a da Ana não" pode dizer não às duas.
  if (apontadas === 'nao-diz-qual' && pelosNomes && pelosNomes.paraElas.length > 1)
    return { paraElas: [], duvida: { dito: recebida, abertas } }
  return pelosNomes ?? aQuemAcabouDePerguntar(recebida, abertas)
}

const aQuemFalava = (recebida: Recebida): Entrega => ({ paraElas: [{ obrelaId: '', recebida }] })

/** Um "pode" é para quem fez a pergunta que ele acabou de ler, e não para quem falou com ele por último. */
function aQuemAcabouDePerguntar(dito: Recebida, abertas: PerguntaAberta[]): Entrega {
  const { texto } = dito
  const nomes = abertas.flatMap(({ ant }) => nomesQueEsperam(ant.id))
  const lidas = abertas.filter(acabouDeLer)
  const responde = comecaRespondendo(texto, nomes) || (lidas.length > 0 && dizOQueFaltava(texto))
  if (!responde) return aQuemFalava(dito)
  // "Pode" e, logo depois, "mandar": o resto da mesma resposta não responde a outra pergunta.
  const falouHa = Date.now() - Date.parse(store.quandoOGestorFalouNoCelular())
  if (lidas.length === 0 && !autoriza(texto) && falouHa < EM_PEDACOS_MS) return aQuemFalava(dito)
  const [uma, outra] = lidas.length === 1 ? lidas : abertas
  if (uma && outra) return { paraElas: [], duvida: { dito, abertas } }
  return uma ? { paraElas: [{ obrelaId: uma.ant.id, recebida: dito }] } : aQuemFalava(dito)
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

/**
 * O texto com dado da empresa, ele solta daqui só com o autenticador ligado. Responde o que sobra para ela; nada, quando
 * ele não falava disso.
 */
function resolverEnvio({ id }: Ant, recebida: Recebida): string | undefined {
  const resposta = respostaDoEnvio(getRuntime(id), recebida.texto, 'celular')
  if (!resposta) return undefined
  const podeDaqui = tokenAtivo() || resposta.leuNoCelular
  const responder = async () => {
    const desfecho: Desfecho = podeDaqui ? await resposta.responder() : { frase: SO_COM_O_AUTENTICADOR }
    if (podeDaqui) dizerDesfecho(id, desfecho)
    const dito = [desfecho.frase, desfecho.restam].filter(Boolean).join('\n\n')
    if (dito) await avisarQuemEscreveu(recebida, dito, NAO_PERGUNTEI)
  }
  semEsperar(responder(), '[gestor] não mandei o que ele autorizou:')
  return resposta.resto
}

function acionar({ ant, comoChegou }: QuemResponde, recebida: Recebida): void {
  try {
    const sobra = resolverEnvio(ant, recebida)
    const texto = sobra ?? recebida.texto
    const mensagem = { ...recebida, texto, comoChegou, nomeDaMidia: recebida.evento.midiaNome }
    if (sobra === '' || atenderOGestor(getRuntime(ant.id), mensagem)) store.lembrarConversaDoGestor(ant.id)
    else {
      avisarQueElaEstaParada(ant)
      responderPeloAplicativo(recebida, lembrandoOApelido(paradaParaOGestor(ant), ant, recebida))
    }
  } catch (erro) {
    console.error('[gestor] falha ao atender a mensagem do gestor:', ant.id, erro)
  }
}
