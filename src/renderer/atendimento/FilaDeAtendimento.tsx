import { minutosEmTexto } from '../formatos/tempo'
import { Escolha } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import type { DaOperacao } from './roteiro'

const SIMULTANEOS = [1, 2, 3, 4, 5, 6, 8, 10, 12, 16]
const TETOS_DE_FILA = [0, 5, 10, 15, 20, 30, 50]
const PRAZOS_DA_FILA = [1, 2, 3, 5, 10, 15, 30]
const MENSAGENS_POR_HORA = [0, 15, 20, 30, 50, 80, 120, 200]

const pessoas = (n: number): string => (n === 1 ? '1 pessoa' : `${n} pessoas`)
const mensagens = (n: number): string => (n === 1 ? '1 mensagem' : `${n} mensagens`)

export function FilaDeAtendimento({ config, mudar }: DaOperacao) {
  return (
    <Cartao titulo="Fila de atendimento">
      <p className="nota">
        Quando escrevem mais pessoas do que uma Obrela consegue atender de uma vez, as outras esperam a vez.
        Cada uma lê quantas estão na frente e pode sair da fila. Mensagens seguidas da mesma pessoa são
        respondidas juntas.
      </p>
      <Escolha
        emLinha
        rotulo="Atende ao mesmo tempo"
        dica="Quanto maior o número, mais este computador trabalha. Se ele ficar lento com movimento, baixe: a fila só anda mais devagar."
        valor={config.atendimentosSimultaneos}
        opcoes={SIMULTANEOS}
        rotular={pessoas}
        mudar={(atendimentosSimultaneos) => mudar({ atendimentosSimultaneos })}
      />
      <Escolha
        emLinha
        rotulo="Máximo de pessoas esperando"
        dica="Quem chega depois disso lê que a procura está alta e é convidado a deixar um recado, que fica para você responder."
        valor={config.tetoDaFila}
        opcoes={TETOS_DE_FILA}
        rotular={(n) => (n === 0 ? 'não usar fila' : pessoas(n))}
        mudar={(tetoDaFila) => mudar({ tetoDaFila })}
      />
      <Escolha
        emLinha
        rotulo='Responder "quer aguardar?" em até'
        dica="Quem entra na fila responde 1 para aguardar ou 2 para sair. Sem resposta nesse prazo, a pessoa sai e as de trás avançam: um prazo curto pode tirar quem só não olhou o celular. Qualquer outra resposta, como uma pergunta, mantém a pessoa na fila."
        valor={config.minutosParaResponderNaFila}
        opcoes={PRAZOS_DA_FILA}
        rotular={minutosEmTexto}
        mudar={(minutosParaResponderNaFila) => mudar({ minutosParaResponderNaFila })}
      />
      <Escolha
        emLinha
        rotulo="Máximo de mensagens por pessoa, por hora"
        dica="Para uma pessoa que escreve sem parar não ocupar as Obrelas. Quem passa do limite recebe um aviso educado, e você também é avisado. Se a pessoa escrever de novo naquela hora, a conversa fica com você: as Obrelas só voltam a ela quando você devolver, ou no prazo de “Conversa com uma pessoa volta em”. Ninguém é bloqueado."
        valor={config.limiteMensagensPorHora}
        opcoes={MENSAGENS_POR_HORA}
        rotular={(n) => (n === 0 ? 'sem limite' : mensagens(n))}
        mudar={(limiteMensagensPorHora) => mudar({ limiteMensagensPorHora })}
      />
    </Cartao>
  )
}
