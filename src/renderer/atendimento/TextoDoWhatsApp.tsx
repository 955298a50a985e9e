const DESENHOS = { '*': 'strong', _: 'em', '~': 's', '`': 'code', '```': 'code' } as const

// Como no celular: as marcas ficam coladas ao texto, soltas por fora e na mesma linha.
const MARCADO = /(?<![\p{L}\p{N}])(```|[*_~`])(?!\s|\1)([^\n]*?\S)\1(?![\p{L}\p{N}])/u

/** As marcas do WhatsApp, como o cliente as vê. */
export function TextoDoWhatsApp({ texto }: { texto: string }) {
  // Cada marca encontrada dá três pedaços: o texto antes dela, a marca e o que ela envolve.
  const pedacos = texto.split(MARCADO)
  return pedacos.map((pedaco, i) => {
    if (i % 3 === 0) return pedaco
    if (i % 3 === 1) return null
    const Desenho = DESENHOS[pedacos[i - 1] as keyof typeof DESENHOS]
    return <Desenho key={i}>{Desenho === 'code' ? pedaco : <TextoDoWhatsApp texto={pedaco} />}</Desenho>
  })
}
