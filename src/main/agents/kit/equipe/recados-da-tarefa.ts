import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { quantoEsperaDe } from '#main/agents/memoria/recados'
import { contatoServido } from '#main/agents/origens/servido'
import { cabeNoCelularDele } from '#main/whatsapp/celular-dele'
import { TELAS } from '#shared/telas'

/** Cada um notifica o gestor: quem escreve para a empresa não o soterra com uma mensagem. */
const TETO_DE_RECADOS = 5

const deixados = lembrancaDaExecucao(() => ({ quantos: 0 }))

/** Conta mais um; responde a frase da recusa quando já foram muitos. */
export function porQueNaoDeixarOutro(execucao: ExecucaoDasFerramentas): string | null {
  const daTarefa = deixados(execucao)
  if (daTarefa.quantos >= TETO_DE_RECADOS)
    return `O gestor NÃO recebeu este recado: nesta tarefa você já lhe deixou ${TETO_DE_RECADOS}, e mais do que isso ele não lê. Não deixe outro; termine.`
  daTarefa.quantos++
  return null
}

/** De uma conversa só, ele não decide mais do que isto por vez. */
const TETO_DE_CADA_CONVERSA = 4

/** As desta tarefa que ele só vê quando ela termina. */
const porMostrar = lembrancaDaExecucao(() => ({ quantas: 0 }))

export function porQueNaoPedirOutra(execucao: ExecucaoDasFerramentas, soNoFim = false): string | null {
  const contato = contatoServido(execucao.fatos)
  const daTarefa = porMostrar(execucao)
  if (contato && quantoEsperaDe(contato) + daTarefa.quantas >= TETO_DE_CADA_CONVERSA) return JA_ESPERAM
  if (soNoFim) daTarefa.quantas++
  return null
}

/** Do que ela deixa agora; vazia quando vai também ao celular dele. */
export function soNoComputador(execucao: ExecucaoDasFerramentas): string {
  const contato = contatoServido(execucao.fatos)
  return contato === undefined || cabeNoCelularDele(contato, porMostrar(execucao).quantas)
    ? ''
    : SO_NO_COMPUTADOR
}

const SO_NO_COMPUTADOR = ` Desta conversa o celular dele já recebeu muito: isto ele só lê no ${TELAS.obreleiro}, no computador, e pode demorar.`
const JA_ESPERAM = `O gestor NÃO recebeu isto: desta conversa já esperam por ele ${TETO_DE_CADA_CONVERSA} decisões, e ele precisa responder a elas antes. Não peça outra. O que ele ainda não sabe, conte com avisar_gestor, com a resposta que você daria; a quem escreveu, diga só que a equipe vai responder.`
