import { listarGrupos } from '#main/integrations/whatsapp'
import { store } from '#main/store/store'
import { dizerPorQueParou } from '#main/whatsapp/por-que-parou'
import { numerosDaObrela } from '#shared/acessos'
import { oQueFaltaNoNumero } from './acesso'
import type { Recebida } from './recebida'

/**
 * As Obrelas que não podem responder por este número, mas recebem a mesma mensagem do grupo por outro em que
 * podem. A consulta ao serviço só é feita quando há uma delas.
 */
export async function quemRecebePorOutroNumero({ chatId, slot, texto }: Recebida): Promise<Set<string>> {
  const chamadas = store.obrelasChamadasNoTexto(texto).map(({ id }) => id)
  const candidatas = store.listAnts().flatMap((ant) => {
    const falta = ant.hired && oQueFaltaNoNumero(ant, slot)
    // Quem nem lê este número só interessa se foi chamada: sem isto, ela pareceria não poder responder.
    if (!falta || (falta === 'ler' && !chamadas.includes(ant.id))) return []
    const slots = numerosDaObrela(ant).filter(({ ler, responder }) => ler && responder)
    return slots.length > 0 ? [{ id: ant.id, slots: slots.map((numero) => numero.slot) }] : []
  })
  const aConsultar = [...new Set(candidatas.flatMap(({ slots }) => slots))]
  const listas = await Promise.all(aConsultar.map(listarGrupos))
  const noGrupo = aConsultar.filter((_, i) => listas[i]?.some(({ id }) => id === chatId))
  const quais = candidatas.filter(({ slots }) => slots.some((outro) => noGrupo.includes(outro)))
  for (const { id } of quais) dizerPorQueParou('outra-copia', id)
  return new Set(quais.map(({ id }) => id))
}
