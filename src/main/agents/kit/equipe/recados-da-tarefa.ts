import { type ExecucaoDasFerramentas, lembrancaDaExecucao } from '#main/agents/kit/ferramenta'
import { quantoEsperaDe } from '#main/agents/memoria/recados'
import { oMaisEstrito } from '#main/agents/origens/ferrolho'
import { contatoServido } from '#main/agents/origens/servido'
import { cabeMaisUm, contarMaisUm, TETO_POR_MENSAGEM } from '#main/whatsapp/por-causa-de'
import { TELAS } from '#shared/telas'

const JA_SAO_MUITOS =
  'O gestor NÃO recebeu este recado: pelo mesmo motivo ele já recebeu vários, seus ou das colegas, e mais do que isso não lê. Não deixe outro; termine.'

const daTarefaDele = lembrancaDaExecucao(() => ({ quantos: 0 }))

/** Quem escreve para a empresa não soterra o gestor. Conta mais um; responde a frase da recusa quando já são muitos. */
export function porQueNaoDeixarOutro(execucao: ExecucaoDasFerramentas): string | null {
  const contato = contatoServido(execucao.fatos)
  if (contato === undefined) {
    // O que um estranho escreveu também pode pedir recados em uma tarefa do gestor que o leia.
    const demais =
      ++daTarefaDele(execucao).quantos > TETO_POR_MENSAGEM && oMaisEstrito(execucao.ferrolho, 'pede')
    return demais ? JA_SAO_MUITOS : null
  }
  if (!cabeMaisUm('recado-ao-gestor', contato)) return JA_SAO_MUITOS
  contarMaisUm('recado-ao-gestor', contato)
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
  return contato === undefined || cabeMaisUm('no-celular-do-gestor', contato, porMostrar(execucao).quantas)
    ? ''
    : SO_NO_COMPUTADOR
}

const SO_NO_COMPUTADOR = ` Desta conversa o celular dele já recebeu muito: isto ele só lê no ${TELAS.obreleiro}, no computador, e pode demorar.`
const JA_ESPERAM = `O gestor NÃO recebeu isto: desta conversa já esperam por ele ${TETO_DE_CADA_CONVERSA} decisões, e ele precisa responder a elas antes. Não peça outra. O que ele ainda não sabe, conte com avisar_gestor, com a resposta que você daria; a quem escreveu, diga só que a equipe vai responder.`
