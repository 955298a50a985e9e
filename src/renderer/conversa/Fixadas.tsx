import { useState } from 'react'
import type { HillMessage } from '#shared/mensagens'
import { Texto } from './Texto'

const RESUMO = 60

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

function Fixada({ mensagem: { from, text }, aberta, alternar, desafixar }: PropsDaFixada) {
  return (
    <li>
      <button
        type="button"
        className="fixadas-linha"
        title={aberta ? 'Recolher' : 'Ler a mensagem inteira aqui'}
        aria-expanded={aberta}
        onClick={alternar}
      >
        {aberta ? '▾' : '▸'} <strong>{from.name}</strong>
        {!aberta && (
          <span className="secundario">
            {' '}
            {from.kind === 'ant' ? <Texto texto={text} resumir={resumir} /> : resumir(text)}
          </span>
        )}
      </button>
      <button type="button" className="link" onClick={desafixar}>
        Desafixar
      </button>
      {aberta && (
        <div className="mensagem-texto fixadas-texto">
          {from.kind === 'ant' ? <Texto texto={text} /> : text}
        </div>
      )}
    </li>
  )
}

function resumir(texto: string): string {
  const letras = [...texto]
  return letras.length > RESUMO ? `${letras.slice(0, RESUMO).join('')}…` : texto
}
