import { type KeyboardEvent, type ReactNode, useId } from 'react'
import { Anteparo } from './Anteparo'
import './abas.css'

type Props<Id> = {
  rotulo: string
  abas: readonly { id: Id; rotulo: ReactNode }[]
  aberta: Id
  abrir: (id: Id) => void
  /** O conteúdo da aba aberta. */
  children: ReactNode
}

/** Tab entra na aba aberta e segue para o conteúdo; as setas trocam de aba. */
export function Abas<Id extends string | number>({ rotulo, abas, aberta, abrir, children }: Props<Id>) {
  const base = useId()

  function andar(tecla: KeyboardEvent): void {
    const atual = abas.findIndex(({ id }) => id === aberta)
    const lugares: Record<string, number> = { ArrowLeft: atual - 1, ArrowRight: atual + 1, Home: 0, End: -1 }
    const lugar = lugares[tecla.key]
    const proxima = lugar === undefined ? undefined : abas.at(lugar % abas.length)
    if (!proxima) return
    tecla.preventDefault()
    abrir(proxima.id)
    document.getElementById(`${base}-${proxima.id}`)?.focus()
  }

  // Uma aba sozinha não é escolha: fica o nome dela, sem um botão que não leva a lugar nenhum.
  if (abas.length === 1) {
    return (
      <div className="abas">
        <h2>{abas[0]?.rotulo}</h2>
        <Anteparo>{children}</Anteparo>
      </div>
    )
  }
  return (
    <div className="abas">
      <div role="tablist" aria-label={rotulo} onKeyDown={andar}>
        {abas.map((aba) => (
          <button
            key={aba.id}
            id={`${base}-${aba.id}`}
            type="button"
            role="tab"
            aria-selected={aba.id === aberta}
            aria-controls={base}
            tabIndex={aba.id === aberta ? 0 : -1}
            onClick={() => abrir(aba.id)}
          >
            {aba.rotulo}
          </button>
        ))}
      </div>
      <div id={base} role="tabpanel" aria-labelledby={`${base}-${aberta}`}>
        <Anteparo key={aberta}>{children}</Anteparo>
      </div>
    </div>
  )
}
