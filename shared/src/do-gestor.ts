/** Nem o texto de um áudio nem o caminho de um documento vão à tela com a lista. */
export type ItemNaTela = { n: number; em: string; quando: string } & (
  | { tipo: 'audio'; tempo?: string }
  | { tipo: 'documento'; nome: string; bytes?: number }
)

/** O que o gestor mandou a uma Obrela pelo WhatsApp; `ligado` vale para o que ele mandar daqui em diante. */
export type OQueEleMandou = { ligado: boolean; dias: number; itens: ItemNaTela[] }

export type ApagadoPelaTela = { ok: boolean; apagou: number }
