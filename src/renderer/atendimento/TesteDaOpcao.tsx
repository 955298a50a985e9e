import { useState } from 'react'
import type { ConsultaDaOpcao, TesteDaOpcao as Resultado } from '#shared/atendimento'
import type { LinhasDe } from '#shared/conexoes'
import { CONTROLES } from '#shared/telas'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { Campo } from '../pecas/Campo'

const MOSTRADAS = 5
const SEM_RESPOSTA: Resultado = {
  mensagem: 'Não consegui testar agora. Tente de novo.',
  colunas: [],
  linhas: [],
}

type Props = { consulta: ConsultaDaOpcao; obrelaId: string; linhasDe: LinhasDe | undefined }

/** O que um cliente receberia. O teste só fala do que valia na hora: mudou, ele some. */
export function TesteDaOpcao({ consulta, obrelaId, linhasDe }: Props) {
  const [ditos, setDitos] = useState<Record<string, string>>({})
  const [teste, setTeste] = useState<{ de: string; resultado?: Resultado }>()
  const de = JSON.stringify([consulta, obrelaId, linhasDe])
  const { resultado } = teste?.de === de ? teste : {}
  const testando = teste?.de === de && !resultado
  const doCliente = consulta.parametros.filter(({ nome, origem }) => nome && origem.de !== 'fixo')
  const falta =
    consulta.parametros.some(({ nome }) => !nome) || doCliente.some(({ nome }) => !ditos[nome]?.trim())

  async function testar(): Promise<void> {
    setTeste({ de })
    const resultado = await talvim.atendimento.testar({ obrelaId, consulta, ditos }).catch((erro) => {
      console.error('[atendimento] não consegui testar a opção:', erro)
      return SEM_RESPOSTA
    })
    setTeste((agora) => (agora?.de === de ? { de, resultado } : agora))
  }

  return (
    <div className="consulta-teste">
      {doCliente.map(({ nome, origem }) => (
        <Campo
          key={nome}
          rotulo={
            origem.de === 'contato'
              ? 'Testar com o telefone de um cliente'
              : `Testar com este valor em ${nome}`
          }
          valor={ditos[nome] ?? ''}
          mudar={(dito) => setDitos((antes) => ({ ...antes, [nome]: dito }))}
        />
      ))}
      <Botao travado={testando || falta} fazer={testar}>
        {testando ? 'Testando...' : CONTROLES.testarConexao}
      </Botao>
      <div role="status">{resultado && <OQueEleReceberia {...resultado} />}</div>
    </div>
  )
}

function OQueEleReceberia({ mensagem, colunas, linhas }: Resultado) {
  const resto = linhas.length - MOSTRADAS
  return (
    <Caixa tom="neutro" titulo={mensagem}>
      {linhas.length > 0 && (
        <ul>
          {linhas.slice(0, MOSTRADAS).map((linha, lugar) => (
            <li key={lugar}>{emUmaFrase(colunas, linha)}</li>
          ))}
          {resto > 0 && <li>{resto === 1 ? 'e mais uma linha' : `e mais ${resto} linhas`}</li>}
        </ul>
      )}
    </Caixa>
  )
}

const emUmaFrase = (colunas: string[], linha: string[]): string =>
  linha.flatMap((celula, i) => (celula ? `${colunas[i]}: ${celula}` : [])).join(' · ')
