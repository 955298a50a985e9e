import { run } from '#main/agents/execucao/execucao'
import { paradaParaOGrupo } from '#main/agents/execucao/parada'
import { pedidoDaColega, pedidoDoGestorNoGrupo } from '#main/agents/prompt/prompt-do-pedido'
import type { DeQuemChamou, Execucao, RespostaDaColega } from '#main/agents/runtime/contratos'
import { mandaramParar } from '#main/agents/runtime/interrupcoes'
import type { AntRuntime } from '#main/agents/runtime/runtime'
import { nomeDaObrela } from '#shared/obrelas'
import { pedidoNoRelatorio } from './no-relatorio'
import { perguntarPelasOrdens } from './postar'

/** Uma colega, ou o gestor em um grupo do aplicativo. Só o pedido dele espera a vez na raia. */
export async function receberDeObrela(
  runtime: AntRuntime,
  origemNome: string,
  mensagem: string,
  doGestor = false,
  { trava, audios, contato, pelaLinhaDoGestor, mensagem: idNoGrupo }: DeQuemChamou = {},
): Promise<RespostaDaColega> {
  const nome = nomeDaObrela(runtime.ant)
  const raia = runtime.raiaDoGestor
  if (!runtime.isRunning()) return recusa(paradaParaOGrupo(runtime.ant))
  if (doGestor) {
    if (raia.cheia())
      return recusa(`${nome} está com ${raia.naFila} pedidos do gestor na fila e não pegou este agora.`)
    return raia.entrar(() => responderAoGestorNoGrupo(runtime, mensagem, idNoGrupo))
  }
  const herdados = audios && audiosValidos(audios)
  const execucao = await run(runtime, pedidoDaColega(origemNome, mensagem), 'colega', {
    noRelatorio: `pedido da colega ${origemNome}`,
    ...(trava && { travaDeQuemChamou: { trava: { ...trava }, quem: origemNome } }),
    ...(herdados && { audiosDoGestor: herdados }),
    ...(contato !== undefined && { contatoDeQuemChamou: contato }),
    ...(pelaLinhaDoGestor && { linhaDoGestorDeQuemChamou: true }),
  })
  return respostaDela(nome, execucao, herdados)
}

async function responderAoGestorNoGrupo(
  runtime: AntRuntime,
  texto: string,
  mensagem?: string,
): Promise<RespostaDaColega> {
  // Enquanto o pedido esperava a vez, ela pode ter sido pausada ou demitida.
  if (!runtime.isRunning()) return recusa(paradaParaOGrupo(runtime.ant))
  const execucao = await run(runtime, pedidoDoGestorNoGrupo(texto), 'gestor', {
    noRelatorio: pedidoNoRelatorio(texto),
    mensagem,
  })
  // Na conversa dele com ela: no grupo, o "sim" não diria a quem responde.
  perguntarPelasOrdens(runtime, execucao)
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
