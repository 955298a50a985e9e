import { primeirosCaracteres } from '#main/base/texto'
import { getQrDataUrl, getSessionStatus } from '#main/integrations/whatsapp'
import { store } from '#main/store/store'
import { confirmar } from '#main/tela/confirmacao'
import { avisarTela } from '#main/tela/janela-principal'
import { notify, revogarNotificacoes } from '#main/tela/notificacoes'
import { avisarPassesMudaram } from '#main/whatsapp/passes'
import { desvincular, infoDoNumero } from '#main/whatsapp/saidas'
import type { Atendentes } from '#shared/canais'
import {
  canalDoNumero,
  type NumeroAdicionado,
  SLOT_PADRAO,
  type StatusDoNumero,
  slotDoPedido,
  TETO_NUMEROS_WHATSAPP,
} from '#shared/numeros'
import { TELAS } from '#shared/telas'
import { largarOsClientesDoNumero } from './limpeza'

const TETO_DO_ROTULO_PEDIDO = 40

const O_QUE_A_REMOCAO_LEVA = `O WhatsApp dele é desconectado e as mensagens desse número somem do ${TELAS.obreleiro} (é feed de conversa, não histórico).

As Obrelas que atendiam só ele param de receber mensagem.

Nenhuma conversa é apagada no celular.`

const LUGAR_AINDA_OCUPADO =
  'Não adicionei o número: o WhatsApp que você removeu antes continua vinculado, e não consegui desconectá-lo agora. Confira a internet e tente de novo.'

export const canaisDosNumeros = {
  'whatsapp:status': getSessionStatus,
  'whatsapp:info': infoDoNumero,
  'whatsapp:qr': getQrDataUrl,
  'whatsapp:numeros': () => store.numerosDeWhatsApp(),
  'whatsapp:statusDosNumeros': statusDosNumeros,
  'whatsapp:numeroAdicionar': adicionarNumero,
  'whatsapp:numeroRenomear': renomearNumero,
  'whatsapp:numeroRemover': removerNumero,
} satisfies Atendentes

function statusDosNumeros(): Promise<StatusDoNumero[]> {
  return Promise.all(
    store.numerosDeWhatsApp().map(async ({ slot }) => {
      const { status, saiu } = await infoDoNumero(slot)
      return { slot, status, ...(saiu && { saiu }) }
    }),
  )
}

async function adicionarNumero(rotulo: string): Promise<NumeroAdicionado> {
  if (!(await desocuparOProximoSlot())) return { ok: false, erro: LUGAR_AINDA_OCUPADO }
  const numero = store.adicionarNumeroWhatsApp(primeirosCaracteres(rotulo, TETO_DO_ROTULO_PEDIDO))
  if (!numero) return { ok: false, erro: `Você já tem ${TETO_NUMEROS_WHATSAPP} números.` }
  avisarTela('talvim:antsChanged')
  return { ok: true, numero }
}

/** O número novo não pode nascer ligado ao celular do que foi removido, nem com as mensagens dele. */
async function desocuparOProximoSlot(): Promise<boolean> {
  const slot = store.proximoSlotSeAindaVinculado()
  if (slot === null) return true
  try {
    await desvincular(slot)
  } catch (erro) {
    console.error('[whatsapp] o número removido', slot, 'continua vinculado:', erro)
    return false
  }
  store.limparCanal(canalDoNumero(slot))
  store.marcarSlotDesconectado(slot)
  // Durante a espera outro número pode ter saído, e o próximo slot já não ser este.
  return desocuparOProximoSlot()
}

function renomearNumero(slot: number, rotulo: string): boolean {
  const mudou = store.renomearNumeroWhatsApp(slot, rotulo)
  if (mudou) avisarTela('talvim:antsChanged')
  return mudou
}

/** O principal não se remove: desconectá-lo é a remoção dele. */
async function removerNumero(slot: number): Promise<boolean> {
  if (slot === SLOT_PADRAO || slotDoPedido(slot) !== slot) return false
  const rotulo = rotuloDoSlot(slot)
  if (!(await confirmarRemocao(rotulo))) return false

  const aindaVinculado = !(await desconectarORemovido(slot))
  largarOsClientesDoNumero(slot)
  if (!store.removerNumeroWhatsApp(slot, aindaVinculado)) return false
  revogarNotificacoes()
  avisarTela('talvim:antsChanged')
  avisarPassesMudaram()
  if (aindaVinculado) avisarQueContinuaVinculado(rotulo)
  return true
}

function rotuloDoSlot(slot: number): string {
  return store.numerosDeWhatsApp().find((numero) => numero.slot === slot)?.rotulo || `Número ${slot + 1}`
}

function confirmarRemocao(rotulo: string): Promise<boolean> {
  return confirmar(`Remover "${rotulo}"`, {
    titulo: 'Remover número',
    mensagem: `Remover o número "${rotulo}"?`,
    detalhe: O_QUE_A_REMOCAO_LEVA,
    tipo: 'aviso',
  })
}

async function desconectarORemovido(slot: number): Promise<boolean> {
  try {
    await desvincular(slot)
    return true
  } catch (erro) {
    console.error('[whatsapp] logout do número', slot, 'falhou — removendo local mesmo assim:', erro)
    return false
  }
}

function avisarQueContinuaVinculado(rotulo: string): void {
  notify(
    `O número "${rotulo}" continua vinculado`,
    'Ele saiu do Talvim, mas não do celular. Lá, desconecte-o em Aparelhos conectados.',
  )
}
