import { type FormEvent, useRef, useState } from 'react'
import { chaveNaoAceita, type DadosDaConta } from '#shared/contas'
import { Formiga } from '../desenhos/Formiga'
import { trazerAVista } from '../pecas/a-vista'
import { Campo } from '../pecas/Campo'
import { ContasLembradas } from './ContasLembradas'
import { CriarConta } from './CriarConta'
import { type Pronto, useEntrada } from './useEntrada'
import './entrada.css'

type Props = {
  onPronto: Pronto
  /** O serviço recusou a chave da conta que estava aberta. */
  contaRecusada: boolean
}

export function Entrada({ onPronto, contaRecusada }: Props) {
  const entrada = useEntrada(onPronto)
  const [codigo, setCodigo] = useState('')
  const [criandoConta, setCriandoConta] = useState(false)
  // Aqui, e não no formulário: fechá-lo não perde o que foi digitado.
  const [conta, setConta] = useState<DadosDaConta>({ nome: '', email: '', documento: '' })
  const campoDaChave = useRef<HTMLInputElement>(null)

  function enviar(evento: FormEvent): void {
    evento.preventDefault()
    if (codigo === '') return
    // O erro aparece junto do botão apertado.
    setCriandoConta(false)
    void entrada.entrarComChave(codigo)
  }
  function abrirCadastro(): void {
    entrada.tirarErro()
    setCriandoConta(true)
  }
  function voltarAChave(): void {
    entrada.tirarErro()
    setCriandoConta(false)
    campoDaChave.current?.focus()
  }
  const erro = entrada.erro !== undefined && (
    <p ref={trazerAVista} className="erro entrada-explicacao" role="alert">
      ⚠️ {entrada.erro}
    </p>
  )
  return (
    // O que ele corrige já não está errado.
    <main className="entrada" onInput={entrada.tirarErro}>
      <Formiga className="entrada-formiga" />
      {contaRecusada && (
        <p className="erro entrada-explicacao" role="alert">
          ⚠️ {chaveNaoAceita(CONTATO_DO_SUPORTE)}
        </p>
      )}
      <ContasLembradas entrada={entrada} />
      <h1>Entre na sua colônia</h1>
      <p className="secundario entrada-explicacao">
        Use a chave da conta que você recebeu do Talvim. Não há mais nada para configurar.
      </p>
      {entrada.semChaveiro && (
        <p className="nota aviso entrada-explicacao">
          O cofre de senhas deste computador não abriu, então não vou lembrar a sua conta: se você sair dela,
          vai precisar da chave para voltar. Se não a tem, peça antes a {CONTATO_DO_SUPORTE}.
        </p>
      )}
      <form className="entrada-chave" onSubmit={enviar}>
        <Campo
          ref={campoDaChave}
          rotulo="Chave da conta"
          rotuloOculto
          placeholder="Cole a sua chave aqui"
          spellCheck={false}
          autoFocus
          valor={codigo}
          mudar={setCodigo}
        />
        <button type="submit" className="botao primario" disabled={codigo === '' || entrada.enviando}>
          {entrada.enviando ? 'Entrando...' : 'Entrar'}
        </button>
      </form>
      {!criandoConta && erro}
      {criandoConta ? (
        <CriarConta entrada={entrada} erro={erro} conta={conta} setConta={setConta} aoFechar={voltarAChave} />
      ) : (
        <p className="secundario entrada-convite">
          Não tem uma chave?{' '}
          <button type="button" className="link" onClick={abrirCadastro}>
            Criar minha conta agora
          </button>
          {' · '}ou fale com a gente: <span className="entrada-contato">{CONTATO_DO_SUPORTE}</span>
        </p>
      )}
    </main>
  )
}
