import { type ReactNode, useState } from 'react'
import { useLeitura } from '../pecas/useLeitura'
import './faixa-fixa.css'

/** Não se fecha: some sozinha quando o que ele fizer voltar a ficar salvo. */
export function FalhaDeGravacao() {
  const { valor: porque } = useLeitura({
    ler: talvim.gravacao.falhando,
    ouvir: talvim.on.gravacaoFalhando,
    rastro: '[gravacao] não consegui saber se a gravação está falhando',
  })
  if (porque === 'falta-reiniciar') return <FaltaReiniciar />
  return porque === 'disco' ? <DiscoRecusa /> : null
}

function FaltaReiniciar() {
  return (
    <Faixa botao="Reiniciar agora" fazer={talvim.mudanca.reiniciar}>
      <strong>A mudança foi restaurada, e falta reiniciar o Talvim.</strong> Até lá as Obrelas não trabalham,
      e nada do que você fizer aqui fica salvo.
    </Faixa>
  )
}

function DiscoRecusa() {
  const [falhouDeNovo, setFalhouDeNovo] = useState(false)
  const tentar = async () => {
    setFalhouDeNovo(false)
    setFalhouDeNovo(!(await talvim.gravacao.tentar().catch(() => false)))
  }
  return (
    <Faixa botao="Tentar de novo" fazer={tentar}>
      <strong>{falhouDeNovo ? 'Ainda não consegui salvar.' : 'Não estou conseguindo salvar.'}</strong> Fechar
      o Talvim agora perde as últimas mudanças. Libere espaço no disco, ou espere o backup ou o antivírus.
    </Faixa>
  )
}

type PropsDaFaixa = { children: ReactNode; botao: string; fazer: () => Promise<void> }

function Faixa({ children, botao, fazer }: PropsDaFaixa) {
  return (
    <section className="faixa-fixa" aria-label="Falha ao salvar">
      <p role="alert">{children}</p>
      <button type="button" className="botao pequeno" onClick={fazer}>
        {botao}
      </button>
    </section>
  )
}
