import { atenderOGestor } from '#main/agents/entradas/whatsapp/gestor/atendimento'
import { ditaPorEle, type MensagemDoGestor } from '#main/agents/entradas/whatsapp/gestor/mensagem'
import { eleAindaManda, eleEscreveu } from '#main/agents/execucao/novidades'
import { paradaParaOGestor } from '#main/agents/execucao/parada'
import { ehGrupo } from '#main/base/chats'
import type { Conversa } from '#main/base/conversa'
import { respondeuAoAplicativo } from '#main/decisoes/resposta-do-celular'
import { getRuntime } from '#main/equipe/runtimes'
import type { EventoWhatsApp } from '#main/integrations/eventos-do-whatsapp'
import type { MensagemGuardada } from '#main/store/gestor/celular'
import type { QuemOGestorChamou } from '#main/store/gestor/gestor'
import { PAUSA_MS } from '#main/store/menu/menu'
import { store } from '#main/store/store'
import { explicarNoFeed } from '#main/tela/mensagens'
import { notify } from '#main/tela/notificacoes'
import type { PorQueParou } from '#main/whatsapp/por-que-parou'
import { apelidadasComONomeDela } from '#shared/chamada'
import { normalizarParaComparar } from '#shared/comparar'
import { type Ant, nomeDaObrela, nomesDaObrela } from '#shared/obrelas'
import { oQueFaltaNoWhatsApp } from './acesso'
import {
  atendePeloOutroNome,
  avisarQueNinguemRespondeOGestor,
  chamouQuemNaoEstaContratada,
  chamouQuemNaoPode,
  chamouUmApelidoRepetido,
} from './avisos-ao-gestor'
import { vigiarLimpeza } from './limpezas'
import { formatoLegivel, type Recebida } from './recebida'
import { contarAsPerdidas, perguntarDeQuemE, responderPeloAplicativo } from './resposta-ao-gestor'

/** `comQuemFicou`: a que já a atendeu, sem saber se era para ela. */
type Guardada = MensagemDoGestor & { comQuemFicou?: string }

/** Uma foto, ou o que ele encaminhou, não pede nada: espera o que ele diz em seguida. */
let semPalavras: NodeJS.Timeout | undefined

/** Na conversa direta dele. O que ele escreve em um grupo, qualquer Obrela que o guarda lê. */
export function eraParaOAplicativo(evento: EventoWhatsApp): boolean {
  const { from: chatId, participant = '', slot, body } = evento
  if (ehGrupo(chatId) && ehDele(participant)) store.queimarNumeros(body)
  return ehDele(chatId) && respondeuAoAplicativo(linhaDele({ chatId, slot }), body, !formatoLegivel(evento))
}

const linhaDele = ({ chatId, slot }: Conversa) => ({ chatId, slot, runtimeDe: getRuntime })

/** Sendo dele, para aqui, mesmo sem quem a responda: nenhuma ordem permanente a vê. */
export function atenderOGestorNoWhatsApp(chegou: Recebida): PorQueParou | undefined {
  if (!ehDele(chegou.chatId)) return undefined
  if (chegou.audioTranscrito && respondeuAoAplicativo(linhaDele(chegou), chegou.texto, false))
    return 'respondeu-ao-aplicativo'
  return levarAQuemEleFala(chegou)
}

/** De novo: o cadastro pode ter mudado enquanto a mensagem esperava a transcrição. */
function ehDele(chatId: string): boolean {
  try {
    return store.ehONumeroDoGestor(chatId)
  } catch (erro) {
    console.error('[gestor] não consegui ler o cadastro para rotear a mensagem:', erro)
    return false
  }
}

