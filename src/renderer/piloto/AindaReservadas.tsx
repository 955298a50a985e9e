import { CONTROLES } from '#shared/telas'
import { Botao } from '../pecas/Botao'
import { Caixa } from '../pecas/Caixa'
import { aindaReservadas, type DoPiloto } from './liberados'

type Props = Omit<DoPiloto, 'salvar'> & {
  /** O botão some com as conversas devolvidas. */
  focarChaves: () => void
}

/** Desligar o piloto não devolve as conversas que ele reservou, e ninguém as estaria atendendo. */
export function AindaReservadas({ config, ocupado, passes, focarChaves }: Props) {
  const reservadas = aindaReservadas(config, passes.passes)
  if (reservadas.length === 0) return null
  const titulo =
    reservadas.length === 1
      ? '1 conversa do tempo do piloto ainda está com você.'
      : `${reservadas.length} conversas do tempo do piloto ainda estão com você.`
  return (
    <Caixa tom="aviso" titulo={titulo}>
      <p>
        As Obrelas só voltam a atender essas pessoas no fim do prazo, ou quando você devolver. O que elas já
        escreveram, responda pelo celular da empresa.
      </p>
      <Botao
        travado={ocupado}
        fazer={() => {
          focarChaves()
          for (const { chatId } of reservadas) passes.devolver(chatId)
        }}
      >
        {CONTROLES.devolver} às Obrelas
      </Botao>
    </Caixa>
  )
}
