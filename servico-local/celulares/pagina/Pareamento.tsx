/*
 * Shows the QR code of a number waiting to be linked and plays the phone that scans it: submitting
 * the form sends the code along with the phone's identity.
 */
import { FormularioDePessoa } from './FormularioDePessoa'
import { rotuloDoNumero } from './pessoas'
import type { Fazer } from './useCelulares'

type Props = { slot: number; codigo: string; qr: string; fazer: Fazer }

/**
 * The slot goes into the suggested number, so slots 0 and 1 get numbers ending in 00 and 10.
 */
export function Pareamento({ slot, codigo, qr, fazer }: Props) {
  return (
    <section className="cartao pareamento">
      <img src={qr} alt="QR Code do pareamento" />
      <div>
        <h2>{rotuloDoNumero(slot)}: o Talvim está mostrando este código</h2>
        <p>Este é o celular da empresa. Com outro telefone, o Talvim entende que o número foi trocado.</p>
        <FormularioDePessoa
          sugestao={{ nome: 'Minha empresa', numero: `55119400000${slot}0` }}
          botao="Ler o código"
          aoEnviar={(aparelho) => fazer({ gesto: 'escanear', codigo, aparelho })}
        />
      </div>
    </section>
  )
}
