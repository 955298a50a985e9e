/** O que o gestor mudou e o processo principal ainda não confirmou. */
export type Pendente = {
  /** Responde se ficou salvo. */
  salvarAgora: () => Promise<boolean>
  /** A página está acabando: manda o que houver, sem esperar a vez. */
  despejar?: () => void
}

const PRAZO = 5_000

export const pendentes = new Set<Pendente>()

/** Responde se tudo ficou salvo; um disco que não responde não prende quem quer sair. */
export function salvarPendentes(): Promise<boolean> {
  const salvos = Promise.all([...pendentes].map((pendente) => pendente.salvarAgora()))
  const prazo = new Promise<false>((resolver) => setTimeout(resolver, PRAZO, false))
  return Promise.race([salvos.then((todos) => todos.every(Boolean)), prazo])
}

/** O X da janela pode não dar tempo nenhum à página: por isso há mais de uma porta. */
export function salvarAoSairDoAplicativo(): void {
  const despejar = () => {
    for (const pendente of pendentes) pendente.despejar?.()
  }
  talvim.on.antesDeFechar(async () => void (await salvarPendentes()))
  window.addEventListener('beforeunload', despejar)
  window.addEventListener('pagehide', despejar)
  window.addEventListener('blur', () => void salvarPendentes())
}
