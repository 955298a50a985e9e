import { audiosCitados } from '#main/gestor/mandou/audios-citados'
import type { ItemDoGestor } from '#main/gestor/mandou/itens'

type AudiosEmVista = {
  /** Vazio também marca: é o áudio que não ganhou número. */
  audios?: Iterable<number>
  catalogo?: ItemDoGestor[]
}

/** Os áudios do gestor que a fala pode repetir: ela fica inteira na tela, e na memória entra só o rastro dela. */
export function audiosDaFala(texto: string, { audios, catalogo = [] }: AudiosEmVista): number[] | undefined {
  const numeros = new Set([...(audios ?? []), ...audiosCitados(texto, catalogo)])
  return audios || numeros.size > 0 ? [...numeros].sort((a, b) => a - b) : undefined
}
