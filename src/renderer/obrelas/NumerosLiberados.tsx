import { type NumeroDaObrela, numerosDaObrela } from '#shared/acessos'
import { SLOT_PADRAO } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import { Interruptor } from '../pecas/Interruptor'
import { type AcessosDaObrela, comAMarca, numeroDela } from './useAcessos'

const MARCAS = [
  { marca: 'ler', rotulo: 'Ler', etiqueta: 'ver o que chega' },
  { marca: 'responder', rotulo: 'Responder', etiqueta: 'falar com os contatos' },
] as const

/** O que ela faz em cada número de WhatsApp da empresa. */
export function NumerosLiberados({ ant, acessos }: { ant: Ant; acessos: AcessosDaObrela }) {
  const dela = numerosDaObrela(ant)
  const { numerosDaEmpresa, mudarNumero } = acessos
  const varios = numerosDaEmpresa.length > 1
  return (
    <>
      <h3>{varios ? 'WhatsApp — o que ela faz em cada número' : 'WhatsApp'}</h3>
      <ul className="acessos-numeros">
        {numerosDaEmpresa.map(({ slot, rotulo }) => (
          <li key={slot}>
            <span className="acessos-numero">
              {varios ? rotulo : 'WhatsApp da empresa'}
              {varios && slot === SLOT_PADRAO && <span className="etiqueta">principal</span>}
            </span>
            <LerEResponder numero={numeroDela(ant, slot)} mudar={mudarNumero} />
          </li>
        ))}
      </ul>
      <SemSaida dela={dela} />
    </>
  )
}

type Props = { numero: NumeroDaObrela; mudar: (numero: NumeroDaObrela) => void }

function LerEResponder({ numero, mudar }: Props) {
  return (
    <span className="acessos-marcas">
      {MARCAS.map(({ marca, rotulo, etiqueta }) => (
        <Interruptor
          key={marca}
          rotulo={
            <>
              {rotulo} <span className="etiqueta">{etiqueta}</span>
            </>
          }
          ligado={numero[marca]}
          mudar={(ligada) => mudar(comAMarca(numero, marca, ligada))}
        />
      ))}
    </span>
  )
}

function SemSaida({ dela }: { dela: NumeroDaObrela[] }) {
  if (!dela.some(({ ler }) => ler)) {
    return (
      <p className="nota">
        Sem nenhum número marcado para ler, ela não recebe mensagem de WhatsApp — continua trabalhando pelo
        Obreleiro e pelas tarefas.
      </p>
    )
  }
  if (dela.some(({ responder }) => responder)) return null
  return (
    <p className="nota aviso">
      Ela <strong>lê</strong> as mensagens, mas não pode <strong>responder</strong> por nenhum número: vai
      receber os contatos e não conseguir falar com eles. Marque <strong>Responder</strong> no número que ela
      atende.
    </p>
  )
}
