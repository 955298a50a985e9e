import { useState } from 'react'
import { type HillMessage, textoNaTela } from '#shared/mensagens'
import { Seta } from '../desenhos/Seta'
import { cortar } from '../formatos/cortar'
import { nomeDoAutor } from './contato'
import { Texto } from './Texto'

/** Sessenta, e as reticências. */
const RESUMO = 61

type Props = { fixadas: HillMessage[]; desafixar: (id: string) => void }

export function Fixadas({ fixadas, desafixar }: Props) {
  const [aberta, setAberta] = useState<string>()
  if (fixadas.length === 0) return null
  return (
    <section className="conversa-faixa fixadas" aria-label="Mensagens fixadas">
      <span title="Mensagens fixadas">📌</span>
      <ul>
        {fixadas.map((mensagem) => (
          <Fixada
            key={mensagem.id}
            mensagem={mensagem}
            aberta={mensagem.id === aberta}
            alternar={() => setAberta(mensagem.id === aberta ? undefined : mensagem.id)}
            desafixar={() => {
              if (mensagem.id === aberta) setAberta(undefined)
              desafixar(mensagem.id)
            }}
          />
        ))}
      </ul>
    </section>
  )
}

type PropsDaFixada = { mensagem: HillMessage; aberta: boolean; alternar: () => void; desafixar: () => void }

function Fixada({ mensagem, aberta, alternar, desafixar }: PropsDaFixada) {
  const { from } = mensagem
  const texto = textoNaTela(mensagem)
  return (
    <li>
      <button
        type="button"
        className="fixadas-linha"
        title={aberta ? 'Recolher' : 'Ler a mensagem inteira aqui'}
        aria-expanded={aberta}
        onClick={alternar}
      >
        <Seta />
        <span>
          <strong>{nomeDoAutor(from)}</strong>
          {!aberta && (
            <span className="secundario">
              {' '}
              {from.kind === 'ant' ? <Texto texto={texto} resumir={resumir} /> : resumir(texto)}
            </span>
          )}
        </span>
      </button>
      <button type="button" className="link" onClick={desafixar}>
        Desafixar
      </button>
      {aberta && (
        <div className="mensagem-texto fixadas-texto">
          {from.kind === 'ant' ? <Texto texto={texto} /> : texto}
        </div>
      )}
    </li>
  )
}

const resumir = (texto: string): string => cortar(texto, RESUMO)
