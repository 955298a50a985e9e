import jsQR from 'jsqr'
import type { Locator } from 'playwright-core'

const LADO = 320

/** O que uma câmera leria nesta imagem; vazio quando não é um QR. */
export async function lerQr(imagem: Locator): Promise<string> {
  const endereco = JSON.stringify(await imagem.getAttribute('src'))
  const pontos = await imagem.page().evaluate<string>(`(async () => {
    const imagem = Object.assign(new Image(), { src: ${endereco} })
    await imagem.decode()
    const pincel = new OffscreenCanvas(${LADO}, ${LADO}).getContext('2d')
    pincel.drawImage(imagem, 0, 0, ${LADO}, ${LADO})
    return pincel.getImageData(0, 0, ${LADO}, ${LADO}).data.join()
  })()`)
  return jsQR(Uint8ClampedArray.from(pontos.split(','), Number), LADO, LADO)?.data ?? ''
}
