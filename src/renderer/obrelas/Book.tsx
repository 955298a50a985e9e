import { type Ant, especialidadeDaObrela, nomeDaObrela } from '#shared/obrelas'
import { TELAS } from '#shared/telas'
import { Avatar } from '../desenhos/Avatar'
import type { Casca } from '../pecas/casca'
import { ObrelasLidas } from '../pecas/ObrelasLidas'
import './book.css'

/** O catálogo, de onde o gestor escolhe quem contratar. */
export function Book({ casca }: { casca: Casca }) {
  return (
    <section className="tela book">
      <h1>{TELAS.book}</h1>
      <p className="introducao">Profissionais digitais prontos para trabalhar.</p>
      <ObrelasLidas casca={casca}>
        {casca.ants.length === 0 ? (
          <p className="vazio">Nenhuma Obrela no catálogo agora.</p>
        ) : (
          <ul className="book-cartoes">
            {casca.ants.map((ant) => (
              <CartaoDaObrela key={ant.id} ant={ant} casca={casca} />
            ))}
          </ul>
        )}
      </ObrelasLidas>
    </section>
  )
}

function CartaoDaObrela({ ant, casca }: { ant: Ant; casca: Casca }) {
  const escolhida = !ant.hired && casca.carrinho.includes(ant.id)
  return (
    <li className="cartao book-cartao" data-escolhida={escolhida}>
      <Avatar obrela={ant} tamanho={64} />
      <h2 id={`obrela-${ant.id}`}>{nomeDaObrela(ant)}</h2>
      <p className="book-especialidade">{especialidadeDaObrela(ant)}</p>
      <p className="book-frase">“{ant.tagline}”</p>
      <ul className="book-habilidades">
        {ant.skills.map((habilidade) => (
          <li key={habilidade}>{habilidade}</li>
        ))}
      </ul>
      <Escolher ant={ant} escolhida={escolhida} casca={casca} />
    </li>
  )
}

/** Um botão só, que muda de papel: quem usa o teclado não perde o lugar ao escolher. */
function Escolher({ ant, escolhida, casca }: { ant: Ant; escolhida: boolean; casca: Casca }) {
  return (
    <button
      type="button"
      className={escolhida ? 'botao book-no-carrinho' : 'botao primario'}
      aria-describedby={`obrela-${ant.id}`}
      disabled={ant.hired}
      onClick={() => (escolhida ? casca.abrir('carrinho') : casca.adicionarAoCarrinho(ant.id))}
    >
      {ant.hired ? '✓ Contratada' : escolhida ? '✓ No carrinho · ver' : 'Adicionar ao carrinho'}
    </button>
  )
}
