import { CONTROLES } from '#shared/telas'
import { Botao } from '../pecas/Botao'
import type { Passes } from '../pecas/usePasses'
import { type Endereco, identidadeNaTela } from './liberados'

type Props = {
  quem: Endereco
  passes: Passes
  /** O botão some com a conversa devolvida. */
  focarLinha: () => void
}

/** Liberar não devolve a conversa que o piloto já reservou: sem isto, a pessoa continuaria sem resposta. */
export function Devolver({ quem, passes, focarLinha }: Props) {
  const reservada = passes.passes.some(({ chatId }) => chatId === quem.chatId)
  if (!reservada) return null
  return (
    <Botao
      aria-label={`Devolver a conversa de ${identidadeNaTela(quem)}`}
      title="A conversa ainda está reservada para você: devolva, e as Obrelas recebem a próxima mensagem"
      fazer={() => {
        focarLinha()
        passes.devolver(quem.chatId)
      }}
    >
      {CONTROLES.devolver}
    </Botao>
  )
}
