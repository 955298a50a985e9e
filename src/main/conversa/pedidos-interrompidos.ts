import { emLista, umaLinha } from '#main/base/texto'
import { dizerNaConversa } from '#main/decisoes/mostrar'
import { store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'
import { TELAS } from '#shared/telas'

const TAMANHO_DA_CITACAO = 160

/** Ao abrir: o que ele pediu, e que ninguém terminou porque o aplicativo caiu ou a luz acabou. */
export function contarPedidosInterrompidos(): void {
  const noMeio = store.listMessages().filter(({ emAndamento }) => emAndamento)
  for (const canal of new Set(noMeio.map(({ channelId }) => channelId)))
    dizerNaConversa(canal, interrompidos(noMeio.filter(({ channelId }) => channelId === canal)))
  store.largarPedidos()
}

const interrompidos = (pedidos: HillMessage[]): string =>
  `O aplicativo fechou de repente, ou o computador desligou, antes de isto ficar pronto:

${emLista(pedidos.map(({ text }) => `«${umaLinha(text, TAMANHO_DA_CITACAO)}»`))}

Uma parte pode ter sido feita. Veja em ${TELAS.relatorios} e no celular da empresa o que já saiu, e peça de novo o que faltou.`
