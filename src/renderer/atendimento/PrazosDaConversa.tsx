/*
 * Offers the two deadlines of a conversation as fixed choices and sends each one up as a change of
 * a single field. Both are stored in minutes, and minutosEmTexto turns them into words only for
 * display.
 */
import { TELAS } from '#shared/telas'
import { minutosEmTexto } from '../formatos/tempo'
import { Escolha } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import type { DaOperacao } from './roteiro'

/**
 * From a quarter of an hour to 1440 minutes, a full day.
 */
const PRAZOS_ENCERRAR = [15, 30, 60, 120, 240, 480, 1440]
/**
 * Stops at 480 minutes, eight hours: the full day offered above is not a choice here.
 */
const PRAZOS_HUMANO = [15, 30, 60, 120, 240, 480]

export function PrazosDaConversa({ config, mudar }: DaOperacao) {
  return (
    <Cartao titulo="Prazos da conversa">
      <Escolha
        emLinha
        rotulo="Cliente sumiu — encerrar depois de"
        dica="Se ele voltar dentro do prazo, a conversa continua de onde parou. Depois, ela recomeça pela saudação e pelo menu."
        valor={config.minutosAteEncerrar}
        opcoes={PRAZOS_ENCERRAR}
        rotular={minutosEmTexto}
        mudar={(minutosAteEncerrar) => mudar({ minutosAteEncerrar })}
      />
      <Escolha
        emLinha
        rotulo="Conversa com uma pessoa volta em"
        dica={`Enquanto isso, quem responde a esse cliente é a pessoa, pelo WhatsApp da empresa, e não as Obrelas. Depois do prazo elas voltam a responder; você pode devolver a conversa antes, no ${TELAS.obreleiro}. Se ela foi passada fora do horário da sua equipe, ou na última hora dele, o prazo só conta dentro do horário.`}
        valor={config.minutosComHumano}
        opcoes={PRAZOS_HUMANO}
        rotular={minutosEmTexto}
        mudar={(minutosComHumano) => mudar({ minutosComHumano })}
      />
    </Cartao>
  )
}
