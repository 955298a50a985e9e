import { marcasDeFora } from '#main/agents/origens/ferrolho'
import {
  type ComServido,
  chatDaExecucao,
  gestorEstaFalando,
  gestorNaTela,
  slotDaExecucao,
} from '#main/agents/origens/servido'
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
  const { leuDeSistema, travaDeSaida, arquivos, conteudoDeAudio } = execucao
  // Só a resposta traz `leuDeSistema`: o relato da que falhou é memória, para ela não refazer o que já fez.
  const marcas = marcasDeFora(travaDeSaida, leuDeSistema)
  runtime.say(texto, { ...marcas, respondeA, arquivos, conteudoDeAudio })
}

/** O texto que o ferrolho segurou, ele lê e solta. */
export function perguntarPelosEnvios(
  { ant, colonia }: AntRuntime,
  { textosPresos = [], travaDeSaida: trava }: Execucao,
  execucao: ComServido,
): void {
  const [chat, slot] = [chatDaExecucao(execucao), slotDaExecucao(execucao)]
  // A resposta ao próprio gestor ele já lê no canal dela.
  const aOutros = textosPresos.filter(({ para }) => !destinoConfirmado(para, chat))
  // O que ele manda dizer a uma pessoa toma o lugar do que esperava por ele.
  if (gestorEstaFalando(execucao.servido)) for (const { para } of aOutros) colonia.largarPerguntas?.(para)
  for (const texto of new Set(aOutros.map((preso) => preso.texto))) {
    const para = aOutros.flatMap((preso) => (preso.texto === texto ? { chatId: preso.para, slot } : []))
    colonia.perguntarPeloEnvio?.(ant.id, { texto, para, trava }, !gestorNaTela(execucao))
  }
}

export function perguntarPelasOrdens({ ant, colonia }: AntRuntime, { ordensPedidas }: Execucao): void {
  if (ordensPedidas) colonia.perguntarPelasOrdens(ant.id, ordensPedidas)
}
