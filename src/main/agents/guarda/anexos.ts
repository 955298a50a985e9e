import type { HillMessage } from '#shared/mensagens'

/** O que o gestor anexou no canal desta Obrela; o que ele deu a outra não entra. */
export function anexosDadosA(obrelaId: string, mensagens: HillMessage[]): string[] {
  if (!obrelaId.trim()) return []
  return mensagens
    .filter((mensagem) => mensagem.channelId === obrelaId && mensagem.from.kind === 'gestor')
    .flatMap((mensagem) => mensagem.anexos ?? [])
}
