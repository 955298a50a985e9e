export type OrigemDaEntrega = { mensagemId: string; obrela: string; em: string; pedido: string }

/** `em` é a hora da última mudança, vazia quando não deu para ler. */
export type Entrega = { nome: string; caminho: string; bytes: number; em: string; origem?: OrigemDaEntrega }

export type ListaDeEntregas = { pasta: string; arquivos: Entrega[]; truncado: boolean; erro?: string }

export type AberturaDeEntrega = { ok: true } | { ok: false; erro: string }
