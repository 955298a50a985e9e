export type Trecho = { tipo: 'texto' | 'forte' | 'italico' | 'codigo'; texto: string }
export type Bloco = { tipo: 'texto' | 'titulo' | 'item' | 'codigo'; texto: string }

/** Cada linha é um bloco; só o código, entre linhas de três crases, junta várias. */
export function blocosDoTexto(texto: string): Bloco[] {
  const blocos: Bloco[] = []
  let codigo: Bloco | undefined
  for (const linha of texto.split('\n')) {
    if (linha.startsWith('```')) {
      codigo = codigo ? undefined : { tipo: 'codigo', texto: '' }
      if (codigo) blocos.push(codigo)
    } else if (codigo) codigo.texto += codigo.texto ? `\n${linha}` : linha
    else blocos.push(blocoDaLinha(linha))
  }
  return blocos
}

function blocoDaLinha(linha: string): Bloco {
  const [, marca, resto] = /^(#{1,4}|[-*•]) +(\S.*)$/.exec(linha) ?? []
  if (!marca || !resto) return { tipo: 'texto', texto: linha }
  return { tipo: marca.startsWith('#') ? 'titulo' : 'item', texto: resto }
}

// Só vale a marca encostada no texto e solta por fora: "2**10" e "*args" ficam como estão.
const MARCAS =
  /`(?<codigo>[^`]+)`|(?<![\p{L}\p{N}*])(?:\*\*(?<forte>[^\s*][^*]*)\*\*|\*(?<italico>[^\s*][^*]*)\*)(?![\p{L}\p{N}*])/gu

export function trechosDaLinha(linha: string): Trecho[] {
  const trechos: Trecho[] = []
  let fim = 0
  for (const achada of linha.matchAll(MARCAS)) {
    const [[tipo, texto] = []] = Object.entries(achada.groups ?? {}).filter(([, valor]) => valor)
    if (!tipo || !texto || /\s$/.test(texto)) continue
    if (achada.index > fim) trechos.push({ tipo: 'texto', texto: linha.slice(fim, achada.index) })
    trechos.push({ tipo: tipo as Trecho['tipo'], texto })
    fim = achada.index + achada[0].length
  }
  if (fim < linha.length) trechos.push({ tipo: 'texto', texto: linha.slice(fim) })
  return trechos
}

export const semMarcas = (texto: string): string =>
  blocosDoTexto(texto)
    .map((bloco) => (bloco.tipo === 'codigo' ? bloco.texto : semMarcasNaLinha(bloco.texto)))
    .join('\n')

const semMarcasNaLinha = (linha: string): string =>
  trechosDaLinha(linha)
    .map((trecho) => trecho.texto)
    .join('')
