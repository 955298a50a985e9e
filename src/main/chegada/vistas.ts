const TETO_DE_VISTAS = 500
const VISTAS_DEPOIS_DA_PODA = 400

/** Na ordem de chegada. */
const mensagensVistas = new Set<string>()

/** A mesma mensagem pode vir pelo relay e pelo webhook, ou de novo depois de uma queda. */
export function mensagemNova(id: string | undefined): boolean {
  if (!id) return true
  if (mensagensVistas.has(id)) return false
  mensagensVistas.add(id)
  if (mensagensVistas.size > TETO_DE_VISTAS) {
    for (const antiga of [...mensagensVistas].slice(0, -VISTAS_DEPOIS_DA_PODA)) mensagensVistas.delete(antiga)
  }
  return true
}

export function esquecerMensagensVistas(): void {
  mensagensVistas.clear()
}
