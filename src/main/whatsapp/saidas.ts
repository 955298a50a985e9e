import { getWhatsAppInfo, logoutSession } from '#main/integrations/whatsapp'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { FORA_DO_WHATSAPP, type InfoDoWhatsApp, SLOT_PADRAO } from '#shared/numeros'
import { TELAS } from '#shared/telas'
import { lerVinculo } from './vinculo'

type Saida = { desde: string | null; avisadaEm: string }

const COMO_VOLTAR = `As Obrelas não recebem mais as mensagens dele. Para voltar, abra o canal dele no ${TELAS.obreleiro} e conecte o mesmo número.`

/** Os que o serviço disse estarem no WhatsApp, desde a abertura. */
const conectados = new Set<number>()
/** Os que saíram sem o gestor desconectá-los por aqui: quase sempre, pelo celular. */
const saidas = new Map<number, Saida>()
const saindoPorAqui = new Set<number>()

export async function infoDoNumero(slot: number): Promise<InfoDoWhatsApp> {
  const info = await getWhatsAppInfo(slot)
  const saida = acompanhar(slot, info.status)
  return saida ? { ...info, saiu: { desde: saida.desde } } : info
}

/** Nada, para o número que não saiu. */
export const explicarSaida = (slot: number): string | undefined =>
  saidas.has(slot) ? `${quemSaiu(slot)}. ${COMO_VOLTAR}` : undefined

/** Lança quando o serviço recusa, e então o número continua vinculado. */
export async function desvincular(slot: number): Promise<void> {
  saindoPorAqui.add(slot)
  try {
    await logoutSession(slot)
    conectados.delete(slot)
    saidas.delete(slot)
    store.marcarNumeroVinculado(slot, false)
  } finally {
    saindoPorAqui.delete(slot)
  }
}

function acompanhar(slot: number, status: string): Saida | undefined {
  if (status === 'WORKING') {
    conectados.add(slot)
    store.marcarNumeroVinculado(slot, true)
    if (saidas.delete(slot)) avisarTela('talvim:antsChanged')
  }
  if (!FORA_DO_WHATSAPP.includes(status) || saindoPorAqui.has(slot) || !estavaVinculado(slot))
    return undefined

  const hoje = new Date()
  const antes = saidas.get(slot)
  const desde = antes ? antes.desde : conectados.has(slot) ? hoje.toISOString() : null
  const saida = { desde, avisadaEm: hoje.toDateString() }
  saidas.set(slot, saida)
  if (!antes) avisarTela('talvim:antsChanged')
  if (antes?.avisadaEm !== saida.avisadaEm) notify(quemSaiu(slot), COMO_VOLTAR)
  return saida
}

/** O principal tem o seu registro, que também diz qual era o celular. */
const estavaVinculado = (slot: number): boolean =>
  conectados.has(slot) || (slot === SLOT_PADRAO ? lerVinculo() !== null : store.numeroEstavaVinculado(slot))

function quemSaiu(slot: number): string {
  const numeros = store.numerosDeWhatsApp()
  const rotulo = numeros.find((numero) => numero.slot === slot)?.rotulo
  return numeros.length > 1
    ? `O número "${rotulo}" saiu do WhatsApp`
    : 'O WhatsApp da empresa foi desconectado'
}
