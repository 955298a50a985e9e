import { atenderWhatsApp } from '#main/agents/entradas/whatsapp/contato'
import { getRuntime } from '#main/equipe/runtimes'
import { store } from '#main/store/store'
import { dizerPorQueParou, type PorQueParou } from '#main/whatsapp/por-que-parou'
import { type Ant, temOrdens } from '#shared/obrelas'
import { oQueFaltaNoNumero } from './acesso'
import type { Recebida } from './recebida'
import { cabeA } from './vistas'

/** Quem não pode recebê-la é pulada. A promessa nunca rejeita, e se cumpre quando a mensagem sai da fila dela. */
export async function acionarPorOrdensDaVez(
  obrelaId: string,
  recebida: Recebida,
): Promise<PorQueParou | undefined> {
  try {
    const parou = await acionar(obrelaId, recebida)
    dizerPorQueParou(parou, obrelaId)
    return parou
  } catch (erro) {
    console.error(`[whatsapp] falha ao acionar ${obrelaId}`, erro)
    return 'execucao-falhou'
  }
}

/** Basta ler o número: as ordens podem mandar só avisar o gestor. */
export function porQueNaoRecebe(ant: Ant | undefined, slot: number): PorQueParou | undefined {
  if (!ant?.hired) return 'nao-contratada'
  if (!temOrdens(ant)) return 'sem-ordens'
  return oQueFaltaNoNumero(ant, slot) === 'ler' ? 'sem-ler' : undefined
}

async function acionar(obrelaId: string, recebida: Recebida): Promise<PorQueParou | undefined> {
  const parou = porQueNaoRecebe(store.getAnt(obrelaId), recebida.slot)
  if (parou) return parou
  if (recebida.foiLimpa()) return 'limpa'
  if (!cabeA(obrelaId, recebida.evento)) return 'outra-copia'
  return atenderWhatsApp(getRuntime(obrelaId), recebida)
}
