import { ABAS } from '#shared/telas'
import { nomear } from '../formatos/nomes'
import { Botao } from '../pecas/Botao'
import type { Casca } from '../pecas/casca'
import { useLeitura } from '../pecas/useLeitura'
import './faixa-fixa.css'

/** Não se fecha: enquanto ele não responde, há cliente esperando por uma pessoa. */
export function FaltaDizerDeQuem({ abrir }: Pick<Casca, 'abrir'>) {
  const { valor: nomes = [] } = useLeitura({
    ler: talvim.conexoes.semDono,
    relerCom: talvim.on.antsChanged,
    rastro: '[conexoes] não consegui saber de quais falta dizer de quem são as linhas',
  })
  if (nomes.length === 0) return null
  return (
    <section className="faixa-fixa" data-tom="aviso" aria-label="Falta dizer de quem são as linhas">
      <p>
        <strong>De quem são as linhas de {nomear(nomes)}?</strong> Até você dizer, o cliente que tiver mais de
        uma vai para uma pessoa.
      </p>
      <Botao className="botao pequeno" fazer={() => abrir('configuracoes', 'conexoes')}>
        Dizer em {ABAS.conexoes}
      </Botao>
    </section>
  )
}
