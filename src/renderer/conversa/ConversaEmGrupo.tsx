import type { CanalDeGrupo } from '#shared/chat'
import { Conversa, type DoCanal } from './Conversa'

/** `grupo` falta quando ele saiu da lista com a conversa aberta. */
export function ConversaEmGrupo({ grupo, ...doCanal }: DoCanal & { grupo: CanalDeGrupo | undefined }) {
  return (
    <Conversa
      {...doCanal}
      emGrupo
      nome={grupo?.nome ?? 'o grupo'}
      membros={grupo?.membros ?? []}
      quemTrabalha="Obrela"
      quemEntrega="esta conversa"
      vazia={<p className="secundario">Nenhuma mensagem aqui ainda.</p>}
    />
  )
}
