import { run } from '#main/agents/execucao/execucao'
import { paradaParaOGrupo } from '#main/agents/execucao/parada'
import type { ParteNoGrupo } from '#main/agents/origens/pedido-ao-grupo'
import type { Servido } from '#main/agents/origens/servido'
import { pedidoDaColega, pedidoDoGestorNoGrupo } from '#main/agents/prompt/prompt-do-pedido'
import type { ColegaDaEquipe, Execucao, QuemChama, RespostaDaColega } from '#main/agents/runtime/contratos'
import { mandaramParar } from '#main/agents/runtime/interrupcoes'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { store } from '#main/store/store'
import { nomeDaObrela } from '#shared/obrelas'
import { pedirDecisoes } from './postar'

/** O pedido de uma colega não espera a vez na raia do gestor. */
export async function receberDeObrela(
  runtime: AntRuntime,
  quem: Pick<ColegaDaEquipe, 'id' | 'nome'>,
  mensagem: string,
  { atendendo, trava, audios }: QuemChama,
): Promise<RespostaDaColega> {
  if (!runtime.isRunning()) return recusa(paradaParaOGrupo(runtime.ant))
  const herdados = audios && audiosValidos(audios)
  const execucao = await run(runtime, pedidoDaColega(quem.nome, mensagem), {
    tipo: 'colega',
    id: quem.id,
    quem: quem.nome,
    atendendo,
    trava: { ...trava },
    audios: herdados,
  })
  return respostaDela(nomeDaObrela(runtime.ant), execucao, herdados)
}

type FalaNoGrupo = {
  /** A mensagem dele, já guardada. */
  mensagem?: string
  /** Ausente quando ela é a única do grupo. */
  parte?: ParteNoGrupo | undefined
}

/** O que ele escreve em um grupo do aplicativo espera a vez, como na conversa dele com ela. */
export async function atenderOGestorNoGrupo(
  runtime: AntRuntime,
  dito: string,
  fala: FalaNoGrupo = {},
): Promise<RespostaDaColega> {
  const raia = runtime.raiaDoGestor
  try {
    if (!runtime.isRunning()) return recusa(paradaParaOGrupo(runtime.ant))
    if (raia.cheia()) {
      const nome = nomeDaObrela(runtime.ant)
      return recusa(`${nome} está com ${raia.naFila} pedidos do gestor na fila e não pegou este agora.`)
    }
    return await raia.entrar(() => responderAoGestorNoGrupo(runtime, dito, fala))
  } finally {
    // Também quando ela não fez nada: uma colega pode estar esperando para fazer.
    fala.parte?.terminar()
  }
}

async function responderAoGestorNoGrupo(
  runtime: AntRuntime,
  dito: string,
  { mensagem, parte }: FalaNoGrupo,
): Promise<RespostaDaColega> {
  // Enquanto o pedido esperava a vez, ela pode ter sido pausada ou demitida.
  if (!runtime.isRunning()) return recusa(paradaParaOGrupo(runtime.ant))
  const servido: Servido = { tipo: 'gestor-na-tela', dito, celular: store.chatDoGestor(), mensagem, parte }
  const execucao = await run(runtime, pedidoDoGestorNoGrupo(dito, parte), servido)
  // Na conversa dele com ela: no grupo, o "sim" não diria a quem responde.
  pedirDecisoes(runtime, execucao, { servido })
  return respostaDela(nomeDaObrela(runtime.ant), execucao)
}

const recusa = (texto: string): RespostaDaColega => ({ texto, leuDeSistema: false })

export const audiosValidos = (numeros: number[]): number[] => [
  ...new Set(numeros.filter((numero) => Number.isInteger(numero) && numero >= 1)),
]

function respostaDela(nome: string, execucao: Execucao, herdados?: number[]): RespostaDaColega {
  const { ok, texto, parou, leuDeSistema, travaDeSaida, conteudoDeAudio } = execucao
  const audios = new Set([...(conteudoDeAudio ?? []), ...(herdados ?? [])])
  return {
    texto:
      ok || mandaramParar(parou) ? texto : `${nome} não conseguiu concluir e mandou este recado: "${texto}"`,
    leuDeSistema: leuDeSistema === true,
    ...(travaDeSaida && { trava: travaDeSaida }),
    ...((conteudoDeAudio || herdados) && { conteudoDeAudio: [...audios].sort((a, b) => a - b) }),
  }
}
