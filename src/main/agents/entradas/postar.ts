import { marcasDeFora } from '#main/agents/origens/ferrolho'
import type { Execucao } from '#main/agents/runtime/contratos'
import type { AntRuntime } from '#main/agents/runtime/runtime'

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

export function perguntarPelasOrdens({ ant, colonia }: AntRuntime, { ordensPedidas }: Execucao): void {
  if (ordensPedidas) colonia.perguntarPelasOrdens(ant.id, ordensPedidas)
}
