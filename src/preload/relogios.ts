/** Quem responde a uma busca só depois que se para de digitar marca menos que isto; um aviso some depois de mais. */
const LOGO = 2_000
const GESTOS = ['click', 'input', 'change', 'keydown', 'submit']

type Marcar = (fazer: TimerHandler, demora?: number, ...dados: unknown[]) => number

/**
 * Diz se a página ainda vai fazer algo por causa de um gesto. Roda no mundo dela, antes dos scripts dela, e não lhe
 * deixa nome nenhum.
 */
export function contarRelogios(nome: string): void {
  if (window !== top) return
  const esperados = new Map<number, () => string>()
  const costumes = new Set<string>()
  let houveGesto = false
  for (const gesto of GESTOS) {
    addEventListener(
      gesto,
      () => {
        houveGesto = true
      },
      true,
    )
  }
  addEventListener(nome, (pergunta) => {
    if (!pergunta.cancelable) for (const chave of esperados.values()) costumes.add(chave())
    if ([...esperados.values()].some((chave) => !costumes.has(chave()))) pergunta.preventDefault()
  })

  const { setTimeout: marcar, clearTimeout: desmarcar } = window
  window.setTimeout = new Proxy(marcar as Marcar, {
    apply(_marcar, pagina, [fazer, demora = 0, ...dados]: Parameters<Marcar>) {
      if (typeof fazer !== 'function' || !houveGesto || demora >= LOGO)
        return Reflect.apply(marcar, pagina, [fazer, demora, ...dados])
      const relogio = Reflect.apply(marcar, pagina, [
        function (this: unknown, ...recebidos: unknown[]) {
          esperados.delete(relogio)
          return Reflect.apply(fazer, this, recebidos)
        },
        demora,
        ...dados,
      ])
      esperados.set(relogio, () => `${demora} ${fazer}`)
      return relogio
    },
  }) as typeof marcar
  window.clearTimeout = new Proxy(desmarcar, {
    apply(_desmarcar, pagina, [relogio]: [number]) {
      esperados.delete(relogio)
      return Reflect.apply(desmarcar, pagina, [relogio])
    },
  })
}
