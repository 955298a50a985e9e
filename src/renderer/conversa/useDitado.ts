import { useEffect, useState } from 'react'

/** O ditado é do Windows: sem ele, o microfone não aparece. */
export function useDitado() {
  const [disponivel, setDisponivel] = useState(false)
  const [ditando, setDitando] = useState(false)

  useEffect(() => {
    talvim.ditado.disponivel().then(setDisponivel, () => {})
    talvim.ditado.estado().then(
      (estado) => setDitando(estado.ditando),
      () => {},
    )
  }, [])

  async function alternar(): Promise<void> {
    const { ditando, erro } = await talvim.ditado.alternar()
    setDitando(ditando)
    if (erro) alert(erro)
  }
  return { disponivel, ditando, alternar }
}

export type Ditado = ReturnType<typeof useDitado>
