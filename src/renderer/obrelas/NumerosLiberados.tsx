import { type NumeroDaObrela, numerosDaObrela } from '#shared/acessos'
import { SLOT_PADRAO } from '#shared/numeros'
import type { Ant } from '#shared/obrelas'
import { ACESSOS, TELAS } from '#shared/telas'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { type AcessosDaObrela, numeroDela } from './useAcessos'

const MARCAS = [
  { marca: 'ler', etiqueta: 'ver o que chega' },
  { marca: 'responder', etiqueta: 'falar com os contatos' },
] as const

/** O que ela faz em cada número de WhatsApp da empresa. */
export function NumerosLiberados({ ant, acessos }: { ant: Ant; acessos: AcessosDaObrela }) {
  const dela = numerosDaObrela(ant)
  const varios = acessos.numerosDaEmpresa.length > 1
  return (
    <Cartao embutido nivel={3} titulo={varios ? 'WhatsApp — o que ela faz em cada número' : 'WhatsApp'}>
      <ul className="painel-linhas">
        {acessos.numerosDaEmpresa.map(({ slot, rotulo }) => (
          <Numero
            key={slot}
            numero={numeroDela(ant, slot)}
            nome={varios ? rotulo : 'WhatsApp da empresa'}
            principal={varios && slot === SLOT_PADRAO}
            marcar={acessos.marcarNumero}
          />
        ))}
      </ul>
      <SemSaida dela={dela} />
    </Cartao>
  )
}

type Props = {
  numero: NumeroDaObrela
  nome: string
  principal: boolean
  marcar: AcessosDaObrela['marcarNumero']
}

function Numero({ numero, nome, principal, marcar }: Props) {
  return (
    <li>
      <span className="painel-item">
        {nome} {principal && <span className="etiqueta">principal</span>}
      </span>
      <fieldset className="painel-acoes" aria-label={nome}>
        {MARCAS.map(({ marca, etiqueta }) => (
          <Interruptor
            key={marca}
            rotulo={
              <>
                {ACESSOS[marca]} <span className="etiqueta">{etiqueta}</span>
              </>
            }
            ligado={numero[marca]}
            mudar={(ligada) => marcar(numero.slot, marca, ligada)}
          />
        ))}
      </fieldset>
    </li>
  )
}

function SemSaida({ dela }: { dela: NumeroDaObrela[] }) {
  if (!dela.some(({ ler }) => ler)) {
    return (
      <p className="nota">
        Sem nenhum número marcado para ler, ela não recebe mensagem de WhatsApp — continua trabalhando pelo{' '}
        {TELAS.obreleiro} e pelas tarefas.
      </p>
    )
  }
  if (dela.some(({ responder }) => responder)) return null
  return (
    <p className="nota aviso">
      Ela <strong>lê</strong> as mensagens, mas não pode <strong>responder</strong> por nenhum número: vai
      receber os contatos e não conseguir falar com eles. Marque <strong>{ACESSOS.responder}</strong> no
      número que ela atende.
    </p>
  )
}
