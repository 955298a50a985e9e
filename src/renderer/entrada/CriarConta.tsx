import type { FormEvent, ReactNode } from 'react'
import type { DadosDaConta } from '#shared/contas'
import { linhasDaTabela } from '#shared/tabela'
import { trazerAVista } from '../pecas/a-vista'
import { Campo } from '../pecas/Campo'
import { oQueFaltaNaConta } from './regras'
import type { useEntrada } from './useEntrada'

const CAMPOS: Record<keyof DadosDaConta, { rotulo: string; tipo: 'text' | 'email' }> = {
  nome: { rotulo: 'Nome ou empresa', tipo: 'text' },
  email: { rotulo: 'E-mail', tipo: 'email' },
  documento: { rotulo: 'CPF ou CNPJ', tipo: 'text' },
}

type Props = {
  entrada: ReturnType<typeof useEntrada>
  erro: ReactNode
  conta: DadosDaConta
  setConta: (conta: DadosDaConta) => void
  aoFechar: () => void
}

export function CriarConta({ entrada, erro, conta, setConta, aoFechar }: Props) {
  const { contaCriada, enviando } = entrada
  const falta = contaCriada ? undefined : oQueFaltaNaConta(conta)

  function enviar(evento: FormEvent): void {
    evento.preventDefault()
    if (!falta) void entrada.criarConta(conta)
  }
  return (
    <form ref={trazerAVista} className="criar-conta" onSubmit={enviar} noValidate>
      <h2>Criar minha conta</h2>
      <p className="secundario">
        {contaCriada
          ? 'A sua conta já foi criada. Falta só entrar nela.'
          : 'Leva um minuto. Você entra, conhece as Obrelas e contrata quando quiser.'}
      </p>
      {linhasDaTabela(CAMPOS).map(([campo, { rotulo, tipo }]) => (
        <Campo
          key={campo}
          rotulo={rotulo}
          rotuloOculto
          type={tipo}
          placeholder={rotulo}
          autoFocus={campo === 'nome'}
          disabled={contaCriada}
          valor={conta[campo]}
          mudar={(texto) => setConta({ ...conta, [campo]: texto })}
        />
      ))}
      <div className="criar-conta-falta">
        {erro || (
          <p id="falta-na-conta" className="nota" role="status">
            {falta ??
              `A janela fecha e abre de novo na sua conta. Para usar outro computador, peça a chave a ${CONTATO_DO_SUPORTE}.`}
          </p>
        )}
      </div>
      <div className="criar-conta-acoes">
        <button
          type="submit"
          className="botao primario"
          aria-describedby="falta-na-conta"
          disabled={falta !== undefined || enviando}
        >
          {rotuloDoBotao(enviando, contaCriada)}
        </button>
        <button type="button" className="link" onClick={aoFechar}>
          Já tenho uma chave
        </button>
      </div>
    </form>
  )
}

function rotuloDoBotao(enviando: boolean, contaCriada: boolean): string {
  if (enviando) return contaCriada ? 'Entrando...' : 'Criando...'
  return contaCriada ? 'Entrar na minha conta' : 'Criar conta e entrar'
}
