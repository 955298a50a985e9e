import { Formiga } from '../desenhos/Formiga'
import './entrada.css'

type Props = { falhou: boolean; tentarDeNovo: () => void }

export function Espera({ falhou, tentarDeNovo }: Props) {
  return (
    <main className="entrada entrada-espera">
      <Formiga className="entrada-formiga" />
      {falhou ? (
        <>
          <p role="alert">Não consegui confirmar a sua conta.</p>
          <button type="button" className="botao" onClick={tentarDeNovo}>
            Tentar de novo
          </button>
        </>
      ) : (
        <p className="secundario" role="status">
          Confirmando a sua conta...
        </p>
      )}
    </main>
  )
}
