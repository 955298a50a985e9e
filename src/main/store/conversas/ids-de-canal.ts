import type { State } from '#main/store/estado/estado'
import type { HillMessage } from '#shared/mensagens'
import { numeroDoCanal } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'

const PREFIXO_DE_GRUPO = 'grupo:'

export const ehFeed = (canal: string): boolean => numeroDoCanal(canal) !== null

/** `null` quer dizer que o canal não é de um grupo de Obrelas. */
export function membrosDoGrupo(canal: string): string[] | null {
  if (!canal.startsWith(PREFIXO_DE_GRUPO)) return null
  return canal.slice(PREFIXO_DE_GRUPO.length).split('+').filter(Boolean)
}

/** A mesma turma dá o mesmo canal, em qualquer ordem. */
export function idDoGrupo(membros: string[]): string {
  return PREFIXO_DE_GRUPO + [...new Set(membros.filter(Boolean))].sort().join('+')
}

export function canaisComMensagem(messages: HillMessage[]): Set<string> {
  const canais = new Set<string>()
  for (const { channelId } of messages) canais.add(channelId)
  return canais
}

/** As Obrelas que têm alguma conversa, sozinhas ou em um grupo. */
export const donasDeConversas = (messages: HillMessage[]): Set<string> =>
  new Set(
    [...canaisComMensagem(messages)].flatMap(
      (canal) => membrosDoGrupo(canal) ?? (ehFeed(canal) ? [] : [canal]),
    ),
  )

/** Os canais que nenhuma Obrela lê; quem foi demitida de vez ainda é dona da conversa dela. */
export function canaisOrfaos({ messages, ants, demitidas }: State): string[] {
  const vivos = new Set([...ants.map((ant) => ant.id), ...demitidas])
  return [...canaisComMensagem(messages)].filter((canal) => {
    if (vivos.has(canal) || ehFeed(canal)) return false
    return !membrosDoGrupo(canal)?.some((membro) => vivos.has(membro))
  })
}

/** Só com certeza: um nome de Obrela no canal e uma única Obrela com esse nome. */
export function donoPeloNome(canal: string, messages: HillMessage[], ants: Ant[]): string | null {
  if (membrosDoGrupo(canal)) return null
  const nomes = new Set<string>()
  for (const { channelId, from } of messages) {
    if (channelId === canal && from.kind === 'ant') nomes.add(chaveDoNome(from.name))
  }
  nomes.delete('')
  const [nome] = nomes
  const donas = ants.filter((ant) => chaveDoNome(ant.name) === nome)
  const [dona] = donas
  return nomes.size === 1 && donas.length === 1 && dona?.id.trim() && dona.id !== canal ? dona.id : null
}

export const chaveDoNome = (nome: string): string => nome.trim().toLowerCase()
