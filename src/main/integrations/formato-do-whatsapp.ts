/** A conversão roda no processo principal: toda busca daqui é linear, e acima disto nem se tenta. */
const TETO_DA_CONVERSAO = 100_000

const CERCA = '```'
const CODIGO_NA_LINHA = /(`[^`\n]*`)/
const TITULO = /^[ \t]{0,3}#{1,6}[ \t]+(.*)$/gm

// Só na beira de uma palavra: "2**10", um CPF mascarado e um código Pix têm de chegar como saíram.
const NEGRITO = /(?<=^|[\s([{«"'])\*\*([^\s*](?:[^\n*]*[^\s*])?)\*\*(?=$|[\s.,;:!?)\]}»"'])/g
const RISCADO = /(?<=^|[\s([{«"'])~~([^\s~](?:[^\n~]*[^\s~])?)~~(?=$|[\s.,;:!?)\]}»"'])/g

// Casa também o link que não fecha, para não reler o mesmo trecho a cada "[".
const COMECO_DE_LINK = /\[([^\]\n]+)(?:\]\((https?:\/\/[^\s)]+)(\))?)?/g

/** Toda linha leva a barra da citação: nada do que ela escreveu passa por palavras do aplicativo. */
export const citar = (texto: string): string => texto.replace(/^/gm, '> ')

/** O Markdown de uma Obrela nas marcas do WhatsApp; o que está entre crases não muda. */
export function paraFormatoDoWhatsApp(texto: string): string {
  if (!texto || texto.length > TETO_DA_CONVERSAO) return texto
  return nosPares(texto.split(CERCA), converterForaDeCodigo).join(CERCA)
}

/** Os títulos vêm antes das crases: o que sobra de uma linha depois de um código não é começo de linha. */
function converterForaDeCodigo(texto: string): string {
  return foraDasCrases(texto.replace(TITULO, converterTitulo), converterTrecho)
}

function converterTitulo(linha: string, bruto: string): string {
  const titulo = foraDasCrases(semFechamentoDeTitulo(bruto), (trecho) => trecho.replace(NEGRITO, '$1')).trim()
  return titulo ? `*${titulo}*` : linha
}

/** O "#" colado a uma palavra, como em "C#", é parte dela. */
function semFechamentoDeTitulo(bruto: string): string {
  const titulo = bruto.trimEnd()
  let fim = titulo.length
  while (titulo[fim - 1] === '#') fim--
  return fim === 0 || /[ \t]/.test(titulo.charAt(fim - 1)) ? titulo.slice(0, fim) : titulo
}

function converterTrecho(trecho: string): string {
  return trecho
    .replace(NEGRITO, '*$1*')
    .replace(RISCADO, '~$1~')
    .replace(COMECO_DE_LINK, (tudo, rotulo, endereco, fechou) => (fechou ? `${rotulo} (${endereco})` : tudo))
}

function foraDasCrases(texto: string, converter: (trecho: string) => string): string {
  return nosPares(texto.split(CODIGO_NA_LINHA), converter).join('')
}

/** Partido nas crases, o texto alterna: nas posições pares está o que fica fora delas. */
function nosPares(pedacos: string[], converter: (pedaco: string) => string): string[] {
  return pedacos.map((pedaco, i) => (i % 2 === 0 ? converter(pedaco) : pedaco))
}
