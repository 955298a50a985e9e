type Uso = { largura: number; altura: number; trocar(por: string, proporcao: number): Promise<unknown> }

const QUALIDADE = 0.85
/** Uma figura assim já pesa pouco, e um logo menor do que isto sai borrado quando se amplia. */
const LADO_QUE_FICA = 400
const EH_JPEG = /^[^,]*\.jpe?g\b|^data:image\/jpe?g/i
const EH_VETOR = /^[^,]*\.svg\b|^data:image\/svg/i
const ENDERECO_NO_FUNDO = /url\("([^"]*)"\)/g

/** A foto de um celular tem dez vezes os pontos que o papel mostra. `densidade`: os do papel em um pixel da página. */
export async function reduzirFotos(densidade: number): Promise<void> {
  // Uma por vez: vinte fotos abertas juntas não cabem na memória.
  for (const [endereco, usos] of fotosDaPagina()) await reduzir(endereco, usos, densidade).catch(() => {})
}

/** Por endereço: a foto que aparece muitas vezes entra no PDF uma vez só. */
function fotosDaPagina(): Map<string, Uso[]> {
  const fotos = new Map<string, Uso[]>()
  const anotar = (endereco: string, elemento: Element, trocar: Uso['trocar']) => {
    if (EH_VETOR.test(endereco)) return
    const { width: largura, height: altura } = elemento.getBoundingClientRect()
    fotos.set(endereco, [...(fotos.get(endereco) ?? []), { largura, altura, trocar }])
  }
  for (const imagem of document.images)
    if (imagem.naturalWidth > 0) anotar(imagem.currentSrc, imagem, (...nova) => trocarImagem(imagem, ...nova))
  for (const elemento of document.querySelectorAll<HTMLElement>('body, body *')) {
    const { backgroundImage, backgroundSize } = getComputedStyle(elemento)
    // No tamanho dela mesma, uma menor encolheria na página.
    if (backgroundSize === 'auto') continue
    for (const [fundo, endereco = ''] of backgroundImage.matchAll(ENDERECO_NO_FUNDO))
      anotar(endereco, elemento, (nova) => trocarFundo(elemento, fundo, nova))
  }
  return fotos
}

async function reduzir(endereco: string, usos: Uso[], densidade: number): Promise<void> {
  const foto = await abrir(endereco)
  const { naturalWidth, naturalHeight } = foto
  const noPapel = usos.map(({ largura, altura }) => Math.max(largura / naturalWidth, altura / naturalHeight))
  const minima = LADO_QUE_FICA / Math.max(naturalWidth, naturalHeight)
  const proporcao = Math.min(1, Math.max(minima, densidade * Math.max(...noPapel)))
  const ehJpeg = EH_JPEG.test(endereco)
  // O JPEG entra no PDF como é; os outros formatos entrariam quase sem compressão.
  if (ehJpeg && proporcao === 1) return

  const largura = Math.round(naturalWidth * proporcao)
  const nova = desenhar(novoPincel(largura, Math.round(naturalHeight * proporcao)), foto, ehJpeg)
  if (nova) await Promise.all(usos.map(({ trocar }) => trocar(nova, largura / naturalWidth)))
}

export function novoPincel(width: number, height: number): CanvasRenderingContext2D {
  const tela = Object.assign(document.createElement('canvas'), { width, height })
  return tela.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D
}

/** `null` para o logo e o gráfico: com poucas cores já são leves, e um JPEG lhes borraria os contornos. */
function desenhar(pincel: CanvasRenderingContext2D, foto: HTMLImageElement, ehJpeg: boolean): string | null {
  const { canvas: tela } = pincel
  pincel.imageSmoothingQuality = 'high'
  pincel.drawImage(foto, 0, 0, tela.width, tela.height)
  const emJpeg = () => tela.toDataURL('image/jpeg', QUALIDADE)
  if (ehJpeg) return emJpeg()
  const png = tela.toDataURL('image/png')
  // Sem perdas, nenhuma foto se comprime tanto.
  if (png.length < (tela.width * tela.height) / 2) return null
  const { data } = pincel.getImageData(0, 0, tela.width, tela.height)
  const transparente = data.some((valor, indice) => indice % 4 === 3 && valor < 255)
  return transparente ? png : emJpeg()
}

/** Com a densidade ao lado, a nova ocupa o lugar exato da antiga, qualquer que seja o estilo da página. */
async function trocarImagem(imagem: HTMLImageElement, nova: string, proporcao: number): Promise<void> {
  const chegou = new Promise((resolver) => imagem.addEventListener('load', resolver, { once: true }))
  if (imagem.parentElement instanceof HTMLPictureElement)
    for (const fonte of imagem.parentElement.querySelectorAll('source')) fonte.remove()
  // O `src` valeria por uma de densidade 1, que o navegador prefere.
  for (const antigo of ['src', 'sizes']) imagem.removeAttribute(antigo)
  imagem.srcset = `${nova} ${proporcao}x`
  await chegou
}

function trocarFundo(elemento: HTMLElement, fundo: string, nova: string): Promise<unknown> {
  const { backgroundImage } = getComputedStyle(elemento)
  elemento.style.setProperty(
    'background-image',
    backgroundImage.replace(fundo, `url("${nova}")`),
    'important',
  )
  return abrir(nova)
}

export function abrir(endereco: string): Promise<HTMLImageElement> {
  return new Promise((resolver, rejeitar) => {
    const foto = new Image()
    foto.onload = () => resolver(foto)
    foto.onerror = rejeitar
    foto.src = endereco
  })
}
