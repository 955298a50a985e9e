import { useState } from 'react'
import { useLeitura } from '../pecas/useLeitura'
import './faixa-fixa.css'

/** Não se fecha: some sozinha quando o disco volta a aceitar. */
export function FalhaDeGravacao() {
  const { valor: falhando } = useLeitura({
    ler: talvim.gravacao.falhando,
    ouvir: talvim.on.gravacaoFalhando,
    rastro: '[gravacao] não consegui saber se a gravação está falhando',
  })
  return falhando ? <Faixa /> : null
}

function Faixa() {
  const [falhouDeNovo, setFalhouDeNovo] = useState(false)
  const tentar = async () => {
    setFalhouDeNovo(false)
    setFalhouDeNovo(!(await talvim.gravacao.tentar().catch(() => false)))
  }
  return (
    <section className="faixa-fixa" aria-label="Falha ao salvar">
      <p role="alert">
        <strong>{falhouDeNovo ? 'Ainda não consegui salvar.' : 'Não estou conseguindo salvar.'}</strong>{' '}
        Fechar o Talvim agora perde as últimas mudanças. Libere espaço no disco, ou espere o backup ou o
        antivírus.
      </p>
      <button type="button" className="botao pequeno" onClick={tentar}>
        Tentar de novo
      </button>
    </section>
  )
}
