import { useEffect, useState } from 'react'
import { avisarFalha } from './avisar-falha'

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

  function alternar(): void {
    talvim.ditado.alternar().then(({ ditando, erro }) => {
      setDitando(ditando)
      if (erro) alert(erro)
    }, avisarFalha('Não consegui falar com o ditado do Windows. Tente de novo.'))
  }
  return { disponivel, ditando, alternar }
}

export type Ditado = ReturnType<typeof useDitado>
