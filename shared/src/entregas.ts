export type OrigemDaEntrega = { mensagemId: string; obrela: string; em: string; pedido: string }

/** `em` é a hora da última mudança, vazia quando não deu para ler. */
export type Entrega = { nome: string; caminho: string; bytes: number; em: string; origem?: OrigemDaEntrega }

export type ListaDeEntregas = { pasta: string; arquivos: Entrega[]; truncado: boolean; erro?: string }

/** O PDF que um HTML vira nasce ao lado dele, com o mesmo nome; nada quando o arquivo não é HTML. */
export function pdfDoHtml(arquivo: string): string | undefined {
  const pdf = arquivo.replace(/\.html?$/i, '.pdf')
  return pdf === arquivo ? undefined : pdf
}

export type AberturaDeEntrega = { ok: true } | { ok: false; erro: string }
