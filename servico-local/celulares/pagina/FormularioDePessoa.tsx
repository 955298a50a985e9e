/*
 * A small form for a name and a phone number, which hands its parent a `Pessoa` with the number
 * already normalised to digits. The inputs keep their own values, so they are read only on submit.
 */
import type { FormEvent } from 'react'
import type { Pessoa } from '../tipos'
import { numeroDigitado } from './pessoas'

type Props = { sugestao?: Pessoa; botao: string; aoEnviar: (pessoa: Pessoa) => void }

export function FormularioDePessoa({ sugestao, botao, aoEnviar }: Props) {
  // Everything here runs before the handler returns, because React clears `currentTarget`
  // afterwards. The values are read before the reset, which brings back the suggestion when there
  // is one.
  const enviar = (evento: FormEvent<HTMLFormElement>) => {
    evento.preventDefault()
    const campos = new FormData(evento.currentTarget)
    aoEnviar({
      nome: String(campos.get('nome')).trim(),
      numero: numeroDigitado(String(campos.get('numero'))),
    })
    evento.currentTarget.reset()
  }
  return (
    <form className="campos" onSubmit={enviar}>
      <label>
        Nome no WhatsApp
        <input name="nome" defaultValue={sugestao?.nome} autoComplete="off" />
      </label>
      <label>
        Telefone, com DDD
        <input
          name="numero"
          type="tel"
          required
          pattern="\D*(\d\D*){10,15}"
          title="De 10 a 15 dígitos, como 11 99000-0003"
          placeholder="11 99000-0003"
          defaultValue={sugestao?.numero}
          autoComplete="off"
        />
      </label>
      <button type="submit">{botao}</button>
    </form>
  )
}
