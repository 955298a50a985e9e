import { citarEmUmaLinha } from '#main/agents/terceiros/citacao'
import { enumerar, umaLinha } from '#main/base/texto'
import { dizerNaConversa } from '#main/decisoes/mostrar'
import { store } from '#main/store/store'
import type { HillMessage } from '#shared/mensagens'

const TAMANHO_DA_CITACAO = 160

/** Ao fechar e, se ele caiu ou a luz acabou, ao abrir: o que o gestor pediu, e ninguém terminou. */
export function contarPedidosInterrompidos(): void {
  const noMeio = store.listMessages().filter(({ emAndamento }) => emAndamento)
  for (const canal of new Set(noMeio.map(({ channelId }) => channelId))) {
    const pedidos = noMeio.filter(({ channelId }) => channelId === canal)
    const { id } = dizerNaConversa(canal, interrompidos(pedidos))
    // Onde ele pediu; de lá, só quando o aplicativo abrir.
    if (pedidos.some(({ via }) => via)) store.anotarPorDizer([{ mensagem: id, como: 'resposta' }])
  }
  store.largarPedidos()
}

const interrompidos = (pedidos: HillMessage[]): string =>
  `O Talvim fechou antes de isto ficar pronto: ${enumerar(pedidos.map(({ text }) => citarEmUmaLinha(umaLinha(text, TAMANHO_DA_CITACAO))))}. Confira o que já saiu, e peça de novo o que faltou.`
