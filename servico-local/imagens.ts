/*
 * Stands in for an image service: it records each request, lets a test prepare the next outcomes,
 * and otherwise answers with a small PNG. Prepared outcomes form a queue used in order, one per
 * request, ahead of validation and the quota.
 */
import { createHash } from 'node:crypto'
import { criarEspera, type Espera } from './espera'
import { desenharPng } from './png'

export type PedidoDeImagem = {
  descricao: string
  entradas: { base64: string; tipo: string }[]
  resolucao?: string
}
type Resposta = [status: number, corpo: object]

const LADO = 128
const IMAGENS_DO_PERIODO = 100
/**
 * Past 20 requests, each new one pushes out the oldest.
 */
const TETO_DE_PEDIDOS_GUARDADOS = 20

/** Não desenha o que se pede: responde um degradê, com as cores tiradas da descrição. */
export class GeradorDeImagens {
  readonly pedidos: PedidoDeImagem[] = []
  private readonly imprevistos: (() => Promise<Resposta | undefined>)[] = []
  private geradas = 0

  /** O próximo pedido recebe esta resposta no lugar da imagem. */
  responder(status: number, corpo: object = {}): void {
    // A prepared answer does not use up the quota, since it returns before the count goes up.
    this.imprevistos.push(async () => [status, corpo])
  }

  /** O próximo pedido só é respondido depois de `soltar`. */
  segurar(): Espera {
    const espera = criarEspera()
    // The wait resolves to undefined, so once released the request goes on to the normal checks
    // and gets its image.
    this.imprevistos.push(espera.esperar)
    return espera
  }

  /**
   * The request is recorded before any waiting, so a test can inspect it while it is still held.
   */
  async atender(pedido: PedidoDeImagem): Promise<Resposta> {
    if (this.pedidos.push(pedido) > TETO_DE_PEDIDOS_GUARDADOS) this.pedidos.shift()
    const imprevisto = await this.imprevistos.shift()?.()
    if (imprevisto) return imprevisto
    if (typeof pedido.descricao !== 'string') return [400, { error: 'Faltou a descrição da imagem.' }]
    // The first image reports 99 left and the hundredth reports 0; the next request gets the 429.
    if (this.geradas === IMAGENS_DO_PERIODO)
      return [429, { error: 'Acabaram as imagens deste período.', codigo: 'teto-de-imagens' }]
    const base64 = degrade(pedido.descricao).toString('base64')
    return [200, { base64, tipo: 'image/png', restantes: IMAGENS_DO_PERIODO - ++this.geradas }]
  }
}

function degrade(descricao: string): Buffer {
  // The same description gives the same hash, and so the same colours.
  const resumo = createHash('sha256').update(descricao).digest()
  // Bytes 0 to 2 give the top colour and 3 to 5 the bottom one. With 200 above and 40 below, row
  // 64 of 128 gets 120.
  const tom = (canal: number, quanto: number) =>
    resumo.readUInt8(canal) * (1 - quanto) + resumo.readUInt8(canal + 3) * quanto
  return desenharPng(LADO, (_x, y) => [tom(0, y / LADO), tom(1, y / LADO), tom(2, y / LADO)])
}
