import type { Ant } from '#shared/obrelas'

/** O registro na tela, e o pedido de lê-lo de novo. */
export type DaObrela = { ant: Ant; recarregar: () => void }
