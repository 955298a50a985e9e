import { AbaAtendimento } from '../atendimento/AbaAtendimento'
import type { Atendimento } from '../atendimento/useAtendimento'
import { useNumerosDaEmpresa } from '../numeros/useNumerosDaEmpresa'
import { ObrelasLidas } from '../obrelas/ObrelasLidas'
import type { Casca } from '../pecas/casca'
import type { PilotoNaTela } from '../piloto/usePiloto'

type Props = { casca: Casca; atendimento: Atendimento; piloto: PilotoNaTela }

/** Os números da empresa, o modo piloto e o menu, nessa ordem. */
export function AbaDoWhatsApp({ casca, atendimento, piloto }: Props) {
  const { numeros } = useNumerosEmEdicao(atendimento, piloto)

  function irParaEquipe(): void {
    casca.abrir('equipe')
    casca.recarregar()
  }
  return (
    <>
      {/* Aqui entram o cartão dos números (`numeros`, `numerosMudaram`) e o do piloto (`piloto`). */}
      <ObrelasLidas casca={casca}>
        <AbaAtendimento
          atendimento={atendimento}
          ants={casca.contratadas}
          numeros={numeros}
          onIrParaEquipe={irParaEquipe}
        />
      </ObrelasLidas>
    </>
  )
}

/** O número removido leva junto o roteiro e o piloto dele: quem mexe nos números chama `numerosMudaram`. */
function useNumerosEmEdicao(atendimento: Atendimento, piloto: PilotoNaTela) {
  const { numeros, reler } = useNumerosDaEmpresa()

  async function numerosMudaram(): Promise<void> {
    await Promise.all([reler().then(atendimento.acompanharNumeros), piloto.reler()])
  }
  return { numeros, numerosMudaram }
}
