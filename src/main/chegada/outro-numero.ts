import { listarGrupos } from '#main/integrations/whatsapp'
import { store } from '#main/store/store'
import { dizerPorQueParou } from '#main/whatsapp/por-que-parou'
import { podeResponderWhatsApp } from '#shared/acessos'
import { oQueFaltaNoNumero } from './acesso'
import type { Recebida } from './recebida'

/**
 * As Obrelas que não podem responder por este número, mas recebem a mesma mensagem do grupo por outro em que
 * podem. A consulta ao serviço só é feita quando há uma delas.
 */
export async function quemRecebePorOutroNumero({ chatId, slot, texto }: Recebida): Promise<Set<string>> {
  const chamadas = store.obrelasChamadasNoTexto(texto)
  const candidatas = store.listAnts().filter((ant) => {
    const falta = oQueFaltaNoNumero(ant, slot)
    // Quem nem lê este número só interessa se foi chamada: sem isto, ela pareceria não poder responder.
    const interessa = falta === 'responder' || (falta === 'ler' && chamadas.includes(ant))
    return ant.hired && interessa && podeResponderWhatsApp(ant)
  })
  const noGrupo = candidatas.length > 0 ? await numerosNoGrupo(chatId) : []
  const quais = candidatas.filter((ant) => noGrupo.some((outro) => podeResponderWhatsApp(ant, outro)))
  for (const { id } of quais) dizerPorQueParou('outra-copia', id)
  return new Set(quais.map(({ id }) => id))
}

export async function numerosNoGrupo(chatId: string): Promise<number[]> {
  const slots = store.numerosDeWhatsApp().map(({ slot }) => slot)
  const listas = await Promise.all(slots.map(listarGrupos))
  return slots.filter((_, i) => listas[i]?.some(({ id }) => id === chatId))
}
