import { getWhatsAppInfo, logoutSession } from '#main/integrations/whatsapp'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { FORA_DO_WHATSAPP, type InfoDoWhatsApp, SLOT_PADRAO } from '#shared/numeros'
import { TELAS } from '#shared/telas'
import { lerVinculo } from './vinculo'

type Saida = { desde: string | null; avisadaEm: string; retirarAviso: () => void }

const COMO_VOLTAR = `As Obrelas não recebem mais as mensagens dele. Para voltar, abra o canal dele no ${TELAS.obreleiro} e conecte o mesmo número.`
const O_QUE_PERDEU =
  'Quem escreveu enquanto ele estava fora pode não aparecer aqui: veja no celular da empresa.'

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

export const atendeAlgumNumero = (): boolean =>
  store.numerosDeWhatsApp().some(({ slot }) => estaNoWhatsApp(slot))

/** Pelo que se soube por último: o principal, mesmo com o serviço fora do ar. */
export const estaNoWhatsApp = (slot: number): boolean => estavaVinculado(slot) && !saiuDoWhatsApp(slot)

export const saiuDoWhatsApp = (slot: number): boolean => saidas.has(slot)

/** Lança quando o serviço recusa, e então o número continua vinculado. */
export async function desvincular(slot: number): Promise<void> {
  saindoPorAqui.add(slot)
  try {
    await logoutSession(slot)
    conectados.delete(slot)
    esquecerSaida(slot)
    store.marcarNumeroVinculado(slot, false)
  } finally {
    saindoPorAqui.delete(slot)
  }
}

function acompanhar(slot: number, status: string): Saida | undefined {
  if (status === 'WORKING') {
    conectados.add(slot)
    store.marcarNumeroVinculado(slot, true)
    if (esquecerSaida(slot)) {
      avisarTela('talvim:antsChanged')
      notify(`${comoSeChama(slot)} está conectado de novo`, O_QUE_PERDEU)
    }
  }
  if (!FORA_DO_WHATSAPP.includes(status) || saindoPorAqui.has(slot) || !estavaVinculado(slot))
    return undefined

  const antes = saidas.get(slot)
  const hoje = new Date()
  if (antes?.avisadaEm === hoje.toDateString()) return antes
  const desde = antes ? antes.desde : conectados.has(slot) ? hoje.toISOString() : null
  const retirarAviso = notify(quemSaiu(slot), COMO_VOLTAR)
  const saida = { desde, avisadaEm: hoje.toDateString(), retirarAviso }
  saidas.set(slot, saida)
  if (!antes) avisarTela('talvim:antsChanged')
  return saida
}

/** Responde se o número estava fora. */
function esquecerSaida(slot: number): boolean {
  saidas.get(slot)?.retirarAviso()
  return saidas.delete(slot)
}

/** O principal tem o seu registro, que também diz qual era o celular. */
const estavaVinculado = (slot: number): boolean =>
  conectados.has(slot) || (slot === SLOT_PADRAO ? lerVinculo() !== null : store.numeroEstavaVinculado(slot))

const quemSaiu = (slot: number): string => `${comoSeChama(slot)} foi desconectado`

export function comoSeChama(slot: number): string {
  const numeros = store.numerosDeWhatsApp()
  const rotulo = numeros.find((numero) => numero.slot === slot)?.rotulo
  return numeros.length > 1 ? `O número "${rotulo}"` : 'O WhatsApp da empresa'
}
