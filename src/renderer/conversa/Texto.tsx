import { Fragment } from 'react'
import { type Bloco, blocosDoTexto, type Trecho, trechosDaLinha } from './marcas'

/** O texto de uma Obrela com as marcas que ela usa; nada dele vira HTML nem link. */
export function Texto({ texto }: { texto: string }) {
  return blocosDoTexto(texto).map((bloco, ordem) => <BlocoDoTexto key={ordem} {...bloco} />)
}

function BlocoDoTexto({ tipo, texto }: Bloco) {
  if (tipo === 'codigo') return <pre>{texto}</pre>
  return (
    <p className={tipo === 'texto' ? undefined : `texto-${tipo}`}>
      {trechosDaLinha(texto).map((trecho, ordem) => (
        <Fragment key={ordem}>{emElemento(trecho)}</Fragment>
      ))}
    </p>
  )
}

function emElemento({ tipo, texto }: Trecho) {
  if (tipo === 'forte') return <strong>{texto}</strong>
  if (tipo === 'italico') return <em>{texto}</em>
  if (tipo === 'codigo') return <code>{texto}</code>
  return texto
}
