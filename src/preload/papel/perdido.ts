import { comEstilo, textos, trechoDe } from './elementos'
import { barrasFixas } from './fixos'
import { abrir, novoPincel } from './fotos'

/** O miolo de cada linha de um texto: nas beiradas, as linhas vizinhas se encostam sem se cobrir. */
type NaTela = { texto: Text; miolos: DOMRect[] }

const TETO_DO_TRECHO = 80
/** Abaixo disto é uma marca-d'água, que não se lê nem esconde o que está embaixo. */
const OPACO = 0.4
/** O texto que a página tira da vista de propósito vai para muito longe. */
const FORA_DE_PROPOSITO = -1000
/** Em partes da altura da linha: o risco em um preço antigo é mais fino do que isto. */
const PASSO = 0.09

let procura: AsyncGenerator<undefined, string, string> | undefined

/**
 * O começo do primeiro texto que não se lê inteiro, porque algo o corta ou cobre; vazio quando tudo se lê. Enquanto
 * responde `null`, quer ser chamada de novo, com uma foto da tela como ela ficou.
 */
export async function textoPerdido(noPapel: boolean, foto: string): Promise<string | null> {
  procura ??= procurar(noPapel)
  const { done, value } = await procura.next(foto)
  if (done) procura = undefined
  return done ? value : null
}

async function* procurar(noPapel: boolean): AsyncGenerator<undefined, string, string> {
  for (const animacao of document.getAnimations()) terminar(animacao)
  const disfarces = disfarcar(noPapel)
  try {
    const soltas = comEstilo(estaSolta)
    const paraLer = [...textos()].filter(eParaLer)
    const fim = noPapel ? document.documentElement.scrollHeight : 1
    for (let alto = 0; alto < fim; alto += innerHeight) {
      scrollTo(0, alto)
      const estaAqui = ({ top, bottom }: DOMRect) =>
        !noPapel || (top < innerHeight && (bottom > 0 || alto === 0))
      // No papel nada corta um texto, e só o que está solto na página o cobre.
      if (noPapel && !soltas.some((caixa) => estaAqui(caixa.getBoundingClientRect()))) continue
      for (const camada of emCamadas(paraLer.map(naTela).filter(({ miolos }) => miolos.some(estaAqui)))) {
        const { data, width } = yield* pintar(camada)
        // A foto de um cartaz é menor do que ele.
        const escala = width / innerWidth
        const aparece = ({ x, y }: DOMPoint) => {
          // O resto da letra está na outra folha.
          if (noPapel && (y >= innerHeight || (y < 0 && alto > 0))) return true
          const inicio = 4 * (Math.floor(y * escala) * width + Math.floor(x * escala))
          const cores = data.subarray(inicio, inicio + 3)
          return x >= 0 && x < innerWidth && y >= 0 && cores.some((tom) => tom >= OPACO * 255)
        }
        for (const { texto } of camada) {
          const indice = palavraCortada(texto, aparece)
          if (indice !== undefined) return comecoDoTrecho(texto, indice)
        }
      }
    }
    return ''
  } finally {
    scrollTo(0, 0)
    for (const disfarce of disfarces) disfarce.cancel()
  }
}

/** Senão o que ainda vai aparecer na tela faltaria na peça. */
function terminar(animacao: Animation): void {
  if (animacao.effect?.getComputedTiming().endTime === Number.POSITIVE_INFINITY) animacao.cancel()
  else animacao.finish()
}

function disfarcar(noPapel: boolean): Animation[] {
  // As fixas já têm o seu lugar em cada folha, e as outras só grudam no alto quando a página rola.
  const grudam = comEstilo(({ position }) => position === 'sticky')
  const barras = noPapel ? [...barrasFixas().map(({ barra }) => barra), ...grudam] : []
  // O degradê que enche as letras acaba na borda da caixa, e leva junto o til que passa dela.
  const degrades = comEstilo(({ backgroundClip }) => backgroundClip === 'text')
  return [
    ...barras.map((barra) => barra.animate({ visibility: 'hidden' }, { fill: 'forwards' })),
    ...degrades.map((caixa) => caixa.animate({ clipPath: 'inset(0)' }, { fill: 'forwards' })),
  ]
}

function estaSolta({ visibility, position, transform, translate, margin }: CSSStyleDeclaration): boolean {
  const mudouDeLugar = transform !== 'none' || translate !== 'none' || margin.includes('-')
  return visibility === 'visible' && (mudouDeLugar || /absolute|fixed/.test(position))
}

function eParaLer({ parentElement: dono }: Text): boolean {
  if (!dono || dono.closest('[aria-hidden="true"]')) return false
  const { visibility, color } = getComputedStyle(dono)
  // Sem cor nenhuma, as letras mostram o fundo delas.
  let forca = Number(/(?:^rgba.*,|\/)\s*([\d.]+)\)$/.exec(color)?.[1]) || 1
  for (let caixa: Element | null = dono; caixa; caixa = caixa.parentElement) {
    const { opacity, overflow, zIndex } = getComputedStyle(caixa)
    const { width, height } = caixa.getBoundingClientRect()
    // O texto que só um leitor de tela encontra mora em uma caixa de um ponto; o posto atrás de tudo é enfeite.
    if (((width <= 1 || height <= 1) && overflow !== 'visible') || Number(zIndex) < 0) return false
    forca *= Number(opacity)
  }
  return visibility === 'visible' && forca >= OPACO
}

function naTela(texto: Text): NaTela {
  const linhas = [...trechoDe(texto).getClientRects()].filter(({ right }) => right > FORA_DE_PROPOSITO)
  const miolo = ({ x, y, width, height }: DOMRect) =>
    new DOMRect(x + 1, y + height / 5, width - 2, height * 0.6)
  return { texto, miolos: linhas.map(miolo) }
}

