import { atenderWhatsApp } from '#main/agents/entradas/whatsapp/contato'
import { semEsperar } from '#main/base/sem-esperar'
import { getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { dizerPorQueParou, type PorQueParou } from '#main/whatsapp/por-que-parou'
import { oQueFaltaNoNumero } from './acesso'
import type { Recebida } from './recebida'

/** Basta ler o número: as ordens podem mandar só avisar o gestor. Quem não pode é pulada. */
export function acionarPorOrdensDaVez(obrelaId: string, recebida: Recebida): void {
  const atendimento = acionar(obrelaId, recebida).then((parou) => dizerPorQueParou(parou, obrelaId))
  semEsperar(atendimento, `[whatsapp] falha ao acionar ${obrelaId}`)
}

async function acionar(obrelaId: string, recebida: Recebida): Promise<PorQueParou | undefined> {
  const ant = store.getAnt(obrelaId)
  if (!ant?.hired) return 'nao-contratada'
  if (!ant.instrucoes?.trim()) return 'sem-ordens'
  if (oQueFaltaNoNumero(ant, recebida.slot) === 'ler') return 'sem-ler'
  if (recebida.foiLimpa()) return 'limpa'
  return atenderWhatsApp(getRuntime(obrelaId), recebida)
}
