import { TELAS } from '#shared/telas'
import { minutosEmTexto } from '../formatos/tempo'
import { Escolha } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import type { DaOperacao } from './roteiro'

const PRAZOS_ENCERRAR = [15, 30, 60, 120, 240, 480, 1440]
const PRAZOS_HUMANO = [15, 30, 60, 120, 240, 480]

export function PrazosDaConversa({ config, mudar }: DaOperacao) {
  return (
    <Cartao titulo="Prazos da conversa">
      <Escolha
        emLinha
        rotulo="Cliente sumiu — encerrar depois de"
        dica="Voltando dentro do prazo, a conversa continua de onde parou (o que ele já informou não é pedido de novo). Passado o prazo, ela é encerrada e o próximo contato começa pela saudação e pelo menu."
        valor={config.minutosAteEncerrar}
        opcoes={PRAZOS_ENCERRAR}
        rotular={minutosEmTexto}
        mudar={(minutosAteEncerrar) => mudar({ minutosAteEncerrar })}
      />
      <Escolha
        emLinha
        rotulo="Conversa com uma pessoa volta em"
        dica={`Enquanto está com a pessoa, nenhuma Obrela recebe as mensagens desse contato — quem responde é ela, pelo WhatsApp da empresa. Passado o prazo a conversa volta sozinha, e você pode devolvê-la antes no ${TELAS.obreleiro}. Para quem foi passado a uma pessoa fora do horário de quem atende, ou na última hora dele, o prazo só corre dentro desse horário. Conversa presa em "humano" para sempre é pior que não ter a função: o cliente fica sem resposta e ninguém percebe.`}
        valor={config.minutosComHumano}
        opcoes={PRAZOS_HUMANO}
        rotular={minutosEmTexto}
        mudar={(minutosComHumano) => mudar({ minutosComHumano })}
      />
    </Cartao>
  )
}