function levarAQuemEleFala(recebida: Recebida): PorQueParou {
  clearTimeout(semPalavras)
  const quem = store.quemOGestorChamou(recebida.texto)
  anotarQueEscreveu(recebida, quem)
  switch (quem.porque) {
    case 'nao-contratada':
      return ninguem(recebida, 'sistema', chamouQuemNaoEstaContratada(quem.nome))
    case 'apelido-repetido':
      return ninguem(recebida, 'sistema', chamouUmApelidoRepetido(quem.nome, quem.nomes))
    case 'nao-chamou':
      guardar(recebida)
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
      if (quem.porque === 'chamada' || ditaPorEle(recebida)) {
        acionar(ant, oPedido({ ...recebida, comoChegou: quem.porque }, ant), recebida)
      } else {
        guardar(recebida)
        esperarPalavras(recebida, ant)
      }
      return 'do-gestor'
    }
  }
}

/** Com o que ele mandou antes sem dizer o que queria; se agora só disse o nome dela, é tudo o que não tinha dona. */
function oPedido(esta: Recebida & MensagemDoGestor, ant: Ant): MensagemDoGestor[] {
  const guardadas = store.guardadasDoGestor().map(comoChegou)
  store.guardarDoGestor([])
  const soChamou = soDisseONome(esta, ant)
  const vao = guardadas.filter((uma) => uma.comQuemFicou !== ant.id && (soChamou || !ditaPorEle(uma)))
  if (soChamou && vao.length > 0) return vao
  const perdidas = guardadas.filter((uma) => !uma.comQuemFicou && ditaPorEle(uma))
  contarAsPerdidas(esta, perdidas)
  return [...vao, esta]
}

const soDisseONome = ({ texto }: Recebida, ant: Ant | undefined): boolean =>
  ant !== undefined && nomesDaObrela(ant).map(normalizarParaComparar).includes(normalizarParaComparar(texto))

function esperarPalavras(recebida: Recebida, ant: Ant): void {
  const entregar = () => {
    if (eleAindaManda()) return esperarPalavras(recebida, ant)
    const guardadas = store.guardadasDoGestor()
    const novas = guardadas.filter(({ comQuemFicou }) => !comQuemFicou).map(comoChegou)
    // Se ele ainda chamar outra, também é dela.
    store.guardarDoGestor(guardadas.map((uma) => ({ ...uma, comQuemFicou: ant.id })))
    if (novas.length > 0) acionar(ant, novas, recebida)
  }
  semPalavras = setTimeout(entregar, PAUSA_MS).unref()
}

function guardar({ evento: _, foiLimpa: __, ...recebida }: Recebida): void {
  store.guardarDoGestor([...store.guardadasDoGestor(), recebida])
}

function anotarQueEscreveu(recebida: Recebida, { porque, obrelaId }: QuemOGestorChamou): void {
  // Dizer de quem era o pedido não o muda.
  if (soDisseONome(recebida, store.getAnt(obrelaId))) return
  const { idNoFeed: id, slot, tipo, encaminhada, audioTranscrito: falado = false } = recebida
  const texto = ditaPorEle(recebida) ? recebida.texto : ''
  const comMais = encaminhada === true || (tipo !== undefined && !falado)
  eleEscreveu({ id, texto, falado, comMais, para: [obrelaId], semNome: porque !== 'chamada', slot })
}

/** Os campos são os de `guardar`. */
const comoChegou = (guardada: MensagemGuardada): Guardada => ({
  ...(guardada as MensagemGuardada & Pick<Guardada, 'tipo' | 'nomeDaMidia' | 'comQuemFicou'>),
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

function acionar(ant: Ant, mensagens: MensagemDoGestor[], recebida: Recebida): void {
  try {
    const runtime = getRuntime(ant.id)
    if (atenderOGestor(runtime, ...mensagens)) store.lembrarConversaDoGestor(ant.id)
    else {
      const motivo = paradaParaOGestor(ant)
      notify(`${nomeDaObrela(ant)} não respondeu a você no WhatsApp`, motivo)
      responderPeloAplicativo(recebida, lembrandoOApelido(motivo, ant, recebida))
    }
  } catch (erro) {
    console.error('[gestor] falha ao atender a mensagem do gestor:', ant.id, erro)
  }
}
