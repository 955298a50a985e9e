import { inflateSync } from 'node:zlib'
import { type Cor, desenharPng } from '../../servico-local/png'

export const VERDE: Cor = [0, 128, 0]

/** Dentro de um PDF, cada quadrado se reconhece pelo lado. */
export const quadrado = (lado: number, cor: Cor = VERDE): Buffer => desenharPng(lado, () => cor)

/** `canto` é a cor do primeiro ponto, o único que nenhum filtro do PNG altera. */
export function olharPng(png: Buffer): { largura: number; altura: number; canto: number[] } {
  const dados: Buffer[] = []
  for (let bloco = 8; bloco < png.length; bloco += png.readUInt32BE(bloco) + 12)
    if (png.toString('latin1', bloco + 4, bloco + 8) === 'IDAT')
      dados.push(png.subarray(bloco + 8, bloco + 8 + png.readUInt32BE(bloco)))
  const canto = [...inflateSync(Buffer.concat(dados)).subarray(1, 4)]
  return { largura: png.readUInt32BE(16), altura: png.readUInt32BE(20), canto }
}

export function olharPdf(pdf: Buffer): {
  papel: number[]
  quadrados: number[]
  titulo: string
  /** O que se desenha em cada folha, na ordem delas. */
  folhas: string[]
  tintas: string
} {
  const texto = pdf.toString('latin1')
  const fluxos = [...texto.matchAll(/FlateDecode\n\/Length \d+>> stream\n(.*?)\nendstream/gs)]
  const desenhos = fluxos.map(([, fluxo = '']) =>
    inflateSync(Buffer.from(fluxo, 'latin1')).toString('latin1'),
  )
  const titulo = Buffer.from(/\/Title <FEFF(\w+)>/.exec(texto)?.[1] ?? '', 'hex')
  return {
    papel: (/\/MediaBox \[0 0 (\S+) (\S+)\]/.exec(texto) ?? [])
      .slice(1)
      .map((lado) => Math.round(Number(lado))),
    quadrados: [...texto.matchAll(/\/Width (\d+)\n\/Height \1\n/g)].map(([, lado]) => Number(lado)),
    titulo: titulo.swap16().toString('utf16le'),
    // Só o desenho de uma folha começa por virar a página: no PDF, a altura cresce para cima.
    folhas: desenhos.filter((desenho) => /^[\d.]+ 0 0 -/.test(desenho)),
    tintas: desenhos.join('\n'),
  }
}
