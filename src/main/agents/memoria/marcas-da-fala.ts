import { type Ferrolho, temConteudoDeContato } from '#main/agents/origens/ferrolho'
import { audiosCitados } from '#main/gestor/mandou/audios-citados'
import type { ItemDoGestor } from '#main/gestor/mandou/itens'

type OQueAFalaPodeTrazer = {
  trava?: Ferrolho | undefined
  /** Vazio também marca: é o áudio que não ganhou número. */
  audios?: Iterable<number> | undefined
  catalogo?: ItemDoGestor[] | undefined
}

type MarcasDaFala = { semMemoria?: true; deContato?: true; conteudoDeAudio?: number[] }

/** Uma fala marcada fica inteira na tela, e na memória entra só o rastro dela. */
export function marcasDaFala(
  texto: string,
  { trava, audios, catalogo = [] }: OQueAFalaPodeTrazer,
): MarcasDaFala {
  const numeros = new Set([...(audios ?? []), ...audiosCitados(texto, catalogo)])
  return {
    ...(trava?.sistema === true && { semMemoria: true }),
    ...(temConteudoDeContato(trava) && { deContato: true }),
    ...((audios || numeros.size > 0) && { conteudoDeAudio: [...numeros].sort((a, b) => a - b) }),
  }
}
