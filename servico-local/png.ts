import { crc32, deflateSync } from 'node:zlib'

export type Cor = [vermelho: number, verde: number, azul: number]

const ASSINATURA = Buffer.from('89504e470d0a1a0a', 'hex')
const OITO_BITS_EM_RGB = [8, 2]
const SEM_FILTRO = 0

/** Um PNG quadrado, com a cor que `pintar` der a cada ponto. */
export function desenharPng(lado: number, pintar: (x: number, y: number) => Cor): Buffer {
  const cabecalho = Buffer.concat([inteiro(lado), inteiro(lado), Buffer.from([...OITO_BITS_EM_RGB, 0, 0, 0])])
  const pontos = Array.from({ length: lado }, (_, ponto) => ponto)
  const linhas = pontos.map((y) => Buffer.from([SEM_FILTRO, ...pontos.flatMap((x) => pintar(x, y))]))
  return Buffer.concat([
    ASSINATURA,
    bloco('IHDR', cabecalho),
    bloco('IDAT', deflateSync(Buffer.concat(linhas))),
    bloco('IEND', Buffer.alloc(0)),
  ])
}

function bloco(tipo: string, dados: Buffer): Buffer {
  const corpo = Buffer.concat([Buffer.from(tipo), dados])
  return Buffer.concat([inteiro(dados.length), corpo, inteiro(crc32(corpo))])
}

function inteiro(valor: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(valor)
  return bytes
}
