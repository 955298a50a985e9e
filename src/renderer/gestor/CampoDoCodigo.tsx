import { useState } from 'react'
import { DIGITOS, RECUPERACAO_TAMANHO } from '#shared/token'
import { soDigitos } from '../formatos/digitos'
import { Botao } from '../pecas/Botao'
import { Campo } from '../pecas/Campo'

type Props = {
  rotulo: string
  dica: string
  botao: string
  conferindo: boolean
  conferir: (codigo: string) => unknown
  cancelar: () => void
  aceitaRecuperacao?: boolean
  /** Para quando há o que ler antes de digitar. */
  semFoco?: boolean
}

const SO_DO_AUTENTICADOR = { inputMode: 'numeric', maxLength: DIGITOS, placeholder: '000000' } as const
const OU_DE_RECUPERACAO = {
  inputMode: 'text',
  maxLength: 13,
  placeholder: '000000  ou  XXXXX-XXXXX',
} as const

/** Um passo que só anda com um código. Recusado, o que ele digitou continua no campo. */
export function CampoDoCodigo(props: Props) {
  const { rotulo, dica, botao, conferindo, conferir, cancelar, aceitaRecuperacao, semFoco } = props
  const [codigo, setCodigo] = useState('')
  const deRecuperacao = aceitaRecuperacao && codigo.replace(/[^a-z0-9]/gi, '').length === RECUPERACAO_TAMANHO
  const travado = conferindo || !(soDigitos(codigo).length === DIGITOS || deRecuperacao)
  return (
    <div className="gestor-codigo">
      <Campo
        rotulo={rotulo}
        dica={dica}
        {...(aceitaRecuperacao ? OU_DE_RECUPERACAO : SO_DO_AUTENTICADOR)}
        autoFocus={!semFoco}
        spellCheck={false}
        valor={codigo}
        mudar={setCodigo}
        onKeyDown={({ key }) => key === 'Enter' && !travado && conferir(codigo)}
      />
      <div className="botoes">
        <Botao className="botao primario" travado={travado} fazer={() => conferir(codigo)}>
          {conferindo ? 'conferindo...' : botao}
        </Botao>
        <Botao travado={conferindo} fazer={cancelar}>
          Cancelar
        </Botao>
      </div>
    </div>
  )
}
