import { useLeitura } from '../pecas/useLeitura'

/** A margem em branco que a norma do QR pede, em módulos. */
const MARGEM = 4

/** Preto no branco em qualquer tema: a câmera não lê o contrário. Sem ele, a chave ao lado ainda serve. */
export function QrDaChave({ uri }: { uri: string }) {
  const { valor } = useLeitura({
    ler: async () => (await import('uqr')).encode(uri, { ecc: 'M', border: MARGEM }),
    chave: uri,
    rastro: '[token] não consegui desenhar o QR da chave',
  })
  const lado = valor?.size ?? 1
  const modulos = valor?.data.flatMap((linha, y) =>
    linha.map((preto, x) => (preto ? `M${x} ${y}h1v1h-1z` : '')),
  )
  return (
    <figure className="gestor-qr">
      <svg
        role="img"
        aria-label="QR Code da chave"
        viewBox={`0 0 ${lado} ${lado}`}
        shapeRendering="crispEdges"
      >
        <rect width={lado} height={lado} fill="#fff" />
        <path d={modulos?.join('')} fill="#000" />
      </svg>
      <figcaption className="nota">ou leia pela câmera do autenticador</figcaption>
    </figure>
  )
}
