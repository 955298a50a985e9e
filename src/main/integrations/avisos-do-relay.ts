import { CONTATO_DO_SUPORTE } from '#main/base/ajustes'
import { haVinculado } from '#main/store/empresa/vinculados'
import { store } from '#main/store/store'
import { avisarTela } from '#main/tela/janela-principal'
import { notify } from '#main/tela/notificacoes'
import { chaveNaoAceita } from '#shared/contas'
import type { EstadoDoRelay } from '#shared/numeros'
import { estadoRelay } from './relay'

const PRAZO_ATE_AVISAR_DA_QUEDA = 2 * 60_000

let retirarAvisoDaQueda: (() => void) | undefined
let quedaTimer: NodeJS.Timeout | undefined

/** A tela vê cada oscilação; o gestor só é incomodado por uma queda que dura. */
export function onEstadoRelay(estado: EstadoDoRelay): void {
  avisarTela('talvim:monitor', estado)
  if (!estado.aoVivo) quedaTimer ??= setTimeout(avisarDaQueda, PRAZO_ATE_AVISAR_DA_QUEDA).unref()
  else if (estado.tentativas === 0) encerrarQueda()
}

function avisarDaQueda(): void {
  const { chaveRecusada } = estadoRelay()
  if (!chaveRecusada && !temNumeroNoWhatsApp()) {
    // O gestor pode conectar um antes de ela acabar.
    quedaTimer = undefined
    return
  }
  retirarAvisoDaQueda = notify(
    'Monitoramento do WhatsApp caiu',
    chaveRecusada
      ? chaveNaoAceita(CONTATO_DO_SUPORTE)
      : 'Estou tentando reconectar. Mensagens desse intervalo podem não chegar às Obrelas.',
  )
}

function encerrarQueda(): void {
  clearTimeout(quedaTimer)
  quedaTimer = undefined
  if (!retirarAvisoDaQueda) return
  retirarAvisoDaQueda()
  retirarAvisoDaQueda = undefined
  notify('WhatsApp ao vivo de novo', 'As mensagens voltaram a chegar.')
}

/** Dos extras, o serviço que não respondeu desde a abertura não disse nada: vale o que se sabia deles. */
const temNumeroNoWhatsApp = (): boolean =>
  haVinculado() || store.numerosDeWhatsApp().some(({ vinculado }) => vinculado)
