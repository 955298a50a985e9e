/** De mais de um contato, ou de um que já não se sabe qual é: só o gestor usa. */
export const DE_ALGUM_CONTATO = 'algum'
/** A pedido do gestor, só com o que ela lembra dos contatos: nenhum deles o usa, e nenhum o ditou agora. */
export const SO_DO_GESTOR = 'gestor'

/** Sem contato, o conteúdo é da empresa. */
export function juntarContatos(a: string | undefined, b: string | undefined): string | undefined {
  if (!a || !b) return a || b
  return a === b ? a : DE_ALGUM_CONTATO
}

export const serveAoContato = (doConteudo: string | undefined, contato: string): boolean =>
  !doConteudo || (doConteudo === contato && contato !== DE_ALGUM_CONTATO)
