import { marcasDeFora } from '#main/agents/origens/ferrolho'
import { type ComServido, chatDaExecucao, gestorNaTela } from '#main/agents/origens/servido'
import type { Execucao } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { destinoConfirmado } from '#main/base/destinatario'

/** A resposta de uma execução no canal dela, com as marcas do que foi lido e entregue. */
export function postar(
  runtime: AntRuntime,
  execucao: Execucao,
  texto = execucao.texto,
  respondeA?: string,
): void {
  const { leuDeSistema, travaDeSaida, arquivos, naAgenda, conteudoDeAudio } = execucao
  // Só a resposta traz `leuDeSistema`: o relato da que falhou é memória, para ela não refazer o que já fez.
  const marcas = marcasDeFora(travaDeSaida, leuDeSistema)
  runtime.say(texto, { ...marcas, respondeA, arquivos, naAgenda, conteudoDeAudio })
}

/** Depois da resposta dela, o que só ele solta. */
export function pedirDecisoes(
  { ant, colonia, descartado }: AntRuntime,
  { aDecidir = [], travaDeSaida: trava }: Execucao,
  execucao: ComServido,
): void {
  // Depois de uma limpeza, o que ela escreveu a um cliente não volta por aqui.
  if (descartado) return
  // A resposta ao próprio gestor ele já lê no canal dela.
  const chat = chatDaExecucao(execucao)
  const pedidos = aDecidir.filter(({ para }) => !para || !destinoConfirmado(para.chatId, chat))
  if (pedidos.length > 0) colonia.pedirDecisoes(ant.id, pedidos, { trava, longe: !gestorNaTela(execucao) })
}
