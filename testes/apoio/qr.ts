import jsQR from 'jsqr'
import type { Locator } from 'playwright-core'

/** O que uma câmera leria apontada para este pedaço da tela, como ele está pintado; vazio quando não há QR. */
export async function lerQr(alvo: Locator): Promise<string> {
  const foto = (await alvo.screenshot()).toString('base64')
  const [largura, altura, pontos] = await alvo.page().evaluate<[number, number, string]>(`(async () => {
    const imagem = await createImageBitmap(new Blob([Uint8Array.from(atob('${foto}'), (letra) => letra.charCodeAt(0))]))
    const pincel = new OffscreenCanvas(imagem.width, imagem.height).getContext('2d')
    pincel.drawImage(imagem, 0, 0)
    return [imagem.width, imagem.height, pincel.getImageData(0, 0, imagem.width, imagem.height).data.join()]
  })()`)
  // A câmera de um celular não inverte as cores.
  const opcoes = { inversionAttempts: 'dontInvert' } as const
  return jsQR(Uint8ClampedArray.from(pontos.split(','), Number), largura, altura, opcoes)?.data ?? ''
}
