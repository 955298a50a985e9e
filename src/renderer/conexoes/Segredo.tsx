import { useRef } from 'react'
import { flushSync } from 'react-dom'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Campo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import type { EmEdicao, RascunhoDeConexao } from './rascunho'

type Props = EmEdicao<RascunhoDeConexao> & { haviaGuardado: boolean }

/** Manter, trocar ou apagar: do segredo guardado a tela só sabe que existe. */
export function Segredo({ dados: { tipo, segredo, segredoDigitado }, mudar, haviaGuardado }: Props) {
  const lugar = useRef<HTMLDivElement>(null)
  const rotulo = tipo === 'banco' ? 'Senha' : 'Segredo da credencial'

  /** O botão apertado some: o foco vai para o que entrou no lugar dele. */
  const passarPara = (estado: RascunhoDeConexao['segredo']) => () => {
    flushSync(() => mudar({ segredo: estado, segredoDigitado: '' }))
    lugar.current?.querySelector<HTMLElement>('input, button')?.focus()
  }
  return (
    <Cartao embutido nivel={3} titulo={rotulo}>
      <div ref={lugar} className="assunto editor-segredo">
        {segredo === 'guardado' && (
          <div className="botoes">
            <span className="sucesso">•••••••••• configurada</span>
            <Botao fazer={passarPara('novo')}>Trocar</Botao>
            <Botao className="link perigo" fazer={passarPara('apagar')}>
              Tirar
            </Botao>
          </div>
        )}
        {segredo === 'novo' && (
          <Campo
            rotuloOculto
            rotulo={rotulo}
            type="password"
            autoComplete="new-password"
            placeholder="cole aqui — depois de salvar não aparece mais"
            valor={segredoDigitado}
            mudar={(digitado) => mudar({ segredoDigitado: digitado })}
          />
        )}
        {segredo === 'apagar' && (
          <Caixa tom="aviso">
            A credencial vai ser apagada ao salvar. A conexão para de funcionar até você pôr outra.
          </Caixa>
        )}
        {segredo !== 'guardado' && haviaGuardado && (
          <Botao className="link" fazer={passarPara('guardado')}>
            {segredo === 'novo' ? 'Manter a que já está guardada' : 'Cancelar'}
          </Botao>
        )}
      </div>
      <p className="nota">
        Fica guardada neste computador e não aparece mais em tela nenhuma. As Obrelas usam a conexão sem nunca
        ver a senha.
      </p>
    </Cartao>
  )
}
