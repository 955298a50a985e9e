import { type FormEvent, useEffect, useId, useRef, useState } from 'react'
import { soNoPrimeiroClique } from '../pecas/cliques'
import type { SenhaPedida } from './useSenhaPedida'
import './barra.css'

const NAO_ENVIEI = 'Não consegui enviar. Digite de novo.'
const JA_NAO_ESPERO =
  'O Talvim parou de esperar esta senha. O que você digitou aqui não vai para lugar nenhum.'

type Props = { senha: SenhaPedida; parar: () => void }

/** No lugar da barra de escrever. O que se digita fica só no campo: nem no rascunho, nem em estado nenhum. */
export function BarraDaSenha({ senha, parar }: Props) {
  const { rotulo, encerrada, setDigitando } = senha
  const id = useId()
  const campo = useRef<HTMLInputElement>(null)
  const [falhou, setFalhou] = useState(false)
  useEffect(() => campo.current?.focus(), [])

  function enviar(envio: FormEvent<HTMLFormElement>): void {
    envio.preventDefault()
    const digitada = campo.current?.value ?? ''
    envio.currentTarget.reset()
    campo.current?.focus()
    setFalhou(false)
    if (encerrada) setDigitando(false)
    else if (digitada) senha.enviar(digitada).catch(() => setFalhou(true))
  }
  function pararSemLargarOCampo(): void {
    campo.current?.focus()
    parar()
  }

  return (
    <form className="barra" onSubmit={enviar}>
      {(falhou || encerrada) && (
        <p className="erro" role="alert">
          {encerrada ? JA_NAO_ESPERO : NAO_ENVIEI}
        </p>
      )}
      <label htmlFor={id} className={encerrada ? 'so-para-leitores' : undefined}>
        🔒 Digite a {rotulo}
      </label>
      <div className="barra-linha">
        <input
          ref={campo}
          id={id}
          type="password"
          className="campo"
          autoComplete="off"
          placeholder="Ninguém vê o que você digita aqui (Enter envia)"
          onChange={() => setDigitando(true)}
        />
        <button type="submit" className="botao primario">
          {encerrada ? 'Descartar' : 'Enviar'}
        </button>
        {!encerrada && (
          <button type="button" className="botao" onClick={soNoPrimeiroClique(pararSemLargarOCampo)}>
            ⏹ Parar
          </button>
        )}
      </div>
    </form>
  )
}
