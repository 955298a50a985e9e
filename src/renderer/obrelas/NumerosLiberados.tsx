import { type NumeroDaObrela, numerosDaObrela, podeResponderWhatsApp } from '#shared/acessos'
import { SLOT_PADRAO } from '#shared/numeros'
import { type Ant, nomeDaObrela, temOrdens } from '#shared/obrelas'
import { ACESSOS, TELAS } from '#shared/telas'
import { Cartao } from '../pecas/Cartao'
import { Interruptor } from '../pecas/Interruptor'
import { type AcessosDaObrela, numeroDela } from './useAcessos'

const MARCAS = [
  { marca: 'ler', etiqueta: 'ver o que chega' },
  { marca: 'responder', etiqueta: 'falar com os contatos' },
] as const

type DosNumeros = { ant: Ant; equipe: Ant[]; acessos: AcessosDaObrela }

/** O que ela faz em cada número de WhatsApp da empresa. */
export function NumerosLiberados({ ant, equipe, acessos }: DosNumeros) {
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
      <SemSaida dela={dela} outras={equipe.filter(({ id }) => id !== ant.id)} />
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

function SemSaida({ dela, outras }: { dela: NumeroDaObrela[]; outras: Ant[] }) {
  if (!dela.some(({ ler }) => ler)) {
    return (
      <p className="nota">
        Sem nenhum número marcado para ler, ela não recebe mensagem de WhatsApp — continua trabalhando pelo{' '}
        {TELAS.obreleiro} e pelas tarefas.
      </p>
    )
  }
  if (dela.some(({ responder }) => responder)) return null
  const lidos = dela.filter(({ ler }) => ler)
  const respondem = outras.filter(
    (outra) => temOrdens(outra) && lidos.some(({ slot }) => podeResponderWhatsApp(outra, slot)),
  )
  if (lidos.every(({ slot }) => respondem.some((outra) => podeResponderWhatsApp(outra, slot)))) {
    return (
      <p className="nota">
        Ela não responde clientes; quem responde é {respondem.map(nomeDaObrela).join(' ou ')}. Para ela também
        responder, marque <strong>{ACESSOS.responder}</strong>.
      </p>
    )
  }
  return (
    <p className="nota aviso">
      Nenhuma Obrela responde os clientes{' '}
      {lidos.length > 1 ? 'de pelo menos um destes números' : 'deste número'}. Para esta responder, marque{' '}
      <strong>{ACESSOS.responder}</strong>.
    </p>
  )
}
