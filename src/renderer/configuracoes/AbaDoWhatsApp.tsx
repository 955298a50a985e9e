import type { IdDaAba } from '#shared/telas'
import { AbaAtendimento } from '../atendimento/AbaAtendimento'
import type { Atendimento } from '../atendimento/useAtendimento'
import type { Conexoes } from '../conexoes/useConexoes'
import { CartaoDosNumeros } from '../numeros/CartaoDosNumeros'
import { useNumerosDaEmpresa } from '../numeros/useNumerosDaEmpresa'
import { type Casca, irParaEquipe } from '../pecas/casca'
import { ObrelasLidas } from '../pecas/ObrelasLidas'
import { CartaoPiloto } from '../piloto/Piloto'
import type { PilotoNaTela } from '../piloto/usePiloto'

type Props = {
  casca: Casca
  atendimento: Atendimento
  piloto: PilotoNaTela
  conexoes: Conexoes
  irParaAba: (id: IdDaAba) => void
}

/** Os números da empresa, o modo piloto e o menu, nessa ordem. */
export function AbaDoWhatsApp({ casca, atendimento, piloto, conexoes, irParaAba }: Props) {
  const { numeros, numerosMudaram } = useNumerosEmEdicao(atendimento, piloto)

  return (
    <>
      <CartaoDosNumeros numeros={numeros} onMudou={numerosMudaram} />
      <CartaoPiloto
        piloto={piloto}
        minutosComHumano={atendimento.config.minutosComHumano}
        numeros={numeros}
      />
      <ObrelasLidas casca={casca}>
        <AbaAtendimento
          atendimento={atendimento}
          ants={casca.contratadas}
          numeros={numeros}
          conexoes={conexoes.conexoes}
          onIrParaEquipe={() => irParaEquipe(casca)}
          onIrParaConexoes={() => irParaAba('conexoes')}
          revisar={conexoes.revisar}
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
