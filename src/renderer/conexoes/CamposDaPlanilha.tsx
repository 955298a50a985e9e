/*
 * Renders the draft fields of a spreadsheet connection: the file, picked through a native call,
 * and the sheet name. It keeps no copy of the data; each change goes out through mudar as a
 * partial patch, and only the refusal message lives in local state.
 */
import { useState } from 'react'
import type { DadosDaPlanilha } from '#shared/conexoes'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Campo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import type { EmEdicao } from './rascunho'

export function CamposDaPlanilha({ dados: planilha, mudar }: EmEdicao<DadosDaPlanilha>) {
  const [recusa, setRecusa] = useState('')

  async function escolher(): Promise<void> {
    // A rejected call becomes the same { erro } shape as a refusal, so the checks below handle
    // both and the click handler never throws.
    const escolhido = await talvim.conexoes.escolherPlanilha().catch((erro) => {
      console.error('[conexoes] não consegui escolher a planilha:', erro)
      return { erro: 'Não consegui abrir a escolha de arquivo. Tente de novo.' }
    })
    // An empty result leaves both the current path and any earlier refusal as they were.
    if (!escolhido) return
    if ('erro' in escolhido) return setRecusa(escolhido.erro)
    setRecusa('')
    mudar({ caminho: escolhido.caminho })
  }
  return (
    <Cartao embutido nivel={3} titulo="Arquivo">
      <div className="botoes">
        <Botao fazer={escolher}>Escolher arquivo...</Botao>
        {planilha.caminho && <code title={planilha.caminho}>{planilha.caminho}</code>}
      </div>
      {recusa && <Caixa tom="erro">{recusa}</Caixa>}
      <Campo
        rotulo="Aba"
        etiqueta="vazio = a primeira"
        className="curto"
        placeholder="ex.: Pedidos"
        valor={planilha.aba}
        mudar={(aba) => mudar({ aba })}
      />
      <p className="nota">
        A Obrela só a abre em uma pasta liberada para ela. Se esta não está, você a libera logo depois de
        salvar.
      </p>
    </Cartao>
  )
}
