import type { ReactNode } from 'react'
import { AntLoader } from '../desenhos/AntLoader'
import type { Leitura } from './useLeitura'
import './lido.css'

type Props<T> = {
  leitura: Pick<Leitura<T>, 'valor' | 'falhou' | 'reler'>
  espera: string
  falha: string
  children: (valor: T) => ReactNode
}

/** A espera, a falha ou o que foi lido. Uma releitura que falha é dita sem tirar da tela o que já estava nela. */
export function Lido<T>({ leitura: { valor, falhou, reler }, espera, falha, children }: Props<T>) {
  return (
    <>
      {falhou && <Falha tentarDeNovo={reler}>{falha}</Falha>}
      {!falhou && valor === undefined && (
        <p className="lido-espera">
          <AntLoader label={espera} />
        </p>
      )}
      {valor !== undefined && children(valor)}
    </>
  )
}

export function Falha({ tentarDeNovo, children }: { tentarDeNovo: () => unknown; children: ReactNode }) {
  return (
    <p className="lido-falha" role="alert">
      <span className="erro">{children}</span>{' '}
      <button type="button" className="link" onClick={() => tentarDeNovo()}>
        Tentar de novo
      </button>
    </p>
  )
}
