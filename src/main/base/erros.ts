/** O que se lança nem sempre é um `Error`. */
export const mensagemDoErro = (erro: unknown): string => (erro instanceof Error ? erro.message : String(erro))

/** A palavra do sistema para uma falha de disco, como "ENOENT". */
export const codigoDoErro = (erro: unknown): unknown =>
  erro instanceof Error && 'code' in erro ? erro.code : undefined

/** Para a falha que não muda nada, como a de fechar o que já fechou. */
export function ignorar(): undefined {}

/** Para anotar o que já aconteceu: um erro daqui faria o feito passar por falha, e alguém o repetiria. */
export function semFalhar(anotar: () => void, etiqueta: string): void {
  try {
    anotar()
  } catch (erro) {
    console.error(etiqueta, erro)
  }
}
