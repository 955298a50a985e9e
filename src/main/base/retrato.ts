import { createHash } from 'node:crypto'

/** Reconhece o arquivo que ele abriu: outro conteúdo, no mesmo lugar, ele não leu. */
export const retratoDoConteudo = (conteudo: Buffer): string =>
  createHash('sha256').update(conteudo).digest('hex')
