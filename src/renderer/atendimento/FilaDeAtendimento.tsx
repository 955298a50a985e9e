import { TELAS } from '#shared/telas'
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
        Quando chegam mais pessoas do que ela consegue atender de uma vez, as outras esperam a vez e são
        avisadas — com quantas estão na frente e a opção de sair da fila. Nada disso gasta IA: os avisos e a
        leitura do "1 ou 2" são feitos pelo app. Mensagens seguidas da mesma pessoa viram um atendimento só.
      </p>
      <Escolha
        emLinha
        rotulo="Atende ao mesmo tempo"
        dica="Cada atendimento em andamento é um trabalho de IA rodando neste computador. Quanto maior o número, mais gente atendida junto e mais peso na máquina. Se o app ficar lento com movimento, baixe este número — a fila continua funcionando, só anda mais devagar."
        valor={config.atendimentosSimultaneos}
        opcoes={SIMULTANEOS}
        rotular={pessoas}
        mudar={(atendimentosSimultaneos) => mudar({ atendimentosSimultaneos })}
      />
      <Escolha
        emLinha
        rotulo="Máximo de pessoas esperando"
        dica={`Passando disso, ela não promete uma espera que não vai cumprir: diz que a procura está alta, pede o recado em uma mensagem e registra o caso em ${TELAS.relatorios} para você responder. Uma fila de 80 pessoas faria a última esperar mais de dez minutos no melhor caso.`}
        valor={config.tetoDaFila}
        opcoes={TETOS_DE_FILA}
        rotular={(n) => (n === 0 ? 'não usar fila' : pessoas(n))}
        mudar={(tetoDaFila) => mudar({ tetoDaFila })}
      />
      <Escolha
        emLinha
        rotulo='Responder "quer aguardar?" em até'
        dica="Quem entra na fila recebe 1 — aguardar na fila ou 2 — sair da fila. Sem resposta nesse prazo, a pessoa sai e os de trás avançam. Prazo curto faz a fila andar rápido; o risco é tirar justamente quem estava disposto a esperar e só não olhou o celular. Qualquer outra resposta (uma pergunta, por exemplo) mantém a pessoa na fila e vira o que a Obrela vai responder."
        valor={config.minutosParaResponderNaFila}
        opcoes={PRAZOS_DA_FILA}
        rotular={minutosEmTexto}
        mudar={(minutosParaResponderNaFila) => mudar({ minutosParaResponderNaFila })}
      />
      <Escolha
        emLinha
        rotulo="Máximo de mensagens por pessoa, por hora"
        dica="Sem este limite, um número só, escrevendo sem parar, pararia as Obrelas para todo mundo. Passando do limite, a pessoa recebe uma resposta educada, as mensagens seguintes daquela hora não acionam Obrela nenhuma, e você é avisado. O app não bloqueia ninguém: quem decide isso é você, porque cliente animado e abuso se parecem muito daqui de dentro."
        valor={config.limiteMensagensPorHora}
        opcoes={MENSAGENS_POR_HORA}
        rotular={(n) => (n === 0 ? 'sem limite' : mensagens(n))}
        mudar={(limiteMensagensPorHora) => mudar({ limiteMensagensPorHora })}
      />
    </Cartao>
  )
}
