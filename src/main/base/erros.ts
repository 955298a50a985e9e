/** O que se lança nem sempre é um `Error`. */
export const mensagemDoErro = (erro: unknown): string => (erro instanceof Error ? erro.message : String(erro))

/** A palavra do sistema para uma falha de disco, como "ENOENT". */
export const codigoDoErro = (erro: unknown): unknown =>
  erro instanceof Error && 'code' in erro ? erro.code : undefined
