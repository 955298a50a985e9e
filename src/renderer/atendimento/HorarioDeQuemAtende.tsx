import { TETO_CARACTERES_FRASE } from '#shared/atendimento'
import { descreverExpediente } from '#shared/expediente'
import { CampoLongo } from '../pecas/Campo'
import { Cartao } from '../pecas/Cartao'
import { DiasEHoras } from '../pecas/DiasEHoras'
import type { DaOperacao } from './roteiro'

const SEM_TEXTO =
  'Vazio não deixa o cliente sem resposta: o app manda o texto padrão dele, com o seu horário no lugar de {horario}. Escreva o seu se quiser dizer isso com as suas palavras.'
const SEM_DIAS =
  'Sem nenhum dia marcado acima, este texto não é usado: não há um próximo horário a prometer. O cliente lê que agora não há uma pessoa para atendê-lo, e que a sua equipe foi avisada.'
const MARCA = 'No lugar de {horario}, o cliente lê os dias e o horário escolhidos acima.'

export function HorarioDeQuemAtende({ config, mudar }: DaOperacao) {
  const comDias = config.foraDoHorarioTexto.trim() ? MARCA : SEM_TEXTO
  return (
    <Cartao titulo="Horário de quem atende">
      <p className="nota">
        O horário das pessoas da sua empresa, não o da Obrela. Fora dele, o cliente é avisado na hora e o caso
        entra no relatório de quem atende — ninguém fica esperando resposta que não vem.
      </p>
      <DiasEHoras
        expediente={config.horarioHumano}
        mudar={(horarioHumano) => mudar({ horarioHumano })}
        dicaDoDiaInteiro="Marcar significa que sempre tem gente para assumir"
      />
      <p className="nota">
        Hoje: <strong>{descreverExpediente(config.horarioHumano)}</strong>. Horário que termina depois da
        meia-noite (22:00 às 06:00) é entendido como turno da noite.
      </p>
      <CampoLongo
        rotulo="O que o cliente ouve fora do horário"
        rows={2}
        placeholder="Ex.: Nosso atendimento é de segunda a sexta, das 8h às 18h. Deixe sua mensagem que respondemos no próximo dia útil."
        dica={config.horarioHumano.days.length === 0 ? SEM_DIAS : comDias}
        valor={config.foraDoHorarioTexto}
        teto={TETO_CARACTERES_FRASE}
        mudar={(foraDoHorarioTexto) => mudar({ foraDoHorarioTexto })}
      />
    </Cartao>
  )
}
