/*
 * Turns an address of the page into a response read from its folder: the path is decoded and
 * confined first, then read, and every failure ends in the same empty 404.
 */
import { readFile } from 'node:fs/promises'
import { extname, join, normalize, sep } from 'node:path'

type Arquivo = { status: number; headers: Record<string, string>; body: Buffer | string }

const TIPOS: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
}

/**
 * Everything starts forbidden, and each line opens one kind of content. Inline scripts and styles
 * stay blocked.
 */
const POLITICA = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self'",
  "img-src 'self' data: blob:",
  "media-src 'self' data: blob:",
  "font-src 'self'",
  "connect-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ')

const NAO_ACHADO: Arquivo = { status: 404, headers: {}, body: '' }

/** Responde um endereço da página com o arquivo que lhe cabe, e com nada de fora da pasta. */
export async function lerDaPagina(pasta: string, endereco: string): Promise<Arquivo> {
  const caminho = caminhoNaPasta(pasta, new URL(endereco).pathname)
  if (!caminho) return NAO_ACHADO
  try {
    const body = await readFile(caminho)
    // An extension outside the table goes out as plain bytes, and `nosniff` keeps the browser from
    // guessing another type.
    const tipo = TIPOS[extname(caminho).toLowerCase()] ?? 'application/octet-stream'
    return {
      status: 200,
      headers: {
        'content-type': tipo,
        'content-security-policy': POLITICA,
        'x-content-type-options': 'nosniff',
        'referrer-policy': 'no-referrer',
      },
      body,
    }
  } catch {
    return NAO_ACHADO
  }
}

function caminhoNaPasta(pasta: string, pedido: string): string | undefined {
  try {
    // Decoding comes before normalizing, so that an encoded `..%2f` is also resolved. The final
    // separator matters: without it, `/app/pagina-2` would pass as being inside `/app/pagina`.
    const caminho = normalize(join(pasta, pedido === '/' ? 'index.html' : decodeURIComponent(pedido)))
    return caminho.startsWith(normalize(pasta) + sep) ? caminho : undefined
  } catch {
    return undefined
  }
}
