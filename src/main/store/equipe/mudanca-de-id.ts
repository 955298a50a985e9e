import { ehRegistro, idLocalDoNome } from '#main/base/texto'
import {
  canaisComMensagem,
  canaisOrfaos,
  donasDeConversas,
  donoPeloNome,
  idDoGrupo,
  membrosDoGrupo,
} from '#main/store/conversas/ids-de-canal'
import type { Mapa, State } from '#main/store/estado/estado'
import type { EquipeSincronizada } from './catalogo'

export type MudancaDeId = { de: string; para: string; mensagens: number }

/** Tudo o que o estado guarda com o id de uma Obrela vai para o id novo dela. */
function migrarCanaisDaObrela(estado: State, de: string, para: string): MudancaDeId {
  for (const mapa of [estado.resumos, estado.resumosDoWhatsApp]) moverSeLivre(mapa, de, para)
  // O id vazio no menu quer dizer "ninguém": quem estava sem id não pode passar a atender clientes.
  for (const roteiro of estado.atendimento?.roteiros ?? [])
    if (de && roteiro.obrelaId === de) roteiro.obrelaId = para
  // Na abertura, os passes ainda não foram conferidos.
  for (const passe of Object.values(estado.passesParaHumano).filter(ehRegistro))
    if (passe.obrelaId === de) passe.obrelaId = para
  estado.logs = estado.logs.map((registro) =>
    registro.antId === de ? { ...registro, antId: para } : registro,
  )
  if (estado.conversaDoGestor?.obrelaId === de) estado.conversaDoGestor.obrelaId = para
  const { celularDoGestor } = estado
  celularDoGestor.falaram = celularDoGestor.falaram.map((id) => (id === de ? para : id))
  return { de, para, mensagens: moverMensagens(estado, de, para) }
}

export function darIdAQuemNaoTem(estado: State): MudancaDeId[] {
  return estado.ants
    .filter((ant) => !ant.id.trim())
    .map((ant) => {
      const antigo = ant.id
      ant.id = idLocalDoNome(ant.name, (id) => estado.ants.some((outra) => outra !== ant && outra.id === id))
      return migrarCanaisDaObrela(estado, antigo, ant.id)
    })
}

/** Devolve à dona a conversa que ficou sob um id antigo; na dúvida, o canal fica onde está. */
export function devolverCanaisOrfaos(estado: State): MudancaDeId[] {
  return canaisOrfaos(estado).flatMap((canal) => {
    const dono = donoPeloNome(canal, estado.messages, estado.ants)
    return dono ? [migrarCanaisDaObrela(estado, canal, dono)] : []
  })
}

/** A equipe sincronizada entra no estado, e o que era guardado pelos ids antigos vai junto. */
export function adotarEquipe(estado: State, { ants, trocas, sairam }: EquipeSincronizada): MudancaDeId[] {
  estado.ants = ants
  const mudancas = trocas.map(({ de, para }) => migrarCanaisDaObrela(estado, de, para))
  // Sem isso, a conversa de quem saiu do catálogo seria apagada como se fosse de ninguém.
  const comConversa = donasDeConversas(estado.messages)
  for (const { id } of sairam) {
    if (comConversa.has(id) && !estado.demitidas.includes(id)) estado.demitidas.push(id)
  }
  return mudancas
}

export function apagarMarcasSemCanal({ vistoEm, messages, ants }: State): number {
  const canais = new Set([...ants.map((ant) => ant.id), ...canaisComMensagem(messages)])
  const soltas = Object.keys(vistoEm).filter((canal) => !canais.has(canal))
  for (const canal of soltas) delete vistoEm[canal]
  return soltas.length
}

function moverMensagens({ messages, vistoEm }: State, de: string, para: string): number {
  const trocados = new Map<string, string>()
  let movidas = 0
  for (const [posicao, mensagem] of messages.entries()) {
    const { channelId, from } = mensagem
    const canal = canalDepoisDaTroca(channelId, de, para)
    const autor = from.kind === 'ant' && from.id === de ? { ...from, id: para } : from
    if (canal !== channelId || autor !== from)
      messages[posicao] = { ...mensagem, channelId: canal, from: autor }
    if (canal === channelId) continue
    trocados.set(channelId, canal)
    movidas++
  }
  for (const [antigo, novo] of trocados) moverSeLivre(vistoEm, antigo, novo)
  for (const antigo of trocados.keys()) delete vistoEm[antigo]
  return movidas
}

function canalDepoisDaTroca(canal: string, de: string, para: string): string {
  if (canal === de) return para
  const membros = membrosDoGrupo(canal)
  if (!membros?.includes(de)) return canal
  return idDoGrupo(membros.map((membro) => (membro === de ? para : membro)))
}

function moverSeLivre<T>(mapa: Mapa<T>, de: string, para: string): void {
  const valor = mapa[de]
  if (valor === undefined || mapa[para] !== undefined) return
  mapa[para] = valor
  delete mapa[de]
}