/** Em uma camada ninguém se cruza: o lugar pintado de um texto taparia o que as letras dele escondem. */
function emCamadas(todos: NaTela[]): NaTela[][] {
  const camadas: NaTela[][] = []
  for (const um of todos) {
    const toca = (outro: NaTela) => um.miolos.some((a) => outro.miolos.some((b) => cruzam(a, b)))
    const livre = camadas.find((camada) => !camada.some(toca))
    if (livre) livre.push(um)
    else camadas.push([um])
  }
  return camadas
}

const cruzam = (a: DOMRect, b: DOMRect): boolean =>
  a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom

/** O lugar das letras fica preto, e depois branco: onde a foto não muda, algo as corta ou cobre. */
async function* pintar(camada: NaTela[]): AsyncGenerator<undefined, ImageData, string> {
  const fotos: HTMLImageElement[] = []
  const tinta = new CSSStyleSheet()
  document.adoptedStyleSheets.push(tinta)
  CSS.highlights.set('letras', new Highlight(...camada.map(({ texto }) => trechoDe(texto))))
  for (const cor of ['#000', '#fff']) {
    tinta.replaceSync(`text, text * { fill: ${cor} !important }
      ::highlight(letras) { background: ${cor}; color: ${cor}; -webkit-text-fill-color: ${cor}; text-shadow: none }`)
    fotos.push(await abrir(`data:image/png;base64,${yield}`))
  }
  CSS.highlights.delete('letras')
  document.adoptedStyleSheets.pop()
  const { width = 0, height = 0 } = fotos[0] ?? {}
  const diferenca = novoPincel(width, height)
  diferenca.globalCompositeOperation = 'difference'
  for (const foto of fotos) diferenca.drawImage(foto, 0, 0)
  return diferenca.getImageData(0, 0, width, height)
}

/** O começo da primeira palavra a que falta um pedaço de uma letra. */
function palavraCortada(texto: Text, aparece: (ponto: DOMPoint) => boolean): number | undefined {
  const estilo = getComputedStyle(texto.parentElement ?? document.body)
  const pincel = novoPincel(1, 1)
  pincel.font = `${estilo.fontStyle} ${estilo.fontWeight} ${estilo.fontSize} ${estilo.fontFamily}`
  pincel.letterSpacing = estilo.letterSpacing
  const comoSai = (letra: string) => (estilo.textTransform === 'uppercase' ? letra.toUpperCase() : letra)
  for (const { 0: letra, index } of texto.data.matchAll(/[\p{L}\p{N}\p{Sc}%]/gu)) {
    const [caixa] = trechoDe(texto, index, index + letra.length).getClientRects()
    // Na quebra de uma linha há dois: o do fim dela, e o do começo da outra.
    const cursor = [...trechoDe(texto, index, index).getClientRects()].at(-1)
    if (!caixa?.width || !cursor) continue
    const colunas = colunasDoDesenho(pincel.measureText(comoSai(letra)))
    const [x, y] = [cursor.x + cursor.width / 2, cursor.y + cursor.height / 2]
    const largura = [2 * (caixa.x - x) + caixa.width, 2 * (caixa.y - y) + caixa.height]
    // O cursor diz quanto a letra foi girada ou inclinada, mas não para que lado.
    const temBuraco = [cursor.width, -cursor.width].every((lado) => {
      const naTela = new DOMMatrix([...largura, lado, cursor.height, x - lado / 2, cursor.y])
      const vistas = colunas.map((coluna) => coluna.map((ponto) => aparece(naTela.transformPoint(ponto))))
      // Um risco ao longo da linha esconde um ponto só de cada coluna.
      return vistas.some((coluna) => coluna.some((visto, i) => !visto && coluna[i + 1] === false))
    })
    if (temBuraco) return texto.data.slice(0, index).search(/\S*$/)
  }
  return undefined
}

/** Em partes da caixa da letra. */
function colunasDoDesenho(letra: TextMetrics): DOMPointInit[][] {
  const { fontBoundingBoxAscent: base, fontBoundingBoxDescent: resto } = letra
  const altura = base + resto
  // As medidas vêm arredondadas para fora, e o que sai da caixa não foi pintado.
  const partes = (de: number, ate: number, total: number) => {
    const [inicio, fim] = [Math.max(0, de) + 1, Math.min(total, ate) - 1]
    const passos = Math.max(1, Math.floor((fim - inicio) / (altura * PASSO)))
    return Array.from({ length: passos + 1 }, (_, i) => (inicio + ((fim - inicio) * i) / passos) / total)
  }
  const linhas = partes(base - letra.actualBoundingBoxAscent, base + letra.actualBoundingBoxDescent, altura)
  const colunas = partes(-letra.actualBoundingBoxLeft, letra.actualBoundingBoxRight, letra.width)
  return colunas.map((x) => linhas.map((y) => ({ x, y })))
}

/** Até o fim do parágrafo: o preço costuma estar em pedaços. */
function comecoDoTrecho(texto: Text, indice: number): string {
  let paragrafo: Element = texto.parentElement ?? document.body
  while (paragrafo.parentElement && getComputedStyle(paragrafo).display === 'inline')
    paragrafo = paragrafo.parentElement
  const trecho = trechoDe(texto, indice)
  trecho.setEnd(paragrafo, paragrafo.childNodes.length)
  return String(trecho).replace(/\s+/g, ' ').trim().slice(0, TETO_DO_TRECHO)
}
