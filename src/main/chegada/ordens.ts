import { atenderWhatsApp } from '#main/agents/entradas/whatsapp/contato'
import { semEsperar } from '#main/base/sem-esperar'
import { getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { oQueFaltaNoNumero } from './acesso'
import type { Recebida } from './recebida'

/** Basta ler o número: as ordens podem mandar só avisar o gestor. Quem não pode é pulada em silêncio. */
export function acionarPorOrdensDaVez(obrelaId: string, recebida: Recebida): void {
  semEsperar(acionar(obrelaId, recebida), `[whatsapp] falha ao acionar ${obrelaId}`)
}

async function acionar(obrelaId: string, recebida: Recebida): Promise<void> {
  const ant = store.getAnt(obrelaId)
  if (!ant?.hired || !ant.instrucoes?.trim() || oQueFaltaNoNumero(ant, recebida.slot) === 'ler') return
  if (!recebida.foiLimpa()) await atenderWhatsApp(getRuntime(obrelaId), recebida)
}
